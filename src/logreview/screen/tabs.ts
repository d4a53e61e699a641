// The tabs of the log review, in the order of the tab bar.

import { createHardwareTab } from "./analysis/HardwareTab"
import { createMagFitTab } from "./analysis/MagFitTab"
import { createPidTab } from "./analysis/pid/PidTab"
import { createDataTab } from "./data/DataTab"
import { createParametersTab } from "./data/ParametersTab"
import { createFftTab } from "./fft/FftTab"
import { createOverviewTab } from "./overview/OverviewTab"
import type { RangeNeeds } from "./ReviewRange"
import type { ReviewFrame, ReviewTab } from "./ReviewTab"
import { createAutoReportView } from "./report/AutoReportView"

/**
 * `id` and `steadyFlight` come from `RangeNeeds`. `make` holds a factory that waits for a frame,
 * so loading the table builds no tab.
 */
export type TabEntry = RangeNeeds & {
  readonly label: string
  readonly make: (frame: ReviewFrame) => ReviewTab
}

/**
 * The three entries mag, pid and fft set `steadyFlight`; the others leave it out, so it reads as
 * undefined there, not false. The factories are passed as bare references, so one that needs more
 * than the frame has to be wrapped here.
 */
export const LOG_REVIEW_TABS: readonly TabEntry[] = [
  { id: "overview", label: "飞行总览", make: createOverviewTab },
  { id: "data", label: "数据浏览", make: createDataTab },
  { id: "params", label: "日志参数", make: createParametersTab },
  { id: "hardware", label: "硬件报告", make: createHardwareTab },
  { id: "mag", label: "MAGFit 罗盘", steadyFlight: true, make: createMagFitTab },
  { id: "auto", label: "自动分析", make: createAutoReportView },
  { id: "pid", label: "PID 分析", steadyFlight: true, make: createPidTab },
  { id: "fft", label: "滤波 FFT", steadyFlight: true, make: createFftTab },
]
