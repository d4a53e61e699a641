/*
 * Checks the board lookup and the list of firmware targets against the real catalogue data, so new
 * JSON can change the expected values.
 */
import { expect, test } from "vitest"
import { findBoard, listBoardIds } from "./boardCatalogue"

// In the first row the id 9 plays no part, because a name is present.
test.each([
  ["a reported name, however it is written", " cubeorangeplus ", 9, "CubeOrangePlus"],
  ["an id, while no name has come", undefined, 1063, "CubeOrangePlus"],
  ["nothing for an id that several boards share", undefined, 1125, undefined],
  ["nothing for an unknown name, whatever the id", "CubeOrange", 1063, undefined],
])("finds %s", (_name, reportedName, boardId, found) => {
  expect(findBoard(reportedName, boardId)?.name).toBe(found)
})

test("knows a board's chip and outputs", () => {
  expect(findBoard("MatekH743", undefined)).toMatchObject({ chip: "STM32H743", io: false })
  expect(findBoard("CubeRedPrimary", undefined)?.pins).toHaveLength(6)
})

test("offers firmware for the boards whose id is known, in the catalogue's order", () => {
  const targets = listBoardIds()
  // The count leaves out rows with a null id; the first entry pins the order of the JSON keys.
  expect([targets.length, targets[0]]).toEqual([275, { name: "3DRControlZeroG", boardId: 1124 }])
})
