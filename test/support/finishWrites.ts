import { writesHeard } from "../app/user"
import type { Meeting } from "./meetVehicle"

/** Makes what lets a piece of work end, and answers all that the vehicle was ever asked to write. */
export const finishWrites =
  ({ clock, vehicle }: Meeting, usualMs = 500) =>
  async (work: Promise<void>, ms = usualMs): Promise<string> => {
    await Promise.all([work, clock.passAsync(ms)])
    return writesHeard(vehicle).join(" ")
  }
