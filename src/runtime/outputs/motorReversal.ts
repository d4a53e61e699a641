// A motor can be reversed by command only through a digital ESC protocol, and only when the firmware knows
// which kind of ESC it talks to.

export type MotorReverseEligibility = {
  readonly isDShotProtocol: boolean
  readonly escTypeConfigured: boolean
  readonly canReverse: boolean
  readonly blockedReason?: string
}

export function resolveMotorReverseEligibility({
  motPwmType,
  dshotEscType = 0,
}: {
  /** The value of MOT_PWM_TYPE. */
  readonly motPwmType?: number
  /** The value of SERVO_DSHOT_ESC. */
  readonly dshotEscType?: number
}): MotorReverseEligibility {
  const isDShotProtocol = motPwmType !== undefined && motPwmType >= 4 && motPwmType <= 7
  const escTypeConfigured = dshotEscType > 0
  if (isDShotProtocol && escTypeConfigured) return { isDShotProtocol, escTypeConfigured, canReverse: true }
  return {
    isDShotProtocol,
    escTypeConfigured,
    canReverse: false,
    blockedReason: isDShotProtocol
      ? 'Set your ESC type below first — with SERVO_DSHOT_ESC set to "None", no DShot commands are ever sent, including reverse.'
      : "Requires a DShot ESC protocol — set MOT_PWM_TYPE to a DShot value (4-7) first.",
  }
}
