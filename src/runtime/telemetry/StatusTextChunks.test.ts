import { expect, test } from "vitest"
import { StatusTextChunks } from "./StatusTextChunks"

const full = (letter: string) => letter.repeat(50)

/** Each piece: statusId, sequence, text, the time at which it comes, and the component that sends it. */
type Piece = readonly [number, number, string, number, number?]

test.each<[string, readonly Piece[], readonly string[]]>([
  ["a text of its own comes out at once, however long", [[0, 0, full("a"), 0]], [full("a")]],
  [
    "joins three pieces",
    [
      [7, 0, full("a"), 0],
      [7, 1, full("b"), 1],
      [7, 2, "end", 2],
    ],
    [`${full("a")}${full("b")}end`],
  ],
  [
    "sorts pieces that come in the wrong order",
    [
      [7, 1, full("b"), 0],
      [7, 0, full("a"), 1],
      [7, 2, "end", 2],
    ],
    [`${full("a")}${full("b")}end`],
  ],
  [
    "shows what came when the end was lost, with the next text",
    [
      [7, 0, full("a"), 0],
      [0, 0, "next", 2001],
    ],
    [full("a"), "next"],
  ],
  [
    "keeps texts of two senders apart, also under one number",
    [
      [7, 0, full("a"), 0],
      [7, 0, full("x"), 0, 100],
      [7, 1, "1", 1],
      [7, 1, "2", 1, 100],
    ],
    [`${full("a")}1`, `${full("x")}2`],
  ],
])("%s", (_name, pieces, expected) => {
  const chunks = new StatusTextChunks()
  const texts = pieces.flatMap(([statusId, chunkSequence, text, atMs, component = 1]) =>
    chunks.add({ type: "STATUSTEXT", severity: 6, text, statusId, chunkSequence }, component, atMs),
  )
  expect(texts.map(({ text }) => text)).toEqual(expected)
})

test("never holds more than sixteen unfinished texts", () => {
  const chunks = new StatusTextChunks()
  const add = (statusId: number) =>
    chunks.add({ type: "STATUSTEXT", severity: 6, text: full("a"), statusId, chunkSequence: 0 }, 1, 0)
  for (let statusId = 1; statusId <= 16; statusId++) expect(add(statusId)).toEqual([])
  expect(add(17)).toHaveLength(1)
})
