// Why a link can't be opened: the system's own words are in English and name codes, so they get a sentence before them
// that tells the user what to check.

const CAUSES: readonly (readonly [sign: RegExp, advice: string])[] = [
  // Only UDP leaves the brackets of an IPv6 address in place.
  [/ENOTFOUND \[/, "UDP 连接仅支持 IPv4 地址。"],
  [/ENOTFOUND|EAI_AGAIN/, "找不到该主机，请检查地址。"],
  [/ECONNREFUSED/, "对方拒绝连接，请检查地址和端口。"],
  [/ETIMEDOUT|EHOSTUNREACH|ENETUNREACH|^Timed out connecting/, "对方没有应答，请检查地址和网络。"],
  [/EADDRINUSE/, "本机端口已被其他程序占用，请关闭该程序或更换端口。"],
  [/^Failed to open WebSocket/, "无法打开 WebSocket，请检查地址，并确认网关正在运行。"],
  [
    /Permission denied/,
    "当前账户无权使用串口。请在终端运行 sudo usermod -aG dialout $USER，重启电脑后再连接。",
  ],
]

export function explainFailure(failure: string): string {
  const advice = CAUSES.find(([sign]) => sign.test(failure))?.[1]
  // A serial port's failure begins with advice for the usual causes.
  return advice ? `${advice}（${failure.replace(/^.*。 /, "")}）` : failure
}
