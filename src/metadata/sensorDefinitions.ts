// Limits of sensor parameters that the program knows by itself, for vehicles whose profile lacks them.

import { withoutUndefined } from "../basics/records"
import type { ParameterDefinition, ParameterOption } from "../contracts/profiles"

type Limits = Partial<ParameterDefinition>

/** An antenna sits within a few meters of the centre of gravity. */
const ANTENNA_OFFSET: Limits = { unit: "m", minimum: -5, maximum: 5, step: 0.01 }

const GPS_POSITION_DEFINITIONS: Readonly<Record<string, Limits>> = {
  GPS1_POS_X: ANTENNA_OFFSET,
  GPS1_POS_Y: ANTENNA_OFFSET,
  GPS1_POS_Z: ANTENNA_OFFSET,
  GPS2_POS_X: ANTENNA_OFFSET,
  GPS2_POS_Y: ANTENNA_OFFSET,
  GPS2_POS_Z: ANTENNA_OFFSET,
}

const LEARNING_OPTIONS: readonly ParameterOption[] = [
  { value: 0, label: "关闭" },
  { value: 1, label: "启用" },
  { value: 2, label: "学习" },
]

const INERTIAL_SENSORS: readonly (readonly [ids: RegExp, limits: Limits])[] = [
  [/^INS_ACC[23]?OFFS_[XYZ]$/, { unit: "m/s²", minimum: -3.5, maximum: 3.5 }],
  [/^INS_GYR[23]?OFFS_[XYZ]$/, { unit: "rad/s" }],
  [/^INS_TCAL[123]_(?:TMIN|TMAX)$/, { unit: "°C", minimum: -70, maximum: 80 }],
  [/^INS_TCAL[123]_ENABLE$/, { options: LEARNING_OPTIONS }],
]

/** The definition, completed by what the program knows about antenna positions and inertial sensors. */
export function resolveParameterDefinition(
  id: string,
  definition?: ParameterDefinition,
): ParameterDefinition | undefined {
  const antenna = GPS_POSITION_DEFINITIONS[id.replace(/^GPS_POS([12])_/, "GPS$1_POS_")]
  if (antenna) {
    const description = "安装位置：X 向前、Y 向右、Z 向下为正。"
    return withoutUndefined({
      id,
      label: id,
      description,
      category: "sensors",
      ...definition,
      ...antenna,
      step: antenna.step,
    })
  }
  const limits = INERTIAL_SENSORS.find(([ids]) => ids.test(id))?.[1]
  if (!limits) return definition
  return {
    id,
    label: id,
    description: "ArduPilot parameter reference",
    category: "sensors",
    ...limits,
    ...definition,
  }
}
