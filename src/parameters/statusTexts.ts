// What a status line of the vehicle says about a calibration, read from its words.

const SUCCESS_WORDS = ["successful", "succeeded", "finished", "done", "complete", "completed"]
const FAILURE_WORDS = ["failed", "failure", "cancelled", "canceled", "aborted"]
const RECENT_STATUS_TEXTS = 5

export const containsAnyKeyword = (text: string, keywords: readonly string[]): boolean =>
  keywords.some(keyword => text.includes(keyword))

/** Takes a text in lower case. */
export const isSuccessStatusText = (text: string): boolean => containsAnyKeyword(text, SUCCESS_WORDS)

/** Takes a text in lower case. */
export const isCalibrationFailureStatusText = (text: string): boolean =>
  containsAnyKeyword(text, ["calibration", "cal "]) && containsAnyKeyword(text, FAILURE_WORDS)

/** Newest first. A text that repeats the newest one is left out. */
export const appendRecentStatusText = (texts: readonly string[], text: string): readonly string[] =>
  (texts[0] === text ? [...texts] : [text, ...texts]).slice(0, RECENT_STATUS_TEXTS)
