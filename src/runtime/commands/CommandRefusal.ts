// The vehicle said no to a command. Its reason usually follows a moment later.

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
