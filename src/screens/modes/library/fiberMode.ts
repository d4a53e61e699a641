// Some builds have a mode for flying on an optical fibre. They announce it, or at least have its parameter.
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import { selectParameterById } from "../../../parameters/snapshotReaders"

type Vehicle = Pick<RuntimeSnapshot, "availableModes" | "parameters">

const UNANNOUNCED_MODE = 31

const announced = ({ availableModes }: Vehicle) => availableModes.find(({ name }) => /\bfiber\b/i.test(name))

export const isFiberModeAvailable = (snapshot: Vehicle): boolean =>
  announced(snapshot) !== undefined || selectParameterById(snapshot, "FIBER_TILT_T") !== undefined

export const isFiberModeNumber = (snapshot: Vehicle, mode: number | undefined): boolean =>
  isFiberModeAvailable(snapshot) && mode === (announced(snapshot)?.customMode ?? UNANNOUNCED_MODE)
