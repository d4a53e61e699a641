// Runs in every document of a window, before the document's own scripts, and puts the bridge on the page.
// It runs in framed pages too, so it hands the bridge and its secret to nobody but the top frame at the
// interface's own origin.
import type { DesktopBridge, VideoBridge } from "../../contracts/desktop"
import type { BridgeSettings } from "../bridge/BridgeSettings"
import { HostConnection } from "./HostConnection"

/** The host wraps this script into a function with this one argument. */
declare const bridgeSettings: BridgeSettings

// Nothing is connected before this check, so a framed page or one of another origin does not even
// open a socket with the secret.
if (window.top === window && window.origin === bridgeSettings.origin) {
  const host = new HostConnection(bridgeSettings)
  // Any name but "nimbrelVideo" gets the full desktop bridge, which contains the video bridge too.
  const value = bridgeSettings.name === "nimbrelVideo" ? videoBridge(host) : desktopBridge(host)
  // A property defined this way is neither writable nor configurable, so later scripts can't
  // replace or delete the bridge.
  Object.defineProperty(window, bridgeSettings.name, { value, enumerable: true })
}

/**
 * Taking request out of the connection works because it is an arrow function that keeps its own
 * this. The method notify would lose it, so desktopBridge calls that one on the host.
 */
function videoBridge({ request }: HostConnection): VideoBridge {
  return Object.freeze({
    load: () => request("video.load"),
    save: streams => request("video.save", streams),
    endpoint: () => request("video.endpoint"),
    openWindow: () => request("video.openWindow"),
    setAlwaysOnTop: onTop => request("video.setAlwaysOnTop", onTop),
  } satisfies VideoBridge)
}

/**
 * Object.freeze reaches one level deep, so each group inside is frozen by itself. A new group
 * needs its own call.
 */
function desktopBridge(host: HostConnection): DesktopBridge {
  const { request, on } = host
  return Object.freeze({
    platform: "chromium",
    video: videoBridge(host),
    updates: Object.freeze({
      check: () => request("updates.check"),
      onMessage: listener => on("updatePrompt", listener),
      // Sent without an id, so nothing stays pending for it and a connection that has ended drops
      // it silently.
      reply: (id, response, checkboxChecked) => host.notify("updates.reply", id, response, checkboxChecked),
    }),
    maps: Object.freeze({ tile: path => request("maps.tile", path) }),
    luaLibrary: Object.freeze({
      fetchSource: address => request("luaLibrary.fetchSource", address),
      load: () => request("luaLibrary.load"),
      save: library => request("luaLibrary.save", library),
    }),
    logs: Object.freeze({
      getDirectory: () => request("logs.getDirectory"),
      chooseDirectory: () => request("logs.chooseDirectory"),
      save: (name, bytes) => request("logs.save", name, bytes),
    }),
    downloads: Object.freeze({ ended: address => request("downloads.ended", address) }),
    listSerialPorts: () => request("listSerialPorts"),
    openSnapshotFile: () => request("openSnapshotFile"),
    saveSnapshotLibrary: file => request("saveSnapshotLibrary", file),
    saveSnapshotBackup: file => request("saveSnapshotBackup", file),
    firmware: Object.freeze({
      setDfuActive: active => request("firmware.setDfuActive", active),
      dfuScan: () => request("firmware.dfuScan"),
      dfuSelect: deviceId => request("firmware.dfuSelect", deviceId),
      dfuOpen: () => request("firmware.dfuOpen"),
      dfuSelectConfiguration: value => request("firmware.dfuSelectConfiguration", value),
      dfuClaimInterface: number => request("firmware.dfuClaimInterface", number),
      dfuSelectAlternate: (number, setting) => request("firmware.dfuSelectAlternate", number, setting),
      dfuControlIn: (setup, length) => request("firmware.dfuControlIn", setup, length),
      dfuControlOut: (setup, bytes) => request("firmware.dfuControlOut", setup, bytes),
      dfuClose: () => request("firmware.dfuClose"),
      async flashSerial(flash, onProgress) {
        // Listens before the request goes out, so that no early progress is missed. The event
        // reaches every listener, whichever flash it is about, hence the comparison of ids.
        const stop = on("flashProgress", (id, phase, ratio) => {
          if (id === flash.id) onProgress(phase, ratio)
        })
        // Removes the listener when flashing fails as well as when it succeeds. A broken
        // connection rejects the request, so it ends there too.
        return await request("firmware.flashSerial", flash).finally(stop)
      },
      list: (...boardAndVehicle) => request("firmware.list", ...boardAndVehicle),
      listDronecanNode: boardId => request("firmware.listDronecanNode", boardId),
      download: address => request("firmware.download", address),
    }),
    socket: Object.freeze({
      // The socket's id must stay the first argument of each "socket." request: HostConnection
      // takes it as the lane that keeps the messages of one socket in order.
      open: (socketId, options) => request("socket.open", socketId, options),
      send: (socketId, bytes) => request("socket.send", socketId, bytes),
      close: socketId => request("socket.close", socketId),
      // Frames and status changes of every socket arrive as the same two events, so each
      // subscriber picks out its own id. Subscribing neither opens the socket nor closes it.
      subscribe(socketId, onFrame, onStatus) {
        const stops = [
          on("socketFrame", (id, bytes) => {
            if (id === socketId) onFrame(bytes)
          }),
          on("socketStatus", (id, status) => {
            if (id === socketId) onStatus(status)
          }),
        ]
        // One call ends both subscriptions. Calling it again does no harm, since the listeners are
        // already gone from their sets.
        return () => {
          for (const stop of stops) stop()
        }
      },
    }),
  } satisfies DesktopBridge)
}
