/*
 * Stages one change on each of five screens, all attached to the same simulated vehicle, and
 * checks which pages the closing question names. The question must lose a page when its change is
 * discarded, and all of them once the vehicle is disconnected.
 */
import { beforeAll, expect, test } from "vitest"
import { meetVehicle } from "../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../test/support/workbook"
import { stockOsd, stockVtx } from "../../test/vehicle/videoEquipment"
import { OsdConfigurationController } from "../screens/osd/OsdConfigurationController"
import { createParameterFileCodec } from "../screens/parameters/ParameterFileCodec"
import { ParameterTableModel } from "../screens/parameters/ParameterTableModel"
import { PassthroughForm } from "../screens/ports/PassthroughForm"
import { SerialConfigurationController } from "../screens/ports/SerialConfigurationController"
import { TuningController } from "../screens/tuning/TuningController"
import { VtxConfigurationController } from "../screens/vtx/VtxConfigurationController"
import { reasonAgainstClosing } from "./closing"

beforeAll(loadWorkbookFromDisk)

test("the window asks about every change that waits, until it is taken back or its vehicle is gone", async () => {
  const video = { ...stockOsd().parameters, ...stockVtx().parameters }
  const { clock, runtime } = await meetVehicle({
    version: [4, 6, 3, 255],
    parameters: { ...video, ATC_RAT_RLL_P: 0.135 },
  })
  const osd = new OsdConfigurationController(clock)
  const table = new ParameterTableModel(createParameterFileCodec())
  const tuning = new TuningController("BASIC 调试")
  const vtx = new VtxConfigurationController()
  const ports = new SerialConfigurationController(async () => {})
  const screens = [osd, table, tuning, vtx, ports]
  // Attached before anything is staged, since the changes below refer to the parameters of this
  // vehicle.
  for (const screen of screens) screen.attach(runtime)
  table.setExpertMode(true)
  // Takes the page names from between the Chinese quotation marks. match gives null where there
  // are none, hence the empty list.
  const pages = () => reasonAgainstClosing(screens).match(/(?<=“).*?(?=”)/g) ?? []
  expect(pages()).toEqual([])

  osd.moveElement(1, "HOME", 15, 1)
  table.loadImport("other.parm", "ATC_RAT_RLL_P,0.15")
  table.stageImport()
  tuning.stage("ATC_RAT_RLL_P", "0.14")
  vtx.stageParameter("VTX_POWER", 25)
  new PassthroughForm(ports).edit("SERIAL_PASS1", "2")
  // The order is that of the screens array, not that of the edits, because Object.values walks an
  // array by index.
  expect(pages()).toEqual(["OSD 布局", "参数表", "BASIC 调试", "VTX 图传", "串口配置"])
  tuning.discard()
  expect(pages()).not.toContain("BASIC 调试")
  await runtime.disconnect()
  await clock.passAsync(100)
  expect(pages()).toEqual([])
})
