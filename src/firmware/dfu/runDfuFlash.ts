// One whole attempt over DFU: open the device, learn its sectors, write, and close it whatever happens.

import { sleep } from "../../basics/deadlines"
import type { UsbDevice } from "../../contracts/usb"
import type { Segment } from "../images/intelHex"
import { DfuSeFlasher, type ReportDfuProgress } from "./DfuSeFlasher"
import { type DfuDeviceHandle, openDfuDevice, requestDfuDevice } from "./openDfuDevice"
import { type ProtectedSector, parseDfuMemoryLayout } from "./sectors"

export type DfuHost = {
  readonly open: () => Promise<DfuDeviceHandle>
  readonly sleep: (ms: number) => Promise<void>
}

export type DfuRunOptions = {
  readonly fullErase?: boolean
  /** Without it, an image that needs protected sectors is refused. */
  readonly confirmProtectedSectors?: (sectors: readonly ProtectedSector[]) => Promise<boolean>
}

export type DfuResult = { readonly deviceName: string }

export async function runDfuFlash(
  host: DfuHost,
  segments: readonly Segment[],
  progress: ReportDfuProgress,
  { fullErase = false, confirmProtectedSectors }: DfuRunOptions = {},
): Promise<DfuResult> {
  const { iface, memoryLayoutName, transferSize, deviceName, close } = await host.open()
  try {
    const flasher = new DfuSeFlasher(iface, parseDfuMemoryLayout(memoryLayoutName), transferSize, host.sleep)
    const locked = flasher.protectedSectorsFor(segments)
    const allowProtectedSectors = locked.length > 0 && (await confirmProtectedSectors?.(locked)) === true
    await flasher.flash(segments, progress, { fullErase, allowProtectedSectors })
    return { deviceName }
  } finally {
    await close()
  }
}

/** Without a device, the browser asks the user for one. */
export function flashSegmentsOverDfu(
  segments: readonly Segment[],
  progress: ReportDfuProgress,
  options: DfuRunOptions & { readonly device?: UsbDevice } = {},
): Promise<DfuResult> {
  const open = async () => openDfuDevice(options.device ?? (await requestDfuDevice()))
  return runDfuFlash({ open, sleep }, segments, progress, options)
}
