// "PreArm: Compass not healthy": what keeps the vehicle from arming. The same complaint may come with a prefix
// ("EKF2 PreArm: ..."), and is then still the same complaint.
const PRE_ARM = /\bprearm[:\s-]*([^:\s-].*)$/is

/** The complaint in one spelling, or nothing when the text is no such complaint. */
export function normalizePreArmText(text: string): string | undefined {
  const complaint = PRE_ARM.exec(text)?.[1]?.trim()
  return complaint ? `PreArm: ${complaint}` : undefined
}
