/*
 * Checks that a log still gets saved when its folder disappears between the preparation and the
 * save.
 */
import { afterEach, expect, test, vi } from "vitest"
import { logDownloads } from "./files"

afterEach(() => vi.unstubAllGlobals())

test("a log whose folder has gone during the download is saved where the user chooses next", async () => {
  let folder: string | undefined = "stick"
  const saved: string[] = []
  const logs = {
    getDirectory: async () => folder,
    chooseDirectory: async () => (folder = "disk"),
    save: async (name: string) => saved.push(`${folder}/${name}`),
  }
  vi.stubGlobal("nimbrelDesktop", { logs })
  expect(await logDownloads.prepareDownload()).toBe(true)
  // saveFile prepares again, finds no folder and asks, so the file lands in "disk" and not in
  // "stick".
  folder = undefined
  await logDownloads.saveFile("flight.bin", Uint8Array.of(1))
  expect(saved).toEqual(["disk/flight.bin"])
})
