// The table in a real page, while the vehicle changes every one of its 1,400 values.
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import { readySnapshot } from "../../../test/support/readySnapshot"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { loadWorkbook } from "../../metadata/workbookData"
import { installKeyboard } from "../../ui/keyboard"
import { createParameterFileCodec } from "./ParameterFileCodec"
import { createParametersScreen } from "./ParametersScreen"
import { ParameterTableModel, type ParameterTableRuntime } from "./ParameterTableModel"

/**
 * Runs the real screen in a browser page against a fake vehicle and checks focus, keyboard use,
 * text composition and the import notice. Model and screen are created once for all tests, while
 * each test attaches, mounts, unmounts and detaches them anew. New values come in through tell,
 * which exists only after the model has subscribed. Drawing follows later, so the tests wait for
 * the text they expect.
 */
const NAMES = Array.from({ length: 1400 }, (_, index) => `P${index % 40}_X${index}`)

/** A vehicle whose every parameter holds this value. */
const everywhere = (value: number): RuntimeSnapshot =>
  readySnapshot(Object.fromEntries(NAMES.map(name => [name, value])), {
    hardware: {
      uartsFile: { status: "idle", path: "", mappings: [] },
      board: {
        boardVersion: 1,
        boardType: 1,
        vendorId: 1,
        productId: 1,
        ftpSupported: true,
        firmwareVersion: "4.6.3",
        lastUpdatedAtMs: 0,
      },
    },
  })

let tell: (snapshot: RuntimeSnapshot) => void
let snapshot: RuntimeSnapshot
const runtime = {
  getSnapshot: () => snapshot,
  subscribe: (listener: (told: RuntimeSnapshot) => void) => {
    // The snapshot is replaced before the listener hears of it, so getSnapshot already agrees with
    // what the listener was told.
    tell = told => {
      snapshot = told
      listener(told)
    }
    // A subscriber gets the present state at once, which is why beforeEach sets the snapshot
    // before it attaches the model.
    listener(snapshot)
    return () => {}
  },
  parameterRangeConfirmationAvailable: true,
} as Partial<ParameterTableRuntime> as ParameterTableRuntime

const model = new ParameterTableModel(createParameterFileCodec())
const screen = createParametersScreen(model, {
  files: { read: file => file.text(), save: () => {} },
  connectionRevision: () => 1,
})
/**
 * Throws instead of returning null. Inside vi.waitFor a throw means another try, so a test may
 * look for an element before it is drawn.
 */
const find = <T extends Element>(selector: string): T => {
  const element = document.querySelector<T>(selector)
  if (!element) throw new Error(`Nothing is ${selector}`)
  return element
}
const currentValue = () => find(".parameter-value b").textContent

beforeAll(() => loadWorkbook())
beforeEach(async () => {
  snapshot = everywhere(1)
  model.attach(runtime)
  model.setExpertMode(true)
  screen.mount(document.body)
  await vi.waitFor(() => expect(currentValue()).toBe("1"))
})
afterEach(() => {
  screen.unmount()
  model.detach()
})

test("a field keeps its focus, text and selection while all rows change", async () => {
  const field = find<HTMLInputElement>("[data-draft]")
  field.focus()
  field.value = "12.5"
  // Setting value from a script fires no event. This one has to bubble, and it makes the text a
  // draft, as stagedCount confirms at the end.
  field.dispatchEvent(new InputEvent("input", { bubbles: true }))
  field.setSelectionRange(1, 3)
  tell(everywhere(2))
  await vi.waitFor(() => expect(currentValue()).toBe("2"))
  expect(document.activeElement).toBe(field)
  expect([field.value, field.selectionStart, field.selectionEnd]).toEqual(["12.5", 1, 3])
  expect(model.getSnapshot()).toMatchObject({ stagedCount: 1 })
})

test("the arrow keys go through the directory, and the Tab key past all of it", async () => {
  installKeyboard()
  find<HTMLElement>("[data-group=all]").focus()
  // Two steps down from the entry for all groups must reach P10, not P1, so this test also depends
  // on the directory's order.
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{Enter}")
  expect(document.activeElement).toBe(find("[data-group=P10]"))
  await vi.waitFor(() => expect(find("[data-group=P10]").getAttribute("aria-current")).toBe("true"))
  await userEvent.keyboard("{Tab}")
  // Had Tab gone to a further directory entry, the closest match would be the nav and not the
  // results.
  expect(document.activeElement?.closest("nav,.parameter-results")?.className).toBe("parameter-results")
})

test("nothing is drawn while Chinese text is being composed", async () => {
  const search = find<HTMLInputElement>("#parameter-search")
  search.focus()
  search.dispatchEvent(new CompositionEvent("compositionstart", { bubbles: true }))
  const changes: MutationRecord[] = []
  const observer = new MutationObserver(records => changes.push(...records))
  observer.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true })
  search.value = "p7_x727"
  search.dispatchEvent(new InputEvent("input", { bubbles: true, isComposing: true }))
  tell(everywhere(3))
  // The second frame begins after the callbacks of the first have run, so a drawing put off to the
  // next frame would have been recorded by now.
  await new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)))
  expect(changes).toEqual([])
  search.dispatchEvent(new CompositionEvent("compositionend", { bubbles: true }))
  // 727 is 18 × 40 + 7, so P7_X727 is a real name and the one hit.
  await vi.waitFor(() => expect(find(".parameter-results h2").textContent).toBe("全部参数 · 1 项"))
  expect(currentValue()).toBe("3")
  observer.disconnect()
})

test("the import dialog says when a file was cut off", async () => {
  // trimEnd takes away the last line end, by which readImportFile tells a whole file of our own
  // from one cut off.
  model.loadImport("own.parm", model.export("parm").text.trimEnd())
  await vi.waitFor(() => expect(find(".parameter-import .notice").textContent).toContain("文件末尾不完整"))
  model.clearImport()
})
