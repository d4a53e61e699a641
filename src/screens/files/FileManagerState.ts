// What the file screen shows.
import type { RemoteEntry, TransferProgress } from "../../contracts/files"

/** What belongs to one vehicle, and goes with it. */
export type FileWork = {
  readonly path: string
  readonly entries: readonly RemoteEntry[]
  /** The directory has been listed. */
  readonly loaded: boolean
  /** The name of the running action; empty when there is none. */
  readonly busy: string
  readonly error: string
  readonly notice: string
  /** Of the file that is being moved. */
  readonly progress: TransferProgress | undefined
  /** Which way the file of `progress` goes. */
  readonly transfer: "下载" | "上传"
  /** A directory that was asked for and doesn't exist, but could. */
  readonly missingDirectory: string | undefined
}

export type FileManagerState = FileWork & {
  readonly connected: boolean
  /** The link is open, but nobody answers on it. */
  readonly silent: boolean
  readonly expert: boolean
  /** Also true while nobody knows. */
  readonly armed: boolean
  /** Another number for each vehicle, and after each silence. */
  readonly session: number
}

/** Nothing is known of the present folder. */
export const NOTHING_LISTED = {
  entries: [],
  loaded: false,
  busy: "",
  progress: undefined,
  transfer: "下载",
  missingDirectory: undefined,
} satisfies Partial<FileWork>

export const AT_REST: FileWork = { path: "@SYS", error: "", notice: "", ...NOTHING_LISTED }
