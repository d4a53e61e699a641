// Answers one number, a period in milliseconds, with an empty message each period.

self.onmessage = ({ data: periodMs }: MessageEvent<number>) => {
  setInterval(() => self.postMessage(undefined), periodMs)
}
