// The start of the video window, which shows the camera streams alone and knows nothing of the shell.
//
// To stay on top, the host has this window open a picture-in-picture window. That one gets the same scripts and
// shows the streams in this one's place. It runs them itself, since a minimised window gets no display frames.
import "../ui/styles/index.css"
import "./styles/videoWindow.css"
import type { VideoBridge } from "../contracts/desktop"
import { checkBox, emptyState } from "../ui/kit"
import { readStored } from "../ui/pageStorage"
import { ACCENT_KEY, inkOn } from "./appearance/colours"

declare const documentPictureInPicture: (EventTarget & { readonly window: Window | null }) | undefined

const ROOT_ID = "video-window"
/** The streams stay connected this long beside the window on top, so that their decoders need no new start. */
const HAND_OVER_MS = 1000

const root = document.getElementById(ROOT_ID)
const onTop = root?.hasAttribute("data-on-top") === true
if (onTop) globalThis.nimbrelVideo = borrowed(opener.nimbrelVideo)
if (root && globalThis.nimbrelVideo) void start(root, globalThis.nimbrelVideo)
else if (root) root.innerHTML = String(emptyState("独立视频窗口仅用于桌面版。", { icon: "video" }))

async function start(root: HTMLElement, bridge: VideoBridge): Promise<void> {
  applyAccent()
  // Only now: the module looks for its bridge when it loads.
  const loading = import("../screens/video/videoModule")
  const show = async () => {
    const { videoReady, mountVideoModule, unmountVideoModule } = await loading
    await videoReady
    mountVideoModule(root, { standalone: true, onTop })
    addEventListener("pagehide", unmountVideoModule)
  }
  const standAside = async () => {
    const { unmountVideoModule } = await loading
    unmountVideoModule()
    const actions = checkBox("窗口置顶", { checked: true })
    root.innerHTML = String(emptyState("视频流正在置顶窗口中显示。", { icon: "video", actions }))
    root.querySelector("input")?.addEventListener("change", () => void bridge.setAlwaysOnTop(false))
  }
  onWindowOnTop(floating => {
    copyPageInto(floating.document)
    const handOver = setTimeout(standAside, HAND_OVER_MS)
    floating.addEventListener("pagehide", () => {
      clearTimeout(handOver)
      void show()
    })
  })
  await show()
}

function applyAccent(): void {
  const accent = readStored(ACCENT_KEY) ?? ""
  if (!/^#[0-9a-f]{6}$/i.test(accent)) return
  document.documentElement.style.setProperty("--accent", accent)
  document.documentElement.style.setProperty("--on-accent", inkOn(accent))
}

function onWindowOnTop(listener: (floating: Window) => void): void {
  if (onTop || typeof documentPictureInPicture === "undefined") return
  const pictures = documentPictureInPicture
  pictures.addEventListener("enter", () => pictures.window && listener(pictures.window))
}

function copyPageInto(target: Document): void {
  target.title = document.title
  target.documentElement.lang = document.documentElement.lang
  target.body.className = document.body.className
  target.body.innerHTML = `<main id="${ROOT_ID}" data-on-top></main>`
  for (const { href } of document.querySelectorAll<HTMLLinkElement>("link[rel=stylesheet]")) {
    target.head.append(Object.assign(target.createElement("link"), { rel: "stylesheet", href }))
  }
  // A copy of a script that has run would not run again.
  for (const { src } of document.scripts) {
    target.head.append(Object.assign(target.createElement("script"), { type: "module", src }))
  }
}

/** The failures of another window's bridge are no `Error` of this one, and would lose their words. */
function borrowed(bridge: VideoBridge): VideoBridge {
  const own = <Value>(answer: Promise<Value>) =>
    answer.catch(({ message }) => Promise.reject(new Error(message)))
  return {
    load: () => own(bridge.load()),
    save: streams => own(bridge.save(streams)),
    endpoint: () => own(bridge.endpoint()),
    openWindow: () => own(bridge.openWindow()),
    setAlwaysOnTop: wanted => own(bridge.setAlwaysOnTop(wanted)),
  }
}
