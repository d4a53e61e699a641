// When a vehicle starts, or is asked to, it prints a few lines about itself. Three of them tell what no message
// tells: how many outputs it drives, the board's name, and the firmware with its exact build.

const MAX_OUTPUTS = 64
/** Linux boards and the simulator print it without a name. */
const SERIAL_NUMBER_END = /(?:^|\s)(?:[0-9a-f]{8}\s*){2,}$/i

/** These lines come whenever they are asked for, and explain nothing that happens meanwhile. */
export const isBannerLine = (text: string): boolean =>
  /^(?:ChibiOS: |IOMCU: |RCOut: |IMU\d+: |Frame: )/.test(text) ||
  SERIAL_NUMBER_END.test(text) ||
  parseFirmwareBanner(text) !== undefined

/** "RCOut: PWM:1-8 DShot:9-12": how many outputs can drive a servo. */
export function parseRcOutLine(text: string): number | undefined {
  if (!/^\s*RCOut:/i.test(text)) return undefined
  const lastOutputs = [...text.matchAll(/PWM:\d+-(\d+)/gi)]
    .map(([, last]) => Number(last))
    .filter(last => last >= 1 && last <= MAX_OUTPUTS)
  return lastOutputs.length > 0 ? Math.max(...lastOutputs) : undefined
}

/** "MatekH743 00280030 3335510E 39363634": the board's name before its serial number. */
export function parseBoardIdLine(text: string): string | undefined {
  return /^([a-z][\w-]{2,})\s+(?:[0-9a-f]{8}\s*){2,}$/i.exec(text.trim())?.[1]
}

/** "ArduCopter V4.6.0 (3fc7011a)": the firmware without its build. */
export function parseFirmwareBanner(text: string): string | undefined {
  return /^(?:Ardu|APM)[A-Za-z]*\s+V\d+\.\d+\.\d+\S*/.exec(text.trim())?.[0]
}
