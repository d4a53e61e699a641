/*
 * Feeds partial and malformed records to the normalizer and checks only the fields that each row
 * names.
 */
import { expect, test } from "vitest"
import { normalizeVideoStreamConfig } from "./videoStreamConfig"

// Index 2 shifts the first row's place by 56: 250 + 56 = 306 and 80 + 56 = 136.
test.each([
  [{}, { name: "视频 3", url: "", enabled: false, width: 480, height: 300, x: 306, y: 136 }],
  [
    { width: "abc", height: 5000, overlayWidth: 479.5 },
    { width: 160, height: 2160, overlayWidth: 480 },
  ],
  [
    { x: -5, y: 12.25, enabled: "true" },
    { x: 0, y: 12.25, enabled: false },
  ],
  [
    { id: "A-b", name: "n".repeat(100) },
    { id: "A-b", name: "n".repeat(80) },
  ],
  [{ id: '"]' }, { id: expect.stringMatching(/^[\da-f-]{36}$/) }],
])("the third stream %j becomes %j", (record, expected) => {
  expect(normalizeVideoStreamConfig(record, 2)).toMatchObject(expected)
})
