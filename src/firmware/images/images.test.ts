/*
 * Takes the three kinds of firmware file from raw text or bytes to the image inside them. APJ
 * files are made by altering fields of one sample and go through `readFirmwareFile` for a fixed
 * board, with the page's own base64 and zlib code. HEX files are written out as records, and the
 * ABIN sample is compared with the image that the APJ sample gives. Refusals are recognised by a
 * part of their message, so rewording an error means changing its row here.
 */
import { createHash } from "node:crypto"
import { deflateSync } from "node:zlib"
import { expect, test } from "vitest"
import { PADDED_IMAGE, sample } from "../../../test/firmware/samples"
import { fromBase64 } from "../../basics/bytes"
import { inflateZlib } from "../streams"
import { readFirmwareFile } from "../update/readFirmwareFile"
import { isSameImage, verifyAbin } from "./abin"
import { parseIntelHex } from "./intelHex"

const decode = (bytes: Uint8Array) => new TextDecoder().decode(bytes)
const read = (name: string, text: string) =>
  readFirmwareFile({ decode, base64: fromBase64, inflate: inflateZlib }, name, Buffer.from(text), {
    name: "MatekH743",
    boardId: 1013,
  })
/**
 * The given fields replace those of the sample and the rest stays as it was. A changed
 * `image_size` alone therefore disagrees with the image.
 */
const apjWith = (change: object) =>
  JSON.stringify({ ...JSON.parse(String(sample("arducopter.apj"))), ...change })
/**
 * Zeros pack very small, so even an image of 16 MiB and one byte makes a short file.
 */
const packed = (bytes: number) => deflateSync(Buffer.alloc(bytes)).toString("base64")

test("an .apj file gives its image in whole words, and no external image for one of no bytes", async () => {
  const loaded = { kind: "apj", name: "a.APJ", boardId: 1013, image: PADDED_IMAGE, signed: false }
  expect(await read("a.APJ", apjWith({ signed_firmware: 1 }))).toEqual(loaded)
  // Three bytes are filled up with 0xff to a word of four. A size given as text counts like a
  // number.
  expect(await read("a.apj", apjWith({ extf_image: packed(3), extf_image_size: "3" }))).toMatchObject({
    extf: Uint8Array.of(0, 0, 0, 0xff),
  })
})

test.each([
  [{ board_id: "1013" }, 'missing numeric "board_id"'],
  [{ board_id: 1.5 }, "固件板卡 ID 无效。"],
  [{ board_id: 140 }, "固件板卡 ID 与所选型号不一致。"],
  [{ image_size: "300" }, "inflated image is 301 bytes but image_size declares 300"],
  [{ extf_image_size: 4 }, "inflated extf_image is 0 bytes but extf_image_size declares 4"],
  [{ image_size: 2 ** 24 + 1 }, "image_size 16777217 exceeds the 16777216-byte safety cap"],
  [{ image: packed(2 ** 24 + 1) }, "safety cap during decompression"],
  [{ image: packed(0), image_size: 0 }, "固件镜像为空。"],
])("refuses .apj file %#", async (change, failure) => {
  await expect(read("a.apj", apjWith(change))).rejects.toThrow(failure)
})

/**
 * The first record sets the upper half of the address to 0x0800, so offset 0x0010 after it means
 * 0x08000010.
 */
const [AT_FLASH, END] = [":020000040800F2", ":00000001FF"]

test("joins the records of a HEX file that touch, in whatever order they come", () => {
  const { segments, ...sizes } = parseIntelHex(
    [AT_FLASH, ":0100020003FA", ":020000000102FB\r", "", ":0100100009E6", END, ""].join("\n"),
  )
  expect(segments).toEqual([
    { address: 0x08000000, data: Uint8Array.of(1, 2, 3) },
    { address: 0x08000010, data: Uint8Array.of(9) },
  ])
  expect(sizes).toEqual({ minAddress: 0x08000000, endAddress: 0x08000011, totalBytes: 4 })
})

// The last two rows put no byte at 0x08000000: one starts at 0x08000010, the other has a record
// without bytes.
test.each([
  [[":020000000102FC", END], "(line 2): checksum mismatch"],
  [[":02000000010GFB", END], "non-hex characters"],
  [[":030000000102FA", END], "byte count 3 does not match"],
  [[":020000000102FB", ":0100010003FB", END], "overlapping data at 0x8000001"],
  [[":020000000102FB"], "missing end-of-file"],
  [[END, ":020000000102FB"], "after end-of-file"],
  [[":0100100009E6", END], "包含 Bootloader"],
  [[":0000000000", END], "包含 Bootloader"],
])("refuses the HEX file %j", async (lines, failure) => {
  await expect(read("a.hex", [AT_FLASH, ...lines].join("\n"))).rejects.toThrow(failure)
})

test("an .abin file counts only with its header, its checksum and the image of the .apj file", () => {
  const verify = (file: Uint8Array) =>
    verifyAbin(file, decode, bytes => createHash("md5").update(bytes).digest("hex"))
  const file = sample("arducopter.abin")
  const image = verify(file)
  expect(() => verify(file.subarray(0, -1))).toThrow("ABIN 校验和不一致。")
  expect(() => verify(Buffer.concat([Buffer.alloc(1024, 32), file]))).toThrow("ABIN 文件头无效。")
  // The 301 bytes of the sample are padded to 304, so index 303 is the last filler byte. After the
  // equal image come a changed filler, a changed first byte and one byte too many.
  const apjImages = [
    PADDED_IMAGE,
    PADDED_IMAGE.with(303, 0),
    PADDED_IMAGE.with(0, 1),
    Uint8Array.of(...PADDED_IMAGE, 0xff),
  ]
  expect(apjImages.map(apjImage => isSameImage(image, apjImage))).toEqual([true, false, false, false])
})
