import { expect, test } from "vitest"
import { textureLevels } from "./workspaceTexture"

test("the grain is the same on every start", () => {
  const levels = textureLevels()
  expect([...levels.slice(0, 8)]).toEqual([9, 10, 9, 11, 5, 10, 8, 12])
  const count = (level: number) => levels.filter(other => other === level).length
  expect([count(9), count(2), count(16)]).toEqual([21_988, 240, 176])
})
