import { afterEach, expect, test, vi } from "vitest"
import { page } from "vitest/browser"
import { corvanePatchHTML } from "../../ui/kit"
import { loadMapSettings, readMapKey } from "../../ui/mapPreferences"
import { createMapSettingsForm } from "./MapSettingsForm"

afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
  document.body.replaceChildren()
})

function showForm() {
  const root = document.body.appendChild(document.createElement("div"))
  const form = createMapSettingsForm()
  const redraw = () => {
    corvanePatchHTML(root, form.markup())
    form.bind()
  }
  redraw()
  return {
    redraw,
    choose: (source: string) => page.getByLabelText("地图源").selectOptions(source),
    type: (key: string) => page.getByLabelText("地图 API Key").fill(key),
    async apply() {
      await page.getByRole("button", { name: "应用地图设置" }).click()
      return root.querySelector("[role=status]")?.textContent
    },
  }
}

const KEY = "0123456789abcdef0123456789ABCDEF"

test("keeps what was typed through redraws and other sources, and stores it once", async () => {
  const form = showForm()
  const announced = vi.fn()
  addEventListener("corvane-map-settings", announced)
  await form.choose("tianditu")
  await form.type(KEY)
  await form.choose("google")
  await form.type("another")
  form.redraw()
  await form.choose("tianditu")
  form.redraw()
  expect(await form.apply()).toBe("")
  expect([readMapKey("tianditu"), readMapKey("google"), loadMapSettings().source]).toEqual([
    KEY,
    "",
    "tianditu",
  ])
  expect(announced).toHaveBeenCalledOnce()
})

test.each([
  ["tianditu", KEY.slice(17), "API Key 格式无效。", "osm"],
  ["amap", KEY.slice(1), "API Key 格式无效。", "osm"],
  ["google", "a<b", "API Key 格式无效。", "osm"],
  ["google", "", "请填写 Google API Key，当前未发起 Google 请求。", "google"],
])("%s with the key %j says %s", async (source, key, status, stored) => {
  const form = showForm()
  await form.choose(source)
  await form.type(key)
  expect([await form.apply(), loadMapSettings().source]).toEqual([status, stored])
})

test("says so when the storage refuses", async () => {
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new Error("")
  })
  expect(await showForm().apply()).toBe("无法保存地图设置，请检查本地存储权限。")
})
