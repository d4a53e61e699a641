// How a command fails: the vehicle says no, or nothing at all.

/** No answer came in time. The vehicle may have carried the command out all the same. */
export class CommandUnanswered extends Error {}

/** The vehicle said no. Its reason usually follows a moment later. */
export class CommandRefusal extends Error {
  /** Waits for what the vehicle still has to say, and gives the message with it. */
  readonly explain: () => Promise<string>

  constructor(message: string, explain: () => Promise<string>) {
    super(message)
    this.explain = explain
  }
}

/** A refusal with the reason that followed it. Any other failure stays as it is. */
export async function withReason(failure: unknown): Promise<unknown> {
  return failure instanceof CommandRefusal ? new Error(await failure.explain()) : failure
}
