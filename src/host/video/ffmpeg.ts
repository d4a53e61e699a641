// The program that turns a camera's stream into JPEG images: what it is told, how it is ended, and why it ended.
import type { ChildProcess } from "node:child_process"
import { isPlainAddress, isRtspAddress, parseCameraAddress } from "../../basics/videoStreamConfig"

export const SOCKET_TIMEOUT_MS = 10_000
/** By default ffmpeg works on a picture for each core at once, and so hands each out that many pictures late. */
const ONE_PICTURE_AT_A_TIME = ["-threads", "1"]
/** Several threads share one picture: a single one is too slow for full HD at 60 a second. */
const SHARED_PICTURE = ["-threads", "4", "-thread_type", "slice"]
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
    ONE_PICTURE_AT_A_TIME,
    // Otherwise pictures of a new size are stretched to the old one, without a word.
    ["-reinit_filter", "0"],
    ["-f", "rtsp", "-i", validateRtspUrl(address)],
    ["-map", "0:v:0", "-an", "-sn", "-dn"],
    ["-fps_mode", "passthrough"],
    ["-c:v", "mjpeg", "-q:v", "5"],
    SHARED_PICTURE,
    ["-f", "image2pipe", "pipe:1"],
  ].flat()
}

export const hasNewSize = (errorOutput: string): boolean =>
  errorOutput.includes("Changing video frame properties")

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
