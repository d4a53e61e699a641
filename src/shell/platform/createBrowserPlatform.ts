// Everything that the page's surroundings offer, in one record that is built once at the start. Services take
// the few members that they need as an argument, so that a test can hand them others.
//
// Subsystems that bring more of the surroundings with them add their members here.
import { browserScheduler } from "../../runtime/browserScheduler"
import { libraryClock } from "../../runtime/libraryClock"
import { WebSerialTransport } from "../../runtime/links/WebSerialTransport"
import { LogServerClient } from "../../runtime/logServer/LogServerClient"
import { LogServerSettingsStore } from "../../runtime/logServer/LogServerSettingsStore"
import { MspClient } from "../../runtime/msp/MspClient"
import { DEFAULT_MSP_HOST } from "../../runtime/msp/MspHost"
import { createOsdPreviewStore } from "../../screens/osd/preview/previewStore"
import { createAutotunePersistence } from "../../screens/tuning/library/autotunePersistence"
import { downloadBinaryFile, downloadTextFile } from "../../ui/download"
import { type AssistantSettings, loadAssistantSettings, saveAssistantSettings } from "../assistantSettings"
import { createRuntime } from "../connection/createRuntime"
import { BrowserHttpClient } from "./BrowserHttpClient"
import { devices } from "./devices"
import { createFirmwareAdapters } from "./firmware"
import { createTransportSelection } from "./transportSelection"

export type BrowserPlatform = ReturnType<typeof createBrowserPlatform>

const hasPage = typeof window !== "undefined"

const browserPersistence = {
  available: () => hasPage,
  storage: () => localStorage,
  clock: libraryClock,
} as const

const storage = { local: () => localStorage, session: () => sessionStorage } as const

export function createBrowserPlatform() {
  return {
    transportSelection: createTransportSelection(),
    browserScheduler,
    browserPersistence,
    autotunePersistence: createAutotunePersistence(browserPersistence),
    osdPreview: createOsdPreviewStore(browserPersistence),
    browserLibraryWorkflowHost: {
      clock: { ...libraryClock, nextId: nextLibraryId },
      persistence: browserPersistence,
      downloadTextFile,
      /** Nobody counts what the user does. */
      trackAppEvent: (_event: unknown) => {},
    },
    /** There is no assistant yet: only the choice of one is kept, never a key. */
    aiStorage: {
      load: () => loadAssistantSettings(localStorage),
      save: (settings: AssistantSettings) => saveAssistantSettings(localStorage, settings),
    },
    betaflightHost: {
      /** The user picks the port when the session connects. */
      createSession: () =>
        new MspClient(new WebSerialTransport("betaflight-msp", { baudRate: 115200 }), DEFAULT_MSP_HOST),
      nowUnixMs: libraryClock.nowUnixMs,
      saveText: downloadTextFile,
    },
    createAbort: () => new AbortController(),
    firmware: createFirmwareAdapters(),
    available: hasPage,
    storage,
    browserUploadHost: {
      client: new LogServerClient({ http: new BrowserHttpClient(), nowUnixMs: Date.now }),
      storage: new LogServerSettingsStore({ ...storage, available: () => hasPage, nowUnixMs: Date.now }),
    },
    files: {
      asTextInput: (file: File | undefined) => file && { name: file.name, text: () => file.text() },
      readText: (file: Blob) => file.text(),
      readBuffer: (file: Blob) => file.arrayBuffer(),
      readBytes: async (file: Blob) => new Uint8Array(await file.arrayBuffer()),
      downloadBinaryFile,
      downloadTextFile,
    },
    devices,
    clipboard: {
      available: () => globalThis.navigator?.clipboard !== undefined,
      writeText: (text: string) => navigator.clipboard.writeText(text),
    },
    geolocation: {
      available: () => globalThis.navigator?.geolocation !== undefined,
      getCurrentPosition: (...all: Parameters<Geolocation["getCurrentPosition"]>) =>
        navigator.geolocation.getCurrentPosition(...all),
    },
    createRuntime,
    getDesktopBridge: () => globalThis.nimbrelDesktop,
  } as const
}

/** Tuning profiles sort by the time at which they were made. */
function nextLibraryId(prefix: string): string {
  if (prefix !== "tuning") return libraryClock.nextId(prefix)
  const random = Array.from(crypto.getRandomValues(new Uint8Array(6)), byte => (byte % 36).toString(36))
  return `tuning-${Date.now().toString(36)}-${random.join("")}`
}
