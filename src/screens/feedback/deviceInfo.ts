// What the user may tell about the computer. The desktop program knows it best; a plain browser knows some of it.
// A fact that isn't known is left out.

export type FeedbackDeviceInfo = Partial<
  Readonly<Record<"os" | "cpu" | "model" | "cores" | "memory", string>>
>

/** Parts of the browser's interface that its type definitions lack. */
type ClientHints = {
  readonly platform?: string
  readonly getHighEntropyValues?: (names: readonly string[]) => Promise<{
    readonly architecture?: string
    readonly bitness?: string
    readonly platformVersion?: string
  }>
}
type Browser = Pick<Navigator, "platform" | "hardwareConcurrency"> & {
  readonly userAgentData?: ClientHints
  readonly deviceMemory?: number
}

const HOST_ANSWER_MS = 2000

/** Never fails. */
export async function collectDeviceInfo(
  servedHere: boolean,
  browser: Browser = navigator,
  ask: typeof fetch = fetch,
): Promise<FeedbackDeviceInfo> {
  if (servedHere) {
    try {
      const headers = { "X-Feedback-Device": "1" }
      const reply = await ask("/feedback-device", { headers, signal: AbortSignal.timeout(HOST_ANSWER_MS) })
      if (reply.ok) return await reply.json()
    } catch {
      // A page from a development server has no host that answers.
    }
  }
  return askBrowser(browser)
}

async function askBrowser(browser: Browser): Promise<FeedbackDeviceInfo> {
  const { userAgentData: hints, platform, hardwareConcurrency, deviceMemory } = browser
  const wanted = ["architecture", "bitness", "platformVersion"]
  const { architecture, bitness, platformVersion } =
    (await hints?.getHighEntropyValues?.(wanted).catch(() => undefined)) ?? {}
  const name = hints?.platform || platform || "未知"
  return {
    os: platformVersion ? `${name} ${platformVersion}` : name,
    ...(architecture && { cpu: bitness ? `${architecture} ${bitness} 位` : architecture }),
    ...(hardwareConcurrency && { cores: String(hardwareConcurrency) }),
    ...(deviceMemory !== undefined && { memory: String(deviceMemory) }),
  }
}
