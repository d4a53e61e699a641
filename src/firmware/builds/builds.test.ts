/*
 * Checks how firmware builds are read, ordered, chosen and fetched, without any network. Most
 * tests feed the plain functions with rows made from one usable entry or with a sample manifest
 * built for the firmware server's origin. The last test goes through the browser server instead,
 * with a stubbed global `fetch` that plays both the page's own server and the firmware server.
 */
import { gzipSync } from "node:zlib"
import { afterEach, expect, test, vi } from "vitest"
import { manifestAt } from "../../../test/firmware/samples"
import { FIRMWARE_SERVER_ORIGIN } from "../../basics/outsideAddresses"
import type { FirmwareManifestEntry } from "../../contracts/desktop"
import { BrowserFirmwareServer } from "./BrowserFirmwareServer"
import {
  compareFirmwareVersions,
  filterFirmwareBuilds,
  installedFirmwareVersion,
  suggestBuild,
} from "./filterFirmwareBuilds"
import { listReleaseTypes, parseFirmwareManifest } from "./manifest"

afterEach(() => void vi.unstubAllGlobals())

const MANIFEST = manifestAt(FIRMWARE_SERVER_ORIGIN)
/**
 * The id is text and the release type is in lower case, so parsing has to turn them into 140 and
 * "BETA". No format is given, which makes it "apj".
 */
const USABLE = {
  vehicletype: "Copter",
  board_id: "140",
  url: "https://a/b.apj",
  "mav-firmware-version-type": "beta",
}
/**
 * The leading null is a row that is no record. Parsing has to pass over it in each test that uses
 * this helper.
 */
const manifestOf = (...changes: object[]) =>
  parseFirmwareManifest(
    JSON.stringify({ firmware: [null, ...changes.map(change => ({ ...USABLE, ...change }))] }),
  )

test("keeps only the entries that can be used", () => {
  // Each differs from the usable row in one field: a blank id, an address without https, one that
  // is no full address, a vehicle type in the wrong case, and a numbered release without its minor
  // number.
  const unusable = [
    { board_id: " " },
    { url: "http://a/b.apj" },
    { url: "b.apj" },
    { vehicletype: "copter" },
    { "mav-firmware-version-type": "STABLE-4" },
  ]
  expect(manifestOf({}, ...unusable).entries).toMatchObject([
    { boardId: 140, releaseType: "BETA", format: "apj", latest: false },
  ])
})

test("lists the named releases first, then the numbered ones from the newest", () => {
  // BETA stands here twice but may be listed once. 4.10.2 must come before 4.6, which comparing as
  // text would get wrong.
  const types = ["STABLE-4.5.7", "STABLE-4.6", "STABLE-4.10.2", "BETA", "OFFICIAL", "BETA"]
  const manifest = manifestOf(...types.map(type => ({ "mav-firmware-version-type": type })))
  expect(listReleaseTypes(manifest, 140).join(" ")).toBe(
    "OFFICIAL BETA STABLE-4.10.2 STABLE-4.6 STABLE-4.5.7",
  )
})

test.each([
  ["Copter", "stable", "stable-4.6.3/MatekH743 stable/MatekH743 stable-4.5.7/MatekH743"],
  ["Copter", "beta", "beta/MatekH743"],
  ["Copter", "dev", "latest/MatekH743"],
  ["Heli", "all", "stable-4.6.3/MatekH743-heli stable/MatekH743-heli"],
] as const)(
  "finds the builds for %s in %s, and none of a board with the same id",
  (vehicle, channel, folders) => {
    const builds = filterFirmwareBuilds(
      parseFirmwareManifest(MANIFEST).entries,
      { name: "matekh743", boardId: 1013 },
      vehicle,
      channel,
    )
    // Split at the slashes, an address has its release folder at index 4 and its board folder at
    // index 5.
    expect(builds.map(({ url }) => url.split("/").slice(4, 6).join("/")).join(" ")).toBe(folders)
  },
)

test.each([
  ["all", "LATEST BETA STABLE-4.6.3 OFFICIAL", "STABLE-4.6.3"],
  ["all", "LATEST BETA", "BETA"],
  ["all", "LATEST", undefined],
  ["dev", "LATEST DEV", "LATEST"],
] as const)("of the channel %s with %s, it suggests %s", (channel, releaseTypes, expected) => {
  // `suggestBuild` reads only the release type, so the cast stands in for whole entries. Their
  // order counts: where two match a channel, the first is taken.
  const builds = releaseTypes.split(" ").map(releaseType => ({ releaseType }) as FirmwareManifestEntry)
  expect(suggestBuild(builds, channel)?.releaseType).toBe(expected)
})

test("orders versions by their numbers, then by their stage", () => {
  const ascending = ["4.6.0-dev", "4.6.0-beta3", "4.6.0-beta10", "V4.6.0-rc1", "4.6.0", "4.6.9", "V4.10.0"]
  // Sorting starts from the reverse order, so a comparison that always gave 0 would fail. beta10
  // comes after beta3 because 10 and 3 are compared as numbers.
  expect(ascending.toReversed().sort(compareFirmwareVersions)).toEqual(ascending)
  expect(compareFirmwareVersions("unknown", "4.6.0")).toBe(0)
})

test.each([
  ["4.6.2 (beta)", "4.6.2-beta1"],
  ["4.5.7", "4.5.7"],
])("with the version number %s, the vehicle's words give %s", (firmwareVersion, expected) => {
  expect(
    installedFirmwareVersion({
      reportedFirmwareString: "ArduCopter V4.6.2-beta1 (3fc7011a)",
      firmwareVersion,
    }),
  ).toBe(expected)
})

test("a browser whose own server knows no firmware asks the firmware server: once for the manifest", async () => {
  const fetched: string[] = []
  vi.stubGlobal("fetch", async (address: string) => {
    // Status 200 with an HTML type: only the content type shows that this is no answer about
    // firmware.
    if (address.startsWith("/")) return new Response("<html>", { headers: { "content-type": "text/html" } })
    fetched.push(address)
    return address.endsWith(".gz") ? new Response(gzipSync(MANIFEST)) : new Response(null, { status: 404 })
  })
  const server = new BrowserFirmwareServer()
  // Both calls start before the manifest has arrived and must share one download. Board 9 isn't in
  // it and gets an empty list, not an error.
  const [some, none] = await Promise.all([server.list(1013), server.list(9)])
  expect([some.length > 0, none, fetched.length]).toEqual([true, [], 1])
  await expect(server.download("https://a/b.apj")).rejects.toThrow(/^固件下载失败.*HTTP 404$/)
})
