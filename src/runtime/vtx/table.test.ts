/*
 * Checks the stored bytes of a band table and the two readers of its text form. The default table
 * is encoded once, and damaged copies of it must be refused by the decoder, each with its own
 * message. The lenient reader is shown padding and cutting, while the import must refuse such
 * input or give the same result from JSON as from commands.
 */
import { expect, test } from "vitest"
import { createDefaultVtxTable } from "./bands"
import { VTX_TABLE_SAMPLES } from "./sampleTables"
import { decodeVtxTable, encodeVtxTable } from "./tableBlob"
import { parseImportedPowerLabel, parseVtxTableImport } from "./tableImport"
import { parseVtxTableText } from "./tableText"

/**
 * Shared by the tests below. `with` makes a copy and `subarray` is only read, so no case spoils
 * the next.
 */
const FILE = encodeVtxTable(createDefaultVtxTable())

test("a table has its known bytes, and comes back from the middle of a buffer", () => {
  const bands = [{ name: "A", letter: "A", isFactory: true, frequencies: [5865] }]
  const bytes = encodeVtxTable({ version: 2, numChannels: 1, bands })
  // In order: magic 54 56, version 2, one band, one channel, the name "A" filled up to eight
  // bytes, letter 41, flag 01, 5865 (0x16e9) as e9 16, and four bytes of checksum.
  expect(Buffer.from(bytes).toString("hex")).toBe("545602010141000000000000004101e916a0a00cb8")
  // The stray 9 in front gives the view an offset in its buffer, and the one behind shows that
  // bytes after the checksum are ignored.
  expect(decodeVtxTable(Uint8Array.of(9, ...FILE, 9).subarray(1))).toEqual(createDefaultVtxTable())
})

// The old version is cut to its five header bytes, which shows that the version is judged before
// the length. Byte 20 is the high byte of the first band's third frequency, so only the checksum
// can notice that change.
test.each([
  ["too short for its header", FILE.subarray(0, 4)],
  ["bad magic 0x5601", FILE.with(0, 1)],
  ["old (version 1)", FILE.with(2, 1).subarray(0, 5)],
  ["Unsupported VTX table version 3.", FILE.with(2, 3)],
  ["at least one band", FILE.with(4, 0)],
  ["exceed the supported limits", FILE.with(3, 13)],
  ["truncated", FILE.subarray(0, -1)],
  ["CRC mismatch", FILE.with(20, 0)],
])("a file is refused: %s", (message, bytes) => expect(() => decodeVtxTable(bytes)).toThrow(message))

const commands = (...lines: string[]) => lines.map(line => `vtxtable ${line}`).join("\r\n")
const BAND = "band 1 A A FACTORY 5865 5845"

test("the lenient reader pads bands and labels powers", () => {
  const text = commands(
    "CHANNELS 2",
    'band 1 "MY BAND" MB custom 5800.4 # 5900',
    "powervalues 25 1600",
    "powerlabels LOW",
  )
  // "MB" is cut to "M" and 5800.4 rounded. The 5900 stands in a comment, so the second channel is
  // filled with 0. Without a label of its own, 1600 gets its first three digits.
  expect(parseVtxTableText(text)).toEqual({
    table: {
      version: 2,
      numChannels: 2,
      bands: [{ name: "MY BAND", letter: "M", isFactory: false, frequencies: [5800, 0] }],
    },
    powerLevels: [
      { value: 25, label: "LOW" },
      { value: 1600, label: "160" },
    ],
  })
})

const JSON_BAND = { name: "A", letter: "A", is_factory_band: true, frequencies: [5865, 5845] }
/**
 * Keys in `more` replace those of `vtx_table`, so each case spoils one thing in an otherwise good
 * export.
 */
const json = (more: object, version = "1.0") =>
  JSON.stringify({
    version,
    vtx_table: { bands_list: [JSON_BAND], powerlevels_list: [{ value: 14, label: "25 " }], ...more },
  })

test("both forms of an import give the same", () => {
  const imported = parseVtxTableImport(` ${json({})}`)
  expect(imported.powers).toEqual([{ raw: 14, label: "25 ", milliwatts: 25 }])
  // The line "save" is no vtxtable command and is skipped.
  expect(parseVtxTableImport(`save\n${commands(BAND, "powervalues 14", 'powerlabels "25 "')}`)).toEqual(
    imported,
  )
  expect(VTX_TABLE_SAMPLES.map(text => parseVtxTableImport(text).powers.at(-1)?.label).join()).toBe(
    "600,800,1.6,200,600",
  )
})

test.each([
  ["需要 1.0", json({}, "1.1")],
  ["缺少 Betaflight", json({ powerlevels_list: null })],
  ["频段声明数量不一致。", json({ bands: 5 })],
  ["各频段的频道数量必须一致。", json({ bands_list: [{ ...JSON_BAND, frequencies: null }] })],
  ["各频段的频道数量必须一致。", json({ bands_list: [JSON_BAND, { ...JSON_BAND, frequencies: [5800] }] })],
  ["标识须为一个字符", json({ bands_list: [{ ...JSON_BAND, letter: "AB" }] })],
  ["频道频率：", json({ bands_list: [{ ...JSON_BAND, frequencies: ["5800"] }] })],
  ["功率标签无效。", json({ powerlevels_list: [{ value: 1, label: 25 }] })],
  ["不能截断或补零", commands("channels 8", BAND)],
  ["重复的频段序号。", commands(BAND, BAND)],
  ["missing band 1", commands("band 2 A A FACTORY 5865")],
  ["频率须为", commands("band 1 A A FACTORY 500")],
  ["功率值和标签数量不一致。", commands(BAND, "powervalues 1 2", "powerlabels 25")],
  ["不支持的 vtxtable 指令：set", commands("SET 1")],
])("an import is refused: %s", (message, text) => expect(() => parseVtxTableImport(text)).toThrow(message))

test("a label counts only where it says whole milliwatts", () => {
  // A bare 1.6 is no whole number, "MAX" has no digits, and 40 W is 40000 mW, above the limit of
  // 32767. Those three get no milliwatts, while "pit" counts as 0.
  const labels = ["200 mW", "1.6W", "1.005w", "pit", "1.6", "MAX", "40W"]
  const milliwatts = labels.map(label => parseImportedPowerLabel(0, label).milliwatts)
  expect(milliwatts).toEqual([200, 1600, 1005, 0, undefined, undefined, undefined])
})
