// The program that turns a camera's stream into JPEG images: what it is told, how it is ended, and why it ended.
import type { ChildProcess } from "node:child_process"
import { isPlainAddress, isRtspAddress, parseCameraAddress } from "../../basics/videoStreamConfig"

export const SOCKET_TIMEOUT_MS = 10_000
/** While it waits for a camera that has fallen silent, it ignores the request to end. */
const KILL_AFTER_MS = 1500

/** Answers the address in its normal form. */
export function validateRtspUrl(text: unknown): string {
  if (typeof text !== "string" || !isPlainAddress(text)) throw new Error("请输入有效的 RTSP 地址。")
  const address = parseCameraAddress(text)
  if (!isRtspAddress(address)) throw new Error("仅支持 rtsp:// 或 rtsps:// 视频源。")
  return address.href
}

export function buildFfmpegArgs(address: string): string[] {
  return [
    ["-hide_banner", "-loglevel", "warning", "-nostdin"],
    ["-rtsp_transport", "tcp"],
    // In microseconds.
    ["-timeout", String(SOCKET_TIMEOUT_MS * 1000)],
    ["-protocol_whitelist", "tcp,udp,rtp,tls,crypto"],
    // Only renumbers the pictures; all still pass at the camera's pace. Without it, time stamps that wander or
    // step back end the encoder.
    ["-r", "25"],
    ["-f", "rtsp", "-i", validateRtspUrl(address)],
    ["-map", "0:v:0", "-an", "-sn", "-dn"],
    ["-fps_mode", "passthrough"],
    ["-c:v", "mjpeg", "-q:v", "5"],
    ["-f", "image2pipe", "pipe:1"],
  ].flat()
}

/**
 * The error output repeats the address with its password, so it is never passed on. And a bare "401" in it may be
 * part of a path or a port.
 */
export function explainExit(errorOutput: string): string {
  return /401 Unauthorized|403 Forbidden|authorization failed/i.test(errorOutput)
    ? "摄像头认证失败，请检查用户名和密码。"
    : "RTSP 连接已断开，请检查地址或摄像头。"
}

export function endProcess(child: ChildProcess): void {
  if (child.pid === undefined || child.exitCode !== null || child.signalCode !== null) return
  child.kill("SIGTERM")
  const kill = setTimeout(() => child.kill("SIGKILL"), KILL_AFTER_MS).unref()
  child.once("close", () => clearTimeout(kill))
}
