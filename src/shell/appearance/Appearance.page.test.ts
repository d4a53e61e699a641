import { beforeEach, expect, test } from "vitest"
import { Appearance } from "./Appearance"
import { backgroundStore } from "./backgroundStore"

const root = () => document.createElement("html")
const colour = (element: HTMLElement, name: string) => element.style.getPropertyValue(name)

/** A red picture, as a user would pick it. */
async function redPicture(): Promise<File> {
  const canvas = new OffscreenCanvas(40, 20)
  const surface = canvas.getContext("2d")
  if (!surface) throw new Error("No surface to draw on")
  surface.fillStyle = "#c80000"
  surface.fillRect(0, 0, 40, 20)
  return new File([await canvas.convertToBlob()], "red.png", { type: "image/png" })
}

beforeEach(async () => {
  localStorage.clear()
  await backgroundStore.remove()
})

test("the user's look is there again after a restart", async () => {
  const before = new Appearance(root(), backgroundStore)
  before.setAccent("#0000FF")
  before.setOverrides({ panel: "#101010", "sidebar-bg": "#202020" })
  before.setFollow(true)
  await before.importPicture(await redPicture())
  expect(before.getSnapshot().pictureStatus).toBe("已导入并保存：red.png")

  const page = root()
  const after = new Appearance(page, backgroundStore)
  expect([colour(page, "--accent"), colour(page, "--on-accent")]).toEqual(["#0000FF", "#fff"])
  expect(colour(page, "--sidebar-bg")).toBe("#202020")
  await after.restorePicture()
  expect(after.getSnapshot()).toMatchObject({ dominant: "#C80000", pictureStatus: "已加载：red.png" })
  expect(colour(page, "--sidebar-bg")).toBe("#C80000")
  after.setFollow(false)
  expect([colour(page, "--sidebar-bg"), colour(page, "--panel")]).toEqual(["#202020", "#101010"])
})

test("a file that is no picture leaves the old one in place", async () => {
  const page = root()
  const appearance = new Appearance(page, backgroundStore)
  await appearance.importPicture(await redPicture())
  const shown = colour(page, "--custom-background")
  await appearance.importPicture(new File(["text"], "fake.png", { type: "image/png" }))
  expect(appearance.getSnapshot().pictureStatus).toContain("原背景已保留")
  expect(colour(page, "--custom-background")).toBe(shown)
})

test("a newer choice is not undone by a picture that was still being restored", async () => {
  await backgroundStore.write(await redPicture())
  const page = root()
  const appearance = new Appearance(page, backgroundStore)
  const restoring = appearance.restorePicture()
  await appearance.removePicture()
  await restoring
  expect(page.classList.contains("custom-background")).toBe(false)
})
