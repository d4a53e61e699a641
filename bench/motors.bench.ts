// How soon a stop reaches the vehicle (aim for under 50 ms), and what the two screens cost with 32 live outputs.
import { bench } from "vitest"
import { startApplication } from "../test/app/startApplication"
import { connectVehicle, openPage } from "../test/app/user"
import { recordedCopter } from "../test/support/recordedCopter"
import { quadParameters } from "../test/vehicle/motors"
import { ScriptedVehicle } from "../test/vehicle/ScriptedVehicle"
import { ONCE, record } from "./figures"
import { recordPageLoad } from "./pageLoad"

/**
 * Records the page load of the servo and the motor screen while the outputs move, then starts and
 * stops a motor test five times and keeps the slowest stop. The page and the scripted vehicle stay
 * connected throughout, so the stops are measured under the same live traffic. Both ends of a
 * delay are read from this process's clock.
 */
const STOPS = 5

bench("the motor and servo screens", measure, ONCE)

async function measure(): Promise<void> {
  const vehicle = new ScriptedVehicle({ parameters: { ...recordedCopter, ...quadParameters(32) } })
  for (let output = 5; output <= 32; output++) vehicle.setParameter(`SERVO${output}_FUNCTION`, 94)
  vehicle.telemetry = {}
  const sayOutputs = () => {
    // Swings between 1200 and 1800 around 1500; after about 785 ms the sine reaches 1 and the
    // value 1800. Eight values, sent twice for each of two ports, make up the 32 outputs.
    const pulses = Array<number>(8).fill(Math.round(1500 + 300 * Math.sin(vehicle.upMs / 500)))
    for (const port of [0, 1])
      vehicle.say("SERVO_OUTPUT_RAW", { port, servos: pulses, servos_9_to_16: pulses })
  }
  vehicle.every(sayOutputs, 100)
  const app = await startApplication()
  const { page } = app
  const unplug = await connectVehicle(page, vehicle)

  await openPage(page, "舵机")
  await recordPageLoad("servos, 32 live outputs", page)
  await openPage(page, "电机混控")
  await recordPageLoad("motors, 32 live outputs", page)

  await page.getByLabel("桨叶已移除").check()
  const delays: number[] = []
  for (let round = 0; round < STOPS; round++) {
    await page.getByRole("button", { name: "开始测试" }).click()
    await page.getByText("正在测试 M1、M2、M3、M4").waitFor()
    await page.getByRole("button", { name: "停止" }).hover()
    // The button is already held down before the clock starts, so that moving the pointer there
    // costs nothing. The click is complete only with the release.
    await page.mouse.down()
    const isStop = ({ command, params }: Record<string, unknown>) =>
      command === 209 && (params as number[])[2] === 0
    // Listens before the release, as the stop could otherwise arrive unheard. The time is taken on
    // arrival, not when the await below resumes.
    const arrived = vehicle.nextHeard("COMMAND_LONG", isStop).then(() => performance.now())
    const pressed = performance.now()
    await page.mouse.up()
    delays.push((await arrived) - pressed)
  }
  record("Motors: from the click to the stop's arrival, at worst", Math.max(...delays), "ms", { under: 50 })

  await app.close()
  await unplug()
}
