// Parameters of firmware that was built with extended support for video transmitters. No published table has
// them, so they are documented here. A row is that of the firmware build's own documentation.
import type { WorkbookCells } from "../workbookData"

/**
 * The cells are partial because an entry fills only the columns that apply to it: a bitmask, a
 * list of values, or a range with its unit.
 */
type FirmwareEntry = { readonly row: number; readonly cells: Partial<WorkbookCells> }

/**
 * The position of a name is the number stored in VTX_BND1_REPL and VTX_BND2_REPL: 0 is Band A and
 * 10 is 3G3 Band B. Reordering or inserting a name changes what a stored value means. The eleven
 * names fill 0 to 10, which is why the added bands carry on at 11.
 */
const FACTORY_BANDS = [
  "Band A",
  "Band B",
  "Band E",
  "Airwave",
  "RaceBand",
  "Low RaceBand",
  "1G3 Band A",
  "1G3 Band B",
  "Band X",
  "3G3 Band A",
  "3G3 Band B",
]

/**
 * The position gives the number of the entry: row 94 belongs to VTX_PWRTBL1 and row 134 to
 * VTX_PWRTBL6. A seventh row here would create a seventh parameter.
 */
const POWER_ROWS = [94, 102, 110, 118, 126, 134]
/**
 * channelRow is the row of channel 1 only; the other channels are counted on from it. The numbers
 * in added must agree with USER_BANDS in vtx.ts, which decides whether VTX_BAND accepts them.
 */
const BANDS = [
  { band: 1, added: 11, letter: "Y", placementRow: 143, channelRow: 150 },
  { band: 2, added: 12, letter: "Z", placementRow: 214, channelRow: 221 },
]
/**
 * Counted from 1, as in the parameter ids, so the row calculation subtracts 1: channel 1 of band 1
 * stays at 150 and channel 8 comes to 150 + 7 * 8 = 206.
 */
const CHANNELS = [1, 2, 3, 4, 5, 6, 7, 8]
/** From one channel's entry to the next. */
const CHANNEL_ROWS = 8

/**
 * The text names no bit numbers; those stand in the bitmask cell of VTX_TYPES, which has to change
 * along with the set of links.
 */
const TYPES_DESCRIPTION =
  "The control links that may steer the video transmitter. The firmware steers only one transmitter, so where " +
  "several links reach one, for example behind the receiver and behind the goggles, the set bits choose the link " +
  "that owns it. A link whose bit is cleared never takes control."
const POWER_TABLE_DESCRIPTION =
  "Replaces the built-in power levels and VTX_MAX_POWER for the power switch (RC option 94) with the levels of " +
  "VTX_PWRTBL1 to VTX_PWRTBL6."
/**
 * One text serves all six entries, which differ only in id, title and row. The -1 that it explains
 * is the lower end of the range given to them.
 */
const POWER_DESCRIPTION =
  "The power for one position of the power switch (RC option 94). -1 skips this entry and 0 selects pit mode; the " +
  "entries in use, in their order, are the positions of the switch. Levels outside the built-in list only work " +
  "over links that accept any power."

/**
 * The -1 and the 0 to 10 in this text are the choices that ROWS builds from FACTORY_BANDS, so a
 * change to that list needs a change here too.
 */
function placementDescription(band: number, added: number, letter: string): string {
  return (
    `Where user band ${band} goes. -1 adds it as band ${added} (letter ${letter}), which is set by frequency. ` +
    "0 to 10 replace the channels of that factory band, for a transmitter whose own channels differ; it is still " +
    "set by band and channel where its link allows that. If both user bands replace the same one, band 2 wins."
  )
}

/**
 * The range cell runs from -1 to 6000 so that the two codes fit in it, which makes it wider than
 * the usable frequencies. By this text 500 lies within the range and still switches the channel
 * off.
 */
function channelDescription(band: number, channel: number): string {
  return (
    `The frequency of channel ${channel} in user band ${band}. 0 leaves it unset: unused in an added band, the ` +
    "factory frequency in a replaced one. -1 switches the channel off, and so does anything else outside 1000 to 6000."
  )
}

/**
 * Cells use the notation of a text table, "number = label" joined by "; ", because they go through
 * readCells. The rows come to 26: two switches, six power levels, and one placement with eight
 * channels for each of two bands. The placement of band 1 reads "-1 = Add as band 11; 0 = Replace
 * Band A" and so on up to 10. The const assertions keep each row a tuple of three; without them
 * the mapped rows would widen to plain arrays and no longer fit the type.
 */
const ROWS: readonly (readonly [id: string, row: number, cells: Partial<WorkbookCells>])[] = [
  [
    "VTX_TYPES",
    80,
    {
      title: "Allowed VTX control transports",
      description: TYPES_DESCRIPTION,
      bitmask: "0 = CRSF; 1 = SmartAudio; 2 = Tramp; 3 = MSP",
    },
  ],
  [
    "VTX_PWRTBL_EN",
    87,
    {
      title: "Enable user-defined VTX power table",
      description: POWER_TABLE_DESCRIPTION,
      values: "0 = Disabled; 1 = Enabled",
    },
  ],
  ...POWER_ROWS.map(
    (row, index) =>
      [
        `VTX_PWRTBL${index + 1}`,
        row,
        {
          title: `Video Transmitter Power Table Entry ${index + 1}`,
          description: POWER_DESCRIPTION,
          range: "-1 to 32767",
          units: "mW",
        },
      ] as const,
  ),
  ...BANDS.flatMap(({ band, added, letter, placementRow, channelRow }) => [
    [
      `VTX_BND${band}_REPL`,
      placementRow,
      {
        title: `User band ${band} placement`,
        description: placementDescription(band, added, letter),
        values: [
          `-1 = Add as band ${added}`,
          ...FACTORY_BANDS.map((name, at) => `${at} = Replace ${name}`),
        ].join("; "),
      },
    ] as const,
    ...CHANNELS.map(
      channel =>
        [
          `VTX_BND${band}_CH${channel}`,
          channelRow + (channel - 1) * CHANNEL_ROWS,
          {
            title: `User band ${band} channel ${channel} frequency`,
            description: channelDescription(band, channel),
            range: "-1 to 6000",
            units: "MHz",
          },
        ] as const,
    ),
  ]),
]

/**
 * The note is put after the spread, so it would replace a notes cell given in a row. Ids must be
 * unique, since a Map keeps only the last entry for a repeated key.
 */
export const VTX_FIRMWARE_ENTRIES: ReadonlyMap<string, FirmwareEntry> = new Map(
  ROWS.map(([id, row, cells]) => [id, { row, cells: { ...cells, notes: "Advanced" } }]),
)
