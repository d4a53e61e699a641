// What the four simulated vehicles hold when they are switched on. The order of a set is the order in which
// the vehicle reports it. A vehicle works on its own copy: these sets never change.
import copterEntries from "../../../data/simulator/copter.json"
import planeEntries from "../../../data/simulator/plane.json"
import roverEntries from "../../../data/simulator/rover.json"
import subEntries from "../../../data/simulator/sub.json"
import { layoutDemoOsdItems } from "./osdLayout"

export type ParameterSet = ReadonlyMap<string, number>

/** These mean something else on a vehicle without propellers above it, or don't exist there. */
const COPTER_ONLY_PARAMETER_IDS: ReadonlySet<string> = new Set([
  "FRAME_CLASS",
  "FRAME_TYPE",
  "FLTMODE_CH",
  "FLTMODE1",
  "FLTMODE2",
  "FLTMODE3",
  "FLTMODE4",
  "FLTMODE5",
  "FLTMODE6",
  "AUTOTUNE_AXES",
  "AUTOTUNE_AGGR",
  "AUTOTUNE_MIN_D",
  "AUTOTUNE_GMBK",
])

const isRadioLink = (id: string): boolean => /^RCL(_|\d)/.test(id)

export const DEMO_COPTER_PARAMETERS: ParameterSet = layoutDemoOsdItems(new Map(Object.entries(copterEntries)))

export const DEMO_PLANE_PARAMETERS: ParameterSet = without(
  extended(DEMO_COPTER_PARAMETERS, planeEntries),
  isRadioLink,
)

const groundParameters = without(
  DEMO_COPTER_PARAMETERS,
  id => isRadioLink(id) || COPTER_ONLY_PARAMETER_IDS.has(id),
)

export const DEMO_ROVER_PARAMETERS: ParameterSet = extended(groundParameters, roverEntries)

export const DEMO_SUB_PARAMETERS: ParameterSet = extended(groundParameters, subEntries)

/** An entry that is already there keeps its place and takes the new value. */
function extended(base: ParameterSet, entries: Readonly<Record<string, number>>): ParameterSet {
  return new Map([...base, ...Object.entries(entries)])
}

function without(base: ParameterSet, isLeftOut: (id: string) => boolean): ParameterSet {
  return new Map([...base].filter(([id]) => !isLeftOut(id)))
}
