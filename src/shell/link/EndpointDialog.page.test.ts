import { beforeEach, expect, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import { createConnection } from "../connection/createConnection"
import type { LinkSettings } from "../connection/operations"
import { createControllers } from "../controllers"
import { EndpointDialog, type EndpointRequest, type SerialOperations } from "./EndpointDialog"

const saved: [LinkSettings | undefined, boolean][] = []

function open(request: Partial<EndpointRequest>, serial: Partial<SerialOperations> = {}): void {
  new EndpointDialog(
    { choice: "tcp", label: "", saved: undefined, connected: false, connectAfterSave: true, ...request },
    {
      serial: { ...createConnection(createControllers()), ...serial },
      onSaved: (settings, connect) => saved.push([settings, connect]),
      onClosed: () => {},
    },
  )
}

const text = (selector: string) => document.querySelector(selector)?.textContent
const isOpen = () => document.querySelector("dialog") !== null

beforeEach(() => {
  document.body.replaceChildren()
  saved.length = 0
})

test("is filled with the keyboard alone, and says what is missing", async () => {
  open({})
  await userEvent.keyboard("10.0.0.2{Enter}")
  expect(text("#endpoint-error")).toBe("请填写或选择目标端口")
  expect(document.activeElement?.getAttribute("name")).toBe("port")
  await userEvent.keyboard("5760{Enter}")
  expect(saved).toEqual([[{ host: "10.0.0.2", port: "5760" }, true]])
  expect(isOpen()).toBe(false)
})

test("lets a browser's port be chosen, found and named", async () => {
  const ports = [
    { id: "0", label: "未命名接口 1", name: "" },
    { id: "1", label: "数传", name: "数传", selected: true },
  ]
  const serial = {
    serialPorts: async () => ports,
    serialName: () => "数传",
    identifySerial: () => Promise.reject(new Error("未收到 MAVLink 心跳。")),
    selectSerial: vi.fn(),
    renameSerial: vi.fn(),
  }
  open({ choice: "serial" }, serial)
  await expect.poll(() => document.querySelector("select")?.value).toBe("1")
  await userEvent.click(document.querySelector("[data-serial=identify]") as HTMLElement)
  await expect.poll(() => text("#endpoint-fields [role=status]")).toBe("未收到 MAVLink 心跳。")
  await userEvent.selectOptions(document.querySelector("select") as HTMLSelectElement, "0")
  await userEvent.fill(document.querySelector("[name=interfaceName]") as HTMLElement, "GPS")
  await userEvent.keyboard("{Enter}")
  expect(serial.selectSerial).toHaveBeenCalledWith("0")
  expect(serial.renameSerial).toHaveBeenCalledWith("GPS")
  expect(isOpen()).toBe(false)
})

test("has nothing to save without a granted port", async () => {
  open({ choice: "serial" }, { serialPorts: async () => [] })
  await expect.poll(() => text("#endpoint-fields [role=status]")).toContain("未发现端口")
  expect(document.querySelector<HTMLButtonElement>("#save-endpoint")?.disabled).toBe(true)
})

test("shows the port in use, which may stand elsewhere in the list by now", async () => {
  const ports = [
    { id: "0", label: "新接口" },
    { id: "1", label: "数传", selected: true },
  ]
  open({ choice: "serial", saved: { path: "0" } }, { serialPorts: async () => ports })
  await expect.poll(() => document.querySelector("select")?.value).toBe("1")
})
