// Message signing must be switched on at both ends: here, so that we sign and check; and on the vehicle, which
// learns the shared key from a message. That message has no answer. Whether the vehicle took the key shows only
// in what it sends afterwards.
import type { SignatureRejection, SigningConfig } from "../../contracts/messages"
import type { AppendStatusEntry } from "../../contracts/services"
import type { VehicleIdentity } from "../../contracts/vehicle"
import type { MavlinkSession } from "../../protocol/MavlinkSession"
import { signingKeyFromPassphrase } from "../../protocol/signing"

const KEY_BYTES = 32

export type SigningOptions = Omit<SigningConfig, "secretKey" | "clock">

export type SigningDomainHost = {
  readonly protocol: MavlinkSession
  readonly vehicle: () => VehicleIdentity | undefined
  readonly timestamp: () => bigint
  readonly restartStreams: () => void
  readonly appendStatusEntry: AppendStatusEntry
  readonly emit: () => void
}

export class SigningDomain {
  readonly #host: SigningDomainHost

  constructor(host: SigningDomainHost) {
    this.#host = host
  }

  supportsSigning(): boolean {
    return this.#host.protocol.supportsSigning()
  }

  /** Returns the key, which the vehicle needs as well. */
  configureSigningFromPassphrase(passphrase: string, options?: SigningOptions): Uint8Array {
    return this.configureSigningFromKey(signingKeyFromPassphrase(passphrase), options)
  }

  configureSigningFromKey(secretKey: Uint8Array, options: SigningOptions = {}): Uint8Array {
    requireKeyLength(secretKey)
    this.#host.protocol.setSigningConfig({
      secretKey,
      linkId: options.linkId ?? 0,
      enabled: options.enabled ?? true,
      requireSigned: options.requireSigned ?? false,
    })
    // A locked vehicle has ignored what was asked of it without the key.
    this.#host.restartStreams()
    return secretKey
  }

  disableSigning(): void {
    this.#host.protocol.setSigningConfig(undefined)
  }

  getSignatureRejectionCount(): number {
    return this.#host.protocol.getSignatureRejectionCount()
  }

  onSignatureRejection(listener: (rejection: SignatureRejection) => void): () => void {
    return this.#host.protocol.onSignatureRejection(listener)
  }

  /** Gives the vehicle the key, or takes it away with `clear` and a key of zeros. */
  async sendSigningSetup(secretKey: Uint8Array, clear = false): Promise<void> {
    requireKeyLength(secretKey)
    if (clear && secretKey.some(byte => byte !== 0)) throw new Error("清除签名必须使用全零密钥。")
    const vehicle = this.#host.vehicle()
    const targetSystem = vehicle?.systemId ?? 1
    const targetComponent = vehicle?.componentId ?? 1
    const initialTimestamp = clear ? 0n : this.#host.timestamp()
    // Nobody confirms this message, so it goes out twice.
    for (let round = 0; round < 2; round++) {
      if (vehicle) this.#requireSameDisarmed(vehicle)
      await this.#host.protocol.send({
        type: "SETUP_SIGNING",
        targetSystem,
        targetComponent,
        secretKey,
        initialTimestamp,
      })
    }
    this.#host.appendStatusEntry(
      "info",
      `Sent SETUP_SIGNING to vehicle ${targetSystem}/${targetComponent} to provision the signing key.`,
    )
    this.#host.emit()
  }

  #requireSameDisarmed({ systemId, componentId }: VehicleIdentity): void {
    const now = this.#host.vehicle()
    if (now?.systemId !== systemId || now.componentId !== componentId || now.armed)
      throw new Error("飞控状态已改变，停止签名配置。")
  }
}

function requireKeyLength(key: Uint8Array): void {
  if (key.length !== KEY_BYTES) throw new Error(`MAVLink signing key must be 32 bytes, got ${key.length}.`)
}
