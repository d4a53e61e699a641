// What the host needs of whatever shows its windows. The services above know only this, so that another shell
// could take the browser's place.
import type { BridgeWindow } from "../bridge/BridgeSender"

export type WindowOptions = {
  readonly address: string
  readonly title: string
  readonly width: number
  readonly height: number
  readonly bridge: BridgeWindow["bridge"]
  /** It goes to no other page, not even of its own origin, and opens no links. */
  readonly confined?: boolean
}

export type DesktopWindow = BridgeWindow & {
  /** Brings the window to the front. */
  readonly show: () => Promise<void>
  /** Fails where the shell can't. The user may end it at any time. */
  readonly setAlwaysOnTop: (onTop: boolean) => Promise<void>
  readonly isAlwaysOnTop: () => boolean
  /** Runs an expression in the page and answers its value, once settled. `asUser`: as if after a click. */
  readonly evaluate: (expression: string, options?: { readonly asUser?: boolean }) => Promise<unknown>
  /** Shows how far long work is, from 0 to 1, also while the window is hidden. Nothing takes that away. */
  readonly setProgress: (ratio: number | undefined) => void
  /** A new document has replaced the page, as after a reload. Told when it begins, and again when it has loaded. */
  readonly onNewPage: (listener: () => void) => void
}

export type DesktopShell = {
  /** Resolves when the window's page has loaded. */
  readonly openWindow: (options: WindowOptions) => Promise<DesktopWindow>
  /** Closes every window. */
  readonly close: () => Promise<void>
}

export type ShellEvents = {
  /** The user closed the last window. */
  readonly onLastWindowClosed: () => void
  /** The user ended the shell itself, as Command+Q does on macOS. */
  readonly onQuit: () => void
  /** The user asked for the application while no window was open. */
  readonly onActivated: () => void
  /** The windows are gone, and nobody closed them. */
  readonly onCrashed: (reason: string) => void
  /** A link to a web site, which opens outside. */
  readonly onWebLink: (address: string) => void
  /** A page's download is over. Without a path there is no file. */
  readonly onDownloadEnded: (address: string, path: string | undefined) => void
}
