import { expect, test } from "vitest"
import { hudInstrument } from "./hudInstrument"
import { nameField } from "./nameField"

test.each([
  ["current", "电池电流", "raw"],
  ["1:1:RC_CHANNELS.chan3_raw", "遥控输入 · 遥控通道 3", "µs"],
  ["1:1:SERVO_OUTPUT_RAW.servos[0]", "舵机输出 · 输出通道 1", "µs"],
  ["1:1:HOME_POSITION.x", "Home 位置 · 本地北向位置", "m"],
  ["1:1:FOO_BAR.baz[2]", "FOO_BAR · 未收录译文 · baz[2]", "原始值"],
])("the field %s is called %s", (id, name, unit) => {
  expect(nameField({ id, label: "", source: "", unit: "raw" })).toMatchObject({ name, unit })
})

const LEVEL = { roll: 0, pitch: 0, heading: 0, altitude: 0, speed: 0, climb: 0, lacksFix: false }

test.each([
  [{ heading: 359.6 }, ">000°<"],
  [{ heading: 270 }, 'x="150.0" y="15">W<'],
  [{ climb: -0.04 }, ">↓ −0.0<"],
  [{ roll: -0.04 }, "横滚 0.0°"],
  [{ roll: 20 }, "rotate(-20.0)"],
  [{ pitch: 10 }, "translate(0 20.0)"],
  [{ lacksFix: true }, "无 3D 定位"],
])("the HUD draws %o as %s", (values, drawn) => {
  expect(String(hudInstrument({ ...LEVEL, ...values }, true, ""))).toContain(drawn)
})
