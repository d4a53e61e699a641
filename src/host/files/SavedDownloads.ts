// What becomes of the files that a page saves through the browser. The page knows each by the address that it made
// for it, and asks once. The browser may have finished before the question arrives.
import { basename } from "node:path"
import type { SavedFile } from "../../contracts/desktop"
import type { RequestHandlers } from "../bridge/answerRequest"

/** Nothing for a file that was not saved: the disk is full, or the user has cancelled. */
type Ending = SavedFile | undefined

export class SavedDownloads {
  readonly #ended = new Map<string, Ending>()
  readonly #asked = new Map<string, (ending: Ending) => void>()

  ended(address: string, path: string | undefined): void {
    const ending = path === undefined ? undefined : { path, name: basename(path) }
    const answer = this.#asked.get(address)
    this.#asked.delete(address)
    if (answer) answer(ending)
    else this.#ended.set(address, ending)
  }

  handlers(): RequestHandlers {
    return { "downloads.ended": (_sender, address) => this.#ending(address) }
  }

  #ending(address: string): Promise<Ending> {
    if (!this.#ended.has(address)) return new Promise(resolve => this.#asked.set(address, resolve))
    const ending = this.#ended.get(address)
    this.#ended.delete(address)
    return Promise.resolve(ending)
  }
}
