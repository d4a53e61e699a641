// Counts, plots and records the traffic of one link, and publishes what it knows twice a second. A pause stops only
// the publishing. What it has collected stays when it stops listening, so that it can still be exported.
import { ListenerSet } from "../../basics/ListenerSet"
import { deepFreeze } from "../../basics/snapshotStore"
import { datesBy } from "../../basics/steadyClock"
import type { MavlinkEnvelope, MavlinkHeader } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { toPlotValue } from "./fieldValues"
import {
  inspectorExportFileName,
  inspectorRecordingJson,
  inspectorSnapshotJson,
  plotCsv,
  type RecordedMessage,
} from "./inspectorFiles"
import { MessageCounter } from "./MessageCounter"
import { createSequenceTracker, lossPercent, type SequenceTracker, trackSequence } from "./sequenceTracking"
import {
  appendPlotSample,
  dropSamplesBefore,
  type InspectedMessage,
  type InspectorMessageStats,
  type InspectorPlot,
  type InspectorPlotSpec,
  MAX_PLOTS,
  PLOT_WINDOW_MS,
  type PlotSample,
  type Source,
  type SourceHealth,
  sourceId,
  statsKey,
} from "./statistics"

const PUBLISH_INTERVAL_MS = 500
/**
 * In messages. It holds when the constructor gets no cap; an explicit null means no limit on the
 * number.
 */
const DEFAULT_RECORDING_MAX = 5000
/** Of frames. As JSON they take many times that, and the file must still fit into one text. */
const RECORDING_MAX_BYTES = 16 * 1024 * 1024

export type InspectedLink = Pick<ArduPilotRuntime, "onMessage" | "onSentMessage" | "onFrameHeader">

export type InspectorHost = {
  readonly scheduler: Scheduler
  readonly saveText: (name: string, text: string, mediaType: string) => void
}

/**
 * One published state. It is replaced as a whole and not changed in place, so a reader may keep it
 * and compare by identity.
 */
export type InspectorState = {
  readonly stats: readonly InspectorMessageStats[]
  readonly sentStats: readonly InspectorMessageStats[]
  readonly sourceHealth: readonly SourceHealth[]
  readonly plots: readonly InspectorPlot[]
  readonly paused: boolean
  readonly recording: boolean
  readonly recordedCount: number
  readonly recordingCapped: boolean
  readonly recordingMax: number
}

/**
 * The sequence tracker belongs to the sender, since one numbering runs through its messages of
 * every type. The counters are kept by message type.
 */
type Sender = Source & { readonly sequence: SequenceTracker; readonly counters: Map<string, MessageCounter> }
/**
 * The samples are the live, growing list; published plots carry copies. The statsKey is worked out
 * once, so that each message needs just a comparison of strings.
 */
type Plot = { readonly spec: InspectorPlotSpec; readonly statsKey: string; readonly samples: PlotSample[] }

/**
 * Keeps two layers apart: the private counters, samples and recording change with every message,
 * while #state changes only through #publish. Hearing a message therefore redraws nothing, and a
 * pause can hold the published layer while the private one goes on.
 */
export class InspectorStatsCollector {
  readonly #host: InspectorHost
  readonly #cap: number | null
  readonly #onRecordingFull: (() => void) | undefined
  readonly #listeners = new ListenerSet<void>()
  /**
   * By system and component in one number, as #sender builds it.
   */
  readonly #senders = new Map<number, Sender>()
  /**
   * By message type alone, unlike what is received.
   */
  readonly #sent = new Map<string, MessageCounter>()
  /** Of all senders, in the order in which they first came. */
  #received: MessageCounter[] = []
  #plots: readonly Plot[] = []
  #recorded: RecordedMessage[] = []
  /**
   * The sum of frame sizes, which grows only as long as the list itself does.
   */
  #recordedBytes = 0
  #state: InspectorState
  #link: InspectedLink | undefined
  #stopListening: readonly (() => void)[] = []

  /** With a cap, the oldest messages of a recording give way. A recording that is full stops by itself. */
  constructor(host: InspectorHost, cap: number | null = DEFAULT_RECORDING_MAX, onRecordingFull?: () => void) {
    this.#host = host
    this.#cap = cap
    this.#onRecordingFull = onRecordingFull
    this.#state = {
      stats: [],
      sentStats: [],
      sourceHealth: [],
      plots: [],
      paused: false,
      recording: false,
      recordedCount: 0,
      recordingCapped: false,
      recordingMax: cap ?? Number.POSITIVE_INFINITY,
    }
  }

  getSnapshot(): InspectorState {
    return this.#state
  }

  subscribe(listener: () => void): () => void {
    return this.#listeners.add(listener)
  }

  /**
   * Makes the listening fit the given link and activity. It may be called as often as the caller
   * likes: if the effective link is the same, nothing is stopped or reset.
   */
  update(runtime: InspectedLink | undefined, active: boolean): void {
    const link = active ? runtime : undefined
    if (link === this.#link) return
    this.#link = link
    // The old subscriptions end before new ones begin, otherwise messages would be counted twice
    // or the timer would run twice.
    for (const stop of this.#stopListening) stop()
    // What passes while nobody listens isn't lost.
    for (const { sequence } of this.#senders.values()) {
      // Without an expected number, the next frame starts the sequence afresh. If 89 was the last
      // heard and 120 comes after the break, the 30 between are no loss. Received and dropped
      // totals stay.
      sequence.expected = undefined
      sequence.pending.clear()
    }
    this.#stopListening = link ? this.#listen(link) : []
    // Publishes at once, so that the first view needn't wait half a second. When listening ends
    // there is no tick, and the last published state remains.
    if (link) this.#tick()
  }

  dispose(): void {
    this.update(undefined, false)
  }

  /**
   * Publishes just the flag. After a pause the collected figures follow with the next tick.
   */
  setPaused(paused: boolean): void {
    this.#publish({ paused })
  }

  /** Plots and the recording stay. */
  clear(): void {
    // The sequence trackers go with the senders, so loss is counted from zero again. The emptied
    // lists are published directly, which also works during a pause. Remaining plots go on,
    // because a new counter for the same sender and type gets the same key.
    this.#senders.clear()
    this.#sent.clear()
    this.#received = []
    this.#publish({ stats: [], sentStats: [], sourceHealth: [] })
  }

  addPlot(spec: InspectorPlotSpec): void {
    // A plot beyond the limit or with a key already present is ignored without an error.
    if (this.#plots.length >= MAX_PLOTS || this.#plots.some(plot => plot.spec.key === spec.key)) return
    this.#plots = [...this.#plots, { spec, statsKey: statsKey(spec, spec.type), samples: [] }]
    // The published entry gets an empty list of its own, because publishing freezes it and the
    // live list must still grow. Adding to the published plots, not sampling anew, leaves the
    // other curves as they were during a pause.
    this.#publish({ plots: [...this.#state.plots, { ...spec, samples: [] }] })
  }

  removePlot(key: string): void {
    this.#plots = this.#plots.filter(plot => plot.spec.key !== key)
    this.#publish({ plots: this.#state.plots.filter(plot => plot.key !== key) })
  }

  startRecording(): void {
    // An earlier recording is discarded here, not when it is stopped, so it can be downloaded
    // until the next one starts. The list is emptied before the counts are taken, which then show
    // 0.
    this.#recorded = []
    this.#recordedBytes = 0
    this.#publish({ recording: true, ...this.#recordingCounts() })
  }

  stopRecording(): void {
    // Up to half a second of messages may have come since the last tick, so the final count is
    // published together with the flag.
    this.#publish({ recording: false, ...this.#recordingCounts() })
  }

  /** Of what was published last: a paused screen exports what it shows. */
  exportSnapshot(): void {
    const { stats, sourceHealth } = this.#state
    this.#save("snapshot", "json", (nowMs, dateOf) => {
      const dated = stats.map(each => ({ ...each, lastSeenMs: dateOf(each.lastSeenMs) }))
      return inspectorSnapshotJson(dated, sourceHealth, nowMs)
    })
  }

  downloadRecording(): void {
    // Taken from the live list, so a download during a recording holds what has come so far,
    // whatever was published last.
    const { recordingCapped } = this.#recordingCounts()
    this.#save("recording", "json", (nowMs, dateOf) => {
      const dated = this.#recorded.map(each => ({ ...each, t: dateOf(each.t) }))
      return inspectorRecordingJson(dated, nowMs, this.#cap, recordingCapped)
    })
  }

  exportPlotCsv(key: string): void {
    // Uses the live samples, so values that came during a pause are in the file. An unknown key
    // does nothing.
    const plot = this.#plots.find(({ spec }) => spec.key === key)
    if (!plot) return
    this.#save(`plot-${plot.spec.type}-${plot.spec.field}`, "csv", (_, dateOf) =>
      plotCsv(plot.samples.map(({ t, value }) => ({ t: dateOf(t), value }))),
    )
  }

  #save(
    name: string,
    extension: "json" | "csv",
    write: (nowMs: number, dateOf: (heardMs: number) => number) => string,
  ): void {
    const { scheduler } = this.#host
    // Read once, so that the file's name and its content bear the same time. Samples and messages
    // carry the scheduler's running time, which datesBy turns into dates only now, when the file
    // is written.
    const nowMs = scheduler.nowUnixMs()
    const mediaType = extension === "csv" ? "text/csv" : "application/json"
    this.#host.saveText(
      inspectorExportFileName(name, extension, nowMs),
      write(nowMs, datesBy(scheduler)),
      mediaType,
    )
  }

  #listen(link: InspectedLink): readonly (() => void)[] {
    // Frame headers feed the loss count separately from messages, because a frame whose message
    // isn't known still uses up a sequence number. The functions returned here are what update
    // calls to stop, the timer's cancel among them.
    return [
      link.onFrameHeader(header => trackSequence(this.#sender(header).sequence, header.sequence)),
      link.onMessage(envelope => this.#hearReceived(envelope)),
      link.onSentMessage(envelope => this.#hearSent(envelope)),
      this.#host.scheduler.repeat(() => this.#tick(), PUBLISH_INTERVAL_MS).cancel,
    ]
  }

  #sender({ systemId, componentId }: MavlinkHeader): Sender {
    // System 1 and component 100 give 256 + 100 = 356. As a component ID fits into eight bits, two
    // senders can't share a number.
    const number = (systemId << 8) | componentId
    let sender = this.#senders.get(number)
    if (!sender) {
      // Also made for a bare header, so a sender can appear in the health list before it has any
      // counter.
      sender = { systemId, componentId, sequence: createSequenceTracker(), counters: new Map() }
      this.#senders.set(number, sender)
    }
    return sender
  }

  #hearReceived({ header, message: typed, byteLength }: MavlinkEnvelope): void {
    const message: InspectedMessage = typed
    const nowMs = this.#host.scheduler.nowMs()
    const { counters } = this.#sender(header)
    let counter = counters.get(message.type)
    if (!counter) {
      // The counter is made with the message but has not counted it yet; the add below does that
      // for new and known counters alike.
      counter = new MessageCounter(statsKey(header, message.type), header, message)
      counters.set(message.type, counter)
      this.#received.push(counter)
    }
    counter.add(message, byteLength, nowMs)
    for (const plot of this.#plots) {
      // A message of another sender or type, or a field that is no number, gives undefined and
      // leaves no sample.
      const value = plot.statsKey === counter.key ? toPlotValue(message[plot.spec.field]) : undefined
      if (value !== undefined) appendPlotSample(plot.samples, { t: nowMs, value })
    }
    // The flag is read from the published state, so starting and stopping act from the very next
    // message. A pause has no influence here.
    if (this.#state.recording) this.#appendRecordedMessage({ t: nowMs, ...header, message }, byteLength)
  }

  #hearSent({ header, message, byteLength }: MavlinkEnvelope): void {
    const counter = this.#sent.get(message.type) ?? new MessageCounter(message.type, header, message)
    this.#sent.set(message.type, counter)
    counter.add(message, byteLength, this.#host.scheduler.nowMs())
  }

  #appendRecordedMessage(message: RecordedMessage, bytes: number): void {
    this.#recorded.push(message)
    // With a cap of 5000, message 5001 pushes out the first. The byte sum then stands still, so a
    // recording that keeps rolling isn't ended by the total of its traffic.
    if (this.#recorded.length > this.#state.recordingMax) this.#recorded.shift()
    else this.#recordedBytes += bytes
    // The message that reaches the limit is already in the list and stays there.
    if (this.#recordedBytes < RECORDING_MAX_BYTES) return
    // Stops first, so that the callback finds recording false and the final count in the snapshot.
    this.stopRecording()
    this.#onRecordingFull?.()
  }

  #recordingCounts(): Pick<InspectorState, "recordedCount" | "recordingCapped"> {
    const recordedCount = this.#recorded.length
    // True from the moment the list reaches the cap, even if nothing has been pushed out yet.
    // Without a cap the maximum is infinite and this stays false.
    return { recordedCount, recordingCapped: recordedCount >= this.#state.recordingMax }
  }

  #tick(): void {
    const { recording, paused } = this.#state
    // While paused, a running recording still publishes its counts, but the figures stay;
    // spreading false adds nothing. Paused and not recording, a tick publishes nothing at all.
    if (recording || !paused) this.#publish({ ...this.#recordingCounts(), ...(!paused && this.#sample()) })
  }

  /**
   * Takes one reading of everything at the same time. It must not run more often than is meant to
   * be shown, since each counter adds a point to its rate history.
   */
  #sample(): Partial<InspectorState> {
    const nowMs = this.#host.scheduler.nowMs()
    for (const { samples } of this.#plots) dropSamplesBefore(samples, nowMs - PLOT_WINDOW_MS)
    // The samples are copied because #publish freezes what it gets. A frozen live list would throw
    // at the next append.
    return {
      stats: this.#received.map(counter => counter.sample(nowMs)),
      sentStats: [...this.#sent.values()].map(counter => counter.sample(nowMs)),
      sourceHealth: [...this.#senders.values()].map(healthOf),
      plots: this.#plots.map(({ spec, samples }) => ({ ...spec, samples: [...samples] })),
    }
  }

  #publish(changes: Partial<InspectorState>): void {
    // Only the changed parts need deep freezing; the rest is carried over. The new state is in
    // place before the listeners are told, so they read it and not the old one.
    this.#state = Object.freeze({ ...this.#state, ...deepFreeze(changes) })
    this.#listeners.tell()
  }
}

function healthOf(sender: Sender): SourceHealth {
  const { systemId, componentId, sequence } = sender
  const { received, dropped, expected } = sequence
  // The last number seen is one before the expected one, within a byte: an expected 0 gives 255.
  // Right after listening resumes nothing is expected, and the field is left out.
  return {
    id: sourceId(sender),
    systemId,
    componentId,
    received,
    dropped,
    lossPct: lossPercent(sequence),
    ...(expected !== undefined && { lastSeqSeen: (expected - 1) & 0xff }),
  }
}
