// Parts of the bridge whose services are still to be built. Each call fails with a sentence for the user. A service
// that gets built takes its line out of this table.
import type { RequestHandlers } from "./bridge/answerRequest"
import type { RequestName } from "./bridge/requests"

const SENTENCES: readonly (readonly [sentence: string, names: readonly RequestName[]])[] = [
  [
    "此版本尚不支持视频流。",
    ["video.load", "video.save", "video.endpoint", "video.openWindow", "video.setAlwaysOnTop"],
  ],
]

export const laterServices: RequestHandlers = Object.fromEntries(
  SENTENCES.flatMap(([sentence, names]) =>
    names.map(name => [name, () => Promise.reject(new Error(sentence))] as const),
  ),
)
