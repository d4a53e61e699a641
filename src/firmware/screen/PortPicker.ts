// A list of ports that come and go, and the one that the user has chosen. A port that goes is chosen no longer.
import type { PortChoice } from "../FirmwareFiles"

export class PortPicker {
  readonly #list: () => Promise<readonly PortChoice[]>
  readonly #select: (id: string) => void | Promise<void>
  #ports: readonly PortChoice[] = []
  #chosen = ""
  #refreshing: Promise<void> | undefined

  constructor(list: () => Promise<readonly PortChoice[]>, select: (id: string) => void | Promise<void>) {
    this.#list = list
    this.#select = select
  }

  get ports(): readonly PortChoice[] {
    return this.#ports
  }

  get chosen(): string {
    return this.#chosen
  }

  async choose(id: string): Promise<void> {
    this.#chosen = id
    try {
      await this.#select(id)
    } catch (failure) {
      this.#chosen = ""
      throw failure
    }
  }

  /** Whoever asks while the list is being read waits for that reading. */
  refresh(): Promise<void> {
    this.#refreshing ??= this.#read().finally(() => {
      this.#refreshing = undefined
    })
    return this.#refreshing
  }

  /** After the browser's own chooser, which answers with the port's id. */
  async grant(request: () => Promise<string>): Promise<void> {
    const id = await request()
    await this.refresh()
    await this.choose(id)
  }

  async #read(): Promise<void> {
    this.#ports = await this.#list()
    if (this.#chosen && !this.#ports.some(({ id }) => id === this.#chosen)) await this.choose("")
  }
}
