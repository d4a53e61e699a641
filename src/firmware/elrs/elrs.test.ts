/*
 * Checks the settings written into a receiver image and the sequence of steps that flashes one,
 * without any hardware. Small made-up images have known segment lengths, so the place of the
 * settings can be worked out by hand. For the flashing, a fake port and a fake loader append each
 * step to one list, and the tests compare that list as a single string. Order is thus tested along
 * with content.
 */
import { createHash } from "node:crypto"
import { expect, test } from "vitest"
import { ElrsOptions } from "./ElrsOptions"
import { type ElrsHost, flashElrsImage } from "./flashElrsImage"

const md5 = (text: string) => Uint8Array.from(createHash("md5").update(text).digest())
/**
 * A `random` of 0 makes the flash discriminator floor(0) + 1, which is 1.
 */
const elrs = new ElrsOptions({ md5, random: () => 0, codec: new TextEncoder() })

/** With one segment of 16 bytes. */
function espImage(twoParts: boolean, length: number): Uint8Array {
  // The filler is neither 0 nor 0xff, so a byte that was cleared or overwritten shows.
  const image = new Uint8Array(length).fill(7)
  image.set([0xe9, twoParts ? 2 : 1])
  if (twoParts) image[4097] = 1
  // The segment's length, low byte first, four bytes into its header: 24 + 4 or 4104 + 4.
  image.set([16, 0, 0, 0], twoParts ? 4108 : 28)
  return image
}

// One part: 24 + 8 + 16 = 48, which moves up to 64, then 32 for the digest and 144 for the names.
// Two parts: 4104 + 24 = 4128, already a multiple of 16, still moves on to 4144.
test.each([
  ["one part", false, 64 + 32 + 144],
  ["two parts", true, 4144 + 144],
])("writes the options behind an image of %s, and touches nothing else", (_name, twoParts, start) => {
  // One byte more than the region needs, to show that what follows stays 7. Cutting off two then
  // leaves 511, one too few.
  const image = espImage(twoParts, start + 513)
  const json = '{"uid":[0,0,1,2,3,4],"domain":0,"rcvr-uart-baud":420000,"flash-discriminator":1}'
  const expected = image.slice().fill(0, start, start + 512)
  expected.set(Buffer.from(json), start)
  expect(
    elrs.patchElrsFirmwareOptions(image, { rxUartBaud: 420000, domain: 0, bindPhrase: "1, 2,3,4" }),
  ).toEqual(expected)
  expect(image[start]).toBe(7)
  expect(() => elrs.patchElrsFirmwareOptions(image.subarray(0, -2), {})).toThrow("no ELRS options region")
  // The JSON around the 500 letters brings it to 540 bytes.
  expect(() => elrs.patchElrsFirmwareOptions(image, { wifiSsid: "x".repeat(500) })).toThrow("512-byte limit")
})

// A number above 255, too many numbers, and plain text. The last keeps its leading space in the
// hash.
test.each(["1,2,3,256", "1,2,3,4,5,6,7", " my phrase"])("hashes the phrase %j", phrase => {
  expect(elrs.generateElrsUid(phrase)).toEqual(md5(`-DMY_BINDING_PHRASE="${phrase}"`).slice(0, 6))
})

async function flash(chip: string, firmware: Uint8Array): Promise<string> {
  const story: unknown[] = []
  const port = {
    open: async ({ baudRate }: SerialOptions) => story.push(`open ${baudRate}`),
    writable: new WritableStream({
      write: bytes => void story.push(Buffer.from(bytes.slice(0, 6)).toString("hex")),
    }),
    close: async () => story.push("close"),
  }
  const host: ElrsHost = {
    sleep: async ms => void story.push(`wait ${ms}`),
    createLoader: async (_port, baud) => ({
      loader: {
        async main(mode) {
          story.push(`${mode} ${baud}`)
          // An empty chip name plays a receiver that doesn't answer.
          if (!chip) throw new Error("no sync")
          return chip
        },
        writeFlash: async ({ fileArray }) => void story.push(`write at ${fileArray[0]?.address}`),
      },
      disconnect: async () => void story.push("disconnect"),
    }),
  }
  // The message is added after the cleanup, so "disconnect" comes before "no sync".
  await flashElrsImage({ port: port as unknown as SerialPort, firmware }, host).catch(({ message }) =>
    story.push(message),
  )
  return story.join(", ")
}

const JUMP = "open 420000, ec0432626c0a, 070712205555, wait 500, close, no_reset 115200"

test.each([
  ["ESP8285N08", `${JUMP}, write at 0, disconnect`],
  ["ESP32-C3", `${JUMP}, write at 65536, disconnect`],
  ["", `${JUMP}, disconnect, no sync`],
])("flashes a receiver whose chip answers %j", async (chip, story) => {
  expect(await flash(chip, espImage(false, 100))).toBe(story)
})

// The match is anchored at the start, so it also proves that the port was never opened.
test("leaves the receiver alone when the file is no ESP image", async () => {
  expect(await flash("ESP32", Uint8Array.of(1))).toMatch(/^Not an ESP firmware image/)
})
