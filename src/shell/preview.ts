// Development only: the shell with a sample vehicle, so that every state of the frame can be seen without one.
// "模拟连接" connects, a TCP link to "fail" fails; `preview` in the console changes what the vehicle says.
import "../ui/styles/index.css"
import "./styles/index.css"
import { ListenerSet } from "../basics/ListenerSet"
import type { OverviewSnapshot, PageView } from "../contracts/pages"
import { browserScheduler } from "../runtime/browserScheduler"
import { emptyOverview, sampleOverview } from "../ui/gallery/sampleOverview"
import { card, createScreen, html, pageHead } from "../ui/kit"
import { installSearchableSelects } from "../ui/searchableSelect"
import { AppShell } from "./AppShell"
import { createConnection } from "./connection/createConnection"
import { createControllers } from "./controllers"
import { createFacade } from "./facade"
import { shellFrame } from "./frame/frame"
import { NAVIGATION, type PageId } from "./navigation/table"

// Replaces everything in the body, so it has to run before anything else is put there.
document.body.innerHTML = String(shellFrame("v1.0"))
installSearchableSelects()

const listeners = new ListenerSet<void>()
let snapshot: OverviewSnapshot = emptyOverview
/**
 * The new snapshot is in place before the listeners are told, because they come back for it
 * through `getSnapshot`.
 */
const publish = (next: OverviewSnapshot) => {
  snapshot = next
  listeners.tell()
}
const ignore = () => {}

const controllers = createControllers()
const live = createFacade(
  {
    ...controllers,
    overview: {
      getSnapshot: () => snapshot,
      subscribe: listener => listeners.add(listener),
      attach: ignore,
      detach: ignore,
      selectFields: ignore,
    },
  },
  {
    ...createConnection(controllers),
    connect: async (_kind, { host }) => {
      // The wait comes before the check of the host, so a failing link also passes through the
      // connecting state. After a failure the snapshot stays as it was.
      await new Promise(resolve => setTimeout(resolve, 600))
      if (host === "fail") throw new Error("Connection refused.")
      publish(sampleOverview)
    },
    disconnect: async () => publish(emptyOverview),
  },
)

/**
 * Each entry of the navigation gets a page with nothing but its title.
 */
const views = new Map<PageId, PageView>(
  NAVIGATION.map(({ id, label }) => [
    id,
    createScreen({
      follow: [],
      draw: () => html`${pageHead(label, id.toUpperCase())}${card({ title: label }, "—")}`,
    }),
  ]),
)

new AppShell({
  live,
  scheduler: browserScheduler,
  screens: views,
  brokenPages: [],
  firstPage: "docs",
}).start()
// Merges only the top level: a nested object or list that is passed replaces the former one whole.
Reflect.set(globalThis, "preview", (change: Partial<OverviewSnapshot>) => publish({ ...snapshot, ...change }))
