// A link moves bytes and knows nothing of what they mean. One kind of link is one class that keeps this
// contract; the protocol above works with any of them.

export type TransportStatus =
  | { readonly kind: "idle" }
  | { readonly kind: "connecting" }
  | { readonly kind: "connected" }
  | { readonly kind: "disconnected"; readonly reason: string }
  | { readonly kind: "error"; readonly message: string }

export type TransportKind =
  "tcp" | "udp" | "websocket" | "web-serial" | "web-usb-serial" | "native-serial" | "mock"

export type Transport = {
  readonly kind: TransportKind
  /** Names the link in status texts. */
  readonly id: string
  readonly getStatus: () => TransportStatus
  /** Joins a connect that already runs; does nothing on an open link. */
  readonly connect: () => Promise<void>
  /** Always ends in "disconnected". */
  readonly disconnect: () => Promise<void>
  /** Hands the bytes over whole. Fails when the link is not open. */
  readonly send: (bytes: Uint8Array) => Promise<void>
  /** Calls with each piece as it arrives; the listener may keep the bytes. Returns what ends it. */
  readonly onFrame: (listener: (bytes: Uint8Array) => void) => () => void
  /** Calls at once with the current status, then with each new one. Returns what ends it. */
  readonly onStatus: (listener: (status: TransportStatus) => void) => () => void
}
