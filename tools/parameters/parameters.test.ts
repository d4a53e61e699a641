import { expect, test } from "vitest"
import { parseContext } from "./documentation.mjs"
import { compileTable, shareTexts } from "./table.mjs"

const TEXT = String.raw`
.. _parameters_WINCH_:

WINCH\_ Parameters
------------------

.. _WINCH_TYPE:

WINCH\_TYPE: Winch's type
~~~~~~~~~~~~~~~~~~~~~~~~~

| *Note: This parameter is for advanced users*
| *Note: Reboot required after change*

Says which winch
hangs below.

+----------------------+----------+
| Values               | ReadOnly |
+======================+==========+
| +-------+---------+  | True     |
| | Value | Meaning |  |          |
| +=======+=========+  |          |
| | 0     | None    |  |          |
| +-------+---------+  |          |
| | 1     | A-B     |  |          |
| +-------+---------+  |          |
|                      |          |
+----------------------+----------+

.. _WINCH_RATE (Rope):

WINCH\_RATE \(Rope\): Rate
~~~~~~~~~~~~~~~~~~~~~~~~~~

How fast it runs.

+-----------+--------+
| Bitmask   | Range  |
+===========+========+
| 0:Up,1:Dn | 0 to 3 |
+-----------+--------+
`
const XML = `<param humanName="Rate" name="ArduCopter:WINCH_RATE" user="Standard"/>`

test("reads the facts of each parameter", () => {
  expect(Object.fromEntries(parseContext(TEXT, XML))).toEqual({
    WINCH_TYPE: {
      key: "WINCH_TYPE",
      title: "Winch’s type",
      group: "WINCH_ Parameters",
      level: "Advanced",
      rebootRequired: true,
      paragraph: "Says which winch hangs below.",
      values: "0 = None; 1 = A-B",
      readOnly: true,
    },
    "WINCH_RATE (Rope)": {
      key: "WINCH_RATE (Rope)",
      title: "Rate",
      group: "WINCH_ Parameters",
      level: "Standard",
      paragraph: "How fast it runs.",
      bitmask: "0 = Up; 1 = Dn",
      range: "0 to 3",
    },
  })
})

test("a new release adds its parameters at the end, and those that are there keep their text", () => {
  const documented = (titles: Record<string, string>) =>
    new Map(Object.entries(titles).map(([key, title]) => [key, { title }]))
  const documentation = new Map([
    ["Copter 4.7", documented({ B2_X: "Old", GONE: "Gone", Z: "Same" })],
    ["Copter 4.8", documented({ A1_Y: "One", A2_Y: "Two", B2_X: "New", B3_X: "Third", Z: "Same" })],
  ])
  const before = { B2_X: { text: "B{n}_X" }, GONE: {}, Z: {}, LONG_GONE: {} }
  const textOf = shareTexts([before], ["A1_Y", "A2_Y", "B3_X"])
  const table = compileTable(documentation, ["Copter 4.7", "Copter 4.8"], before, textOf)
  expect(Object.entries(table)).toEqual([
    ["B2_X", { title: { "Copter 4.7": "Old", "Copter 4.8": "New" }, text: "B{n}_X" }],
    ["GONE", { in: "Copter 4.7", title: "Gone" }],
    ["Z", { title: "Same" }],
    ["A1_Y", { in: "Copter 4.8", title: "One", text: "A{n}_Y" }],
    ["A2_Y", { in: "Copter 4.8", title: "Two", text: "A{n}_Y" }],
    ["B3_X", { in: "Copter 4.8", title: "Third", text: "B{n}_X" }],
  ])
})
