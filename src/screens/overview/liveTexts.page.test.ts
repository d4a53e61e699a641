/*
 * Draws one live number with its unit in a real document and measures where the unit lands after
 * each refill. The text is checked each time too, so the room that is held must not show up as
 * characters.
 */
import "./overview.css"
import { expect, test } from "vitest"
import { sampleOverview } from "../../ui/gallery/sampleOverview"
import { fillLiveTexts, live } from "./liveTexts"

test("a unit stays where it is when the number before it gets round, and comes back once that rests", () => {
  document.body.innerHTML = `<div class="overview"><p>${live("hud.altitude")}<small>m</small></p></div>`
  const unitX = (text: string) => {
    const altitude = { ...sampleOverview.hud.altitude, text }
    fillLiveTexts(document, { ...sampleOverview, hud: { ...sampleOverview.hud, altitude } })
    expect(document.body.textContent).toBe(`${text}m`)
    return document.querySelector("small")?.getBoundingClientRect().x
  }
  const places = ["12", "12.4", "13", "13.1"].map(unitX)
  expect(new Set(places.slice(1)).size).toBe(1)
  expect(places[0]).toBeLessThan(places[1] ?? 0)
  // The first "12" is a change, so the thirteenth call is the twelfth unchanged one and gives the
  // room back.
  expect(Array.from({ length: 14 }, () => unitX("12")).at(-1)).toBe(places[0])
})
