export function startBridge(options: {
  readonly kind: "tcp" | "udp"
  /** Where pages connect; 0 takes any free port. */
  readonly port: number
  readonly bindPort?: number
  readonly target?: { readonly host: string; readonly port: number }
}): Promise<{ readonly port: number; readonly close: () => void }>
