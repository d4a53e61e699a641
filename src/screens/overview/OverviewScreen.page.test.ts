// The screen with the real controller and a simulated vehicle, in a real page.
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { COPTER_METADATA } from "../../metadata/profiles"
import { MavlinkCodec } from "../../protocol/MavlinkCodec"
import { MavlinkSession } from "../../protocol/MavlinkSession"
import { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { browserScheduler } from "../../runtime/browserScheduler"
import { createDemoTransport } from "../../simulator/demoTransport"
import { OverviewController } from "./OverviewController"
import { createOverviewScreen } from "./OverviewScreen"

/**
 * Replaces the one second that vi.waitFor grants by default, since connecting, reading the board
 * and drawing take longer here.
 */
const PATIENCE_MS = 10_000
/**
 * Built as ReceivedMessages builds it: system id, component id, then message type and field name.
 */
const ROLL = "1:1:ATTITUDE.rollRad"
/**
 * Controller and screen are shared by the tests. What keeps them apart is afterEach: detach()
 * forgets the received fields, and with them any chosen id that isn't a quick field.
 */
const overview = new OverviewController(browserScheduler)
const screen = createOverviewScreen({
  overview,
  labels: { fields: [{ id: "alt", label: "相对高度" }], checks: [], identityLabels: {} },
  isSimulated: () => true,
})
let runtime: ArduPilotRuntime

beforeEach(async () => {
  document.body.replaceChildren()
  runtime = new ArduPilotRuntime(
    new MavlinkSession(createDemoTransport("demo"), new MavlinkCodec()),
    COPTER_METADATA,
  )
  // Attached before connecting, because the controller drops messages until a snapshot has told it
  // that the link is up.
  overview.attach(runtime)
  screen.mount(document.body)
  await runtime.connect()
  // The board's own number comes a little later than the vehicle, and begins a new session.
  await vi.waitFor(() => {
    // Both are asked of the same snapshot. The uid is part of the key that tells vehicles apart,
    // so its arrival empties the received fields; a roll field seen before that could vanish while
    // a test picks it.
    const { identity, fields } = overview.getSnapshot()
    expect(identity.uid).toBeDefined()
    expect(fields.some(({ id }) => id === ROLL)).toBe(true)
    // A busy machine takes its time to draw that.
    expect(find("#pick-fields").matches(":enabled")).toBe(true)
  }, PATIENCE_MS)
})

afterEach(async () => {
  // Detached first, so that the snapshots of the disconnecting reach nobody.
  overview.detach()
  screen.unmount()
  await runtime.disconnect()
  runtime.destroy()
})

/**
 * Throws instead of returning null, so a missing element is named in the failure, and inside
 * vi.waitFor it simply means another try.
 */
const find = (selector: string) => {
  const element = document.querySelector<HTMLElement>(selector)
  if (!element) throw new Error(`Nothing matches ${selector}`)
  return element
}
const captions = () => [...document.querySelectorAll(".tiles .caption")].map(caption => caption.textContent)

test("the user chooses what is shown, and keeps the focus", async () => {
  const button = find("#pick-fields")
  button.focus()
  button.click()
  // Each click takes away a field that was chosen; alt is left as the only one.
  for (const id of ["groundspeed", "satcount", "current"]) find(`dialog [data-field=${id}]`).click()
  expect(find("#field-count").textContent).toMatch(/已选 1 \/ 16 项$/)
  find("dialog [data-field=alt]").click()
  // Nothing is chosen now, and selectFields would refuse an empty list.
  expect(find("#apply-fields").matches(":disabled")).toBe(true)

  const search = find("#field-search") as HTMLInputElement
  search.value = "attitude.roll"
  // Setting the value by script fires no event, so it is sent by hand. The text is in lower case,
  // while the label reads ATTITUDE.rollRad.
  search.dispatchEvent(new InputEvent("input", { bubbles: true }))
  // The quotes are needed: this id holds colons and a dot.
  find(`dialog [data-field="${ROLL}"]`).click()
  find("#apply-fields").click()
  await vi.waitFor(() => {
    expect(captions()).toEqual(["ATTITUDE.rollRad"])
    expect(document.querySelector("dialog")).toBeNull()
    // Compares the node itself, so redrawing the card must leave the button in place.
    expect(document.activeElement).toBe(button)
  }, PATIENCE_MS)
})

test("the horizon is shown only while the vehicle tells how it lies", async () => {
  // The markup labels the canvas 姿态仪表, so a match means that the label has been replaced since,
  // with the angles.
  await vi.waitFor(() => expect(find("#overview-attitude").ariaLabel).toMatch(/^姿态：滚转/), PATIENCE_MS)
  overview.detach()
  await vi.waitFor(() => expect(find(".hud-waiting").textContent).toContain("等待有效姿态数据"), PATIENCE_MS)
  expect(document.querySelector("#overview-attitude")).toBeNull()
})
