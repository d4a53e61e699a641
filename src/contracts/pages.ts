// What a screen is made of, and what all screens may read. A controller lives as long as the page: it
// follows the vehicle and publishes snapshots. A view is mounted while its page is shown, and draws them.
// A field that does not apply is a missing key, never undefined.
import type { ParameterSyncStatus } from "./parameters"
import type { SensorInventoryEntry } from "./sensors"
import type { StatusTextEntry } from "./vehicle"

// ---- Views

export type PageView = {
  /**
   * Draws the screen into the container and follows its controller. Called again and again while the page
   * is shown: a screen that is mounted there already does nothing, or renders in place.
   */
  readonly mount: (container: HTMLElement, variant?: string) => void
  /** Called four times a second while another page is shown: costs nothing when the screen isn't mounted. */
  readonly unmount: () => void
  /** True while the screen must not be left. */
  readonly locked?: () => boolean
  /** True while the last link has left something here that the user may still need: the page can be reached without one. */
  readonly outlivesLink?: () => boolean
}

// ---- Controllers

/** Something that publishes whole snapshots: the same object for as long as nothing has changed. */
export type SnapshotSource<Snapshot> = {
  /** A plain record. Reading it never fails. */
  readonly getSnapshot: () => Snapshot
  /** Calls the listener, without arguments, after each change. The result ends that. */
  readonly subscribe: (listener: () => void) => () => void
}

/** `Runtime` names the few operations of the connected vehicle that this controller uses. */
export type PageController<Snapshot, Runtime> = SnapshotSource<Snapshot> & {
  /** A link is about to open: follow its vehicle. */
  readonly attach: (runtime: Runtime) => void
  /** The link is gone, and with it all that belonged to it. */
  readonly detach: () => void
}

/**
 * What a controller still holds that ends with the window. The shell asks every controller that has a `held`: no list
 * elsewhere needs to know of it.
 */
export type Held = {
  /** What would be lost or ruined if the window closed now. */
  readonly closing?: string
  /** Ends what is under way, as far as that can be done. The user is asked only about what is still held afterwards. */
  readonly release?: () => Promise<unknown>
  /** What an update must wait for, where that differs. */
  readonly restart?: string
}

export type Holder = { readonly held: () => Held }

/** One staged change of a parameter. */
export type ParameterDraft = {
  readonly id: string
  /** The vehicle's value when the change was first staged. */
  readonly before: number
  readonly value: number
}

/** What the user is asked to confirm. Only `apply(token)` writes it, and only while nothing has changed. */
export type WriteReview = {
  readonly token: string
  readonly plan: readonly ParameterDraft[]
}

// ---- Dialogs

export type ConfirmOptions = {
  readonly title?: string
  readonly confirmLabel?: string
  readonly cancelLabel?: string
  /** Answers with false when it aborts. So a screen that is left closes its own question and no other. */
  readonly signal?: AbortSignal
}

/** One question at a time: a second one, asked while the first is open, is answered false at once. */
export type Dialogs = {
  readonly confirm: (message: string, options?: ConfirmOptions) => Promise<boolean>
  /** Answers the open question with false. */
  readonly cancel: () => void
}

// ---- The overview: the vehicle's state as texts that are ready to be shown

export type OverviewReading = {
  /** Present only while the reading is valid. */
  readonly value?: number | string | boolean
  /** "—" unless the reading is valid. */
  readonly text: string
  readonly unit: string
  readonly observedAt?: number
  /** stale: older than five seconds. */
  readonly state: "valid" | "stale" | "missing"
}

/** A reading that the user can choose for the overview. Those of raw messages have longer ids. */
export type OverviewField = OverviewReading & {
  readonly id: string
  readonly label: string
  readonly source: string
}

export type OverviewSensorId = "gyro" | "accel" | "compass" | "baro" | "gps" | "flow"

export type OverviewSensor = {
  readonly id: OverviewSensorId
  readonly state: "healthy" | "unhealthy" | "stale" | "unknown"
}

/** The board in our catalogue, with what its picture shows. */
export type BoardResource = {
  readonly name: string
  /** The microcontroller, for example "STM32H743". */
  readonly chip?: string
  readonly outputCount: number
  readonly sourceUrl: string
  readonly documentationUrl?: string
  readonly wiringUrl?: string
}

export type OverviewIdentity = {
  readonly name?: string
  /** For example "ArduCopter". */
  readonly vehicle?: string
  readonly firmware?: string
  readonly uid?: string
  readonly boardType?: number
  readonly systemId?: number
  readonly componentId?: number
  readonly armed?: boolean
  /** As the vehicle's heartbeat tells it, for example "Loiter". */
  readonly flightMode?: string
}

export type OverviewSnapshot = {
  /** The link was opened, and has closed or broken since. */
  readonly linkEnded: boolean
  /** The link is up and the vehicle identified. */
  readonly connected: boolean
  /** Connected, but the last heartbeat is older than five seconds: nothing shown may pass for current. */
  readonly silent: boolean
  readonly supported: boolean
  readonly boardResource?: BoardResource
  readonly identity: OverviewIdentity
  readonly battery: {
    readonly total: OverviewReading
    readonly averageCell: OverviewReading
    readonly remaining: OverviewReading
    /** The cell count in use. */
    readonly cells?: number
    readonly manualCells?: number
  }
  /** All six, always in the same order. */
  readonly sensors: readonly OverviewSensor[]
  readonly inventory: readonly SensorInventoryEntry[]
  readonly parameters: {
    readonly status: ParameterSyncStatus
    readonly downloaded: number
    readonly total: number
  }
  readonly gps: {
    readonly satellites: OverviewReading
    /** For example "3D Fix". */
    readonly fix?: string
    /** The vehicle says that it has no fix in space: its position and its speed drift. */
    readonly lacksFix: boolean
    readonly hdop: OverviewReading
    /** The program itself feeds the vehicle a position. */
    readonly synthetic: boolean
  }
  readonly attitude: {
    readonly roll: OverviewReading
    readonly pitch: OverviewReading
    readonly yaw: OverviewReading
  }
  readonly cpu: {
    readonly load: OverviewReading
    readonly loopRateConfigured: OverviewReading
    readonly temperature: OverviewReading
  }
  readonly prearm: {
    readonly state: "armed" | "passing" | "blocked" | "stale" | "unknown"
    readonly issues: readonly { readonly text: string; readonly ageSeconds: number }[]
  }
  readonly hud: {
    readonly altitude: OverviewReading
    readonly groundSpeed: OverviewReading
    readonly climb: OverviewReading
    readonly voltage: OverviewReading
    readonly current: OverviewReading
    readonly power: OverviewReading
    readonly satellites: OverviewReading
    readonly hdop: OverviewReading
  }
  /** What the vehicle itself said, newest first. */
  readonly messages: readonly StatusTextEntry[]
  readonly fields: readonly OverviewField[]
  readonly selectedIds: readonly string[]
  readonly selectedFields: readonly OverviewField[]
}

// ---- Words for the overview, from a file beside the page

export type OverviewLabels = {
  readonly fields: readonly { readonly id: string; readonly label: string }[]
  /** Pre-arm checks by the code that some firmware reports. */
  readonly checks: readonly { readonly id: string; readonly title: string; readonly help: string }[]
  readonly identityLabels: Readonly<Record<string, string>>
}

export type DesignPreviewData = OverviewLabels & {
  /** error: the file could not be read, and the original names are shown instead. */
  readonly translationStatus: "ready" | "error"
}
