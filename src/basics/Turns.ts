// A wait can outlive what it was for: afterwards the link, the vehicle or the request may be another. So whoever
// waits joins a turn first, and asks afterwards whether it still lasts:
//   const isCurrent = this.#turns.join()
//   const answer = await ask()
//   if (!isCurrent()) return
// Whatever makes earlier waits worthless begins a new turn.

export type IsCurrent = () => boolean

export class Turns {
  #turn = {}

  /** Ends all turns before this one. */
  begin(): IsCurrent {
    this.#turn = {}
    return this.join()
  }

  join(): IsCurrent {
    const turn = this.#turn
    return () => turn === this.#turn
  }
}
