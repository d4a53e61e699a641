// On which side an arming switch stands, as the vehicle reads it. A channel that becomes one acts on its position at
// once. So none is added or removed unless the switch is seen low, now, by a vehicle that hears its transmitter.
import { hasBit } from "../../basics/bits"
import type { PwmList, RuntimeSnapshot } from "../../contracts/vehicle"
import { freshChannels, isReceiverLost } from "../../editing/receiverInput"
import { parameterValue } from "../../editing/vehicleFacts"
import { ARM_SWITCH_FUNCTIONS, isArmSwitchInArmPosition } from "./library/armSwitch"

/** Arms too, though the screen doesn't count it as the arming switch. */
const ARM_OR_EMERGENCY_STOP = 165
const SWITCHES_MAY_REVERSE_BIT = 7
const LOW_BELOW_US = 1200
const HIGH_ABOVE_US = 1800

/** Empty unless they come from a transmitter right now. */
export const liveChannels = (vehicle: RuntimeSnapshot | undefined, nowMs: number): PwmList =>
  isReceiverLost(vehicle) ? [] : freshChannels(vehicle, nowMs)

/** Those that get an arming function; without any, those that lose one. */
export function channelsToCheck(
  wanted: ReadonlyMap<string, number>,
  vehicle: RuntimeSnapshot,
): readonly number[] {
  const channelsArming = (functionOf: (id: string) => number | undefined) =>
    [...wanted.keys()].flatMap(id => {
      const channel = /^RC(\d+)_OPTION$/.exec(id)?.[1]
      const value = functionOf(id) ?? 0
      return channel && (ARM_SWITCH_FUNCTIONS.includes(value) || value === ARM_OR_EMERGENCY_STOP)
        ? [Number(channel)]
        : []
    })
  const gaining = channelsArming(id => wanted.get(id))
  return gaining.length > 0 ? gaining : channelsArming(id => parameterValue(vehicle, id))
}

export function requireArmLow(channels: readonly number[], vehicle: RuntimeSnapshot, nowMs: number): void {
  if (channels.length === 0) return
  if (vehicle.vehicle?.armed !== false) throw new Error("无法确认飞控已锁定，拒绝修改解锁开关。")
  const live = liveChannels(vehicle, nowMs)
  for (const channel of channels) {
    const pwm = live[channel - 1] ?? 0
    if (!(pwm > 800 && pwm < 2200))
      throw new Error(`CH ${channel} 遥控输入缺失、无效或已过期，无法确认低位，拒绝修改解锁开关。`)
    const isReversed = isSwitchReversed(channel, vehicle)
    if (isReversed === undefined)
      throw new Error(`CH ${channel} 开关反向配置未同步，无法确认低位，拒绝修改解锁开关。`)
    if (isReversed ? pwm > HIGH_ABOVE_US : pwm < LOW_BELOW_US) continue
    const low = isReversed ? "（已启用反向，PWM > 1800 μs）" : "（PWM < 1200 μs）"
    throw new Error(
      `CH ${channel} 未处于低位（当前 ${pwm} μs），请将开关拨至低位${low}后重试；已拒绝修改解锁开关。`,
    )
  }
}

/** Nothing while the settings that decide it are not known. */
export function isSwitchReversed(channel: number, vehicle: RuntimeSnapshot | undefined): boolean | undefined {
  const options = parameterValue(vehicle, "RC_OPTIONS") ?? Number.NaN
  if (!Number.isInteger(options)) return undefined
  if (!hasBit(options, SWITCHES_MAY_REVERSE_BIT)) return false
  const reversed = parameterValue(vehicle, `RC${channel}_REVERSED`)
  return reversed === 0 || reversed === 1 ? reversed === 1 : undefined
}

export const isSwitchHigh = (pwm: number | undefined, isReversed: boolean | undefined): boolean =>
  isReversed ? pwm !== undefined && pwm < LOW_BELOW_US : isArmSwitchInArmPosition(pwm)
