// The batteries as a screen. Every change is written at once.
import "./battery.css"
import { toHundredths } from "../../basics/numbers"
import type { PageView } from "../../contracts/pages"
import { COMPENSATION_LIMITS } from "../../metadata/features/battery"
import { parseValueText } from "../../parameters/values"
import { createScreen, type EventElement, readParameterControl, type Screen } from "../../ui/kit"
import type { BatteryConfigurationController } from "./BatteryConfigurationController"
import { batteryPage } from "./batteryPage"

type Battery = BatteryConfigurationController

export function createBatteryScreen(battery: Battery): PageView {
  const measured = new Map<number, string>()
  const screen: Screen = createScreen({
    follow: [battery],
    draw: () => batteryPage(battery.getSnapshot(), measured, screen.failure()),
    on: {
      "input [data-measured]": ({ dataset, value = "" }) =>
        void measured.set(Number(dataset.measured), value),
    },
    actions: {
      "change [data-param]": control => setField(battery, control),
      "change [data-measured]": field => calibrateVoltage(battery, field),
    },
  })
  battery.onNewSession(() => {
    measured.clear()
    screen.clearFailure()
  })
  return screen
}

function setField(battery: Battery, control: EventElement): Promise<void> {
  const { id, text, value } = readParameterControl(control)
  if (text.trim() === "") throw new Error("请输入数值。")
  return battery.setAndApply(id, COMPENSATION_LIMITS.includes(id) ? toHundredths(value) : value)
}

function calibrateVoltage(battery: Battery, { dataset, value = "" }: EventElement): Promise<void> {
  const volts = parseValueText(value)
  if (!(Number.isFinite(volts) && volts > 0)) throw new Error("请输入有效的实测电压。")
  battery.captureCalibration(Number(dataset.measured), "voltage")
  return battery.applyCalibration(volts)
}
