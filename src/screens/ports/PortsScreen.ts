// The serial ports as a screen. A choice is written at the moment of choosing, without a question.
import "./ports.css"
import type { PageView } from "../../contracts/pages"
import { askInSession } from "../../editing/askInSession"
import {
  button,
  createScreen,
  dock,
  html,
  type Markup,
  pageHead,
  readParameterControl,
  type Screen,
} from "../../ui/kit"
import { PassthroughForm } from "./PassthroughForm"
import { editCustomBaud, editPortOptions } from "./portDialogs"
import { portTable } from "./portTable"
import type {
  SerialConfigurationController,
  SerialConfigurationSnapshot,
} from "./SerialConfigurationController"

/** `setPageActive`: while the screen is shown, the vehicle's report of its ports is read again and again. */
export function createPortsScreen(
  ports: SerialConfigurationController,
  setPageActive: (active: boolean) => void,
): PageView {
  const passthrough = new PassthroughForm(ports)
  let enabledOnly = false
  const screen: Screen = createScreen({
    follow: [ports],
    draw: () => {
      const snapshot = ports.getSnapshot()
      return html`
        ${head(snapshot, enabledOnly)}
        ${portTable(snapshot, enabledOnly)} ${passthrough.draw(snapshot)}
        ${dock({ ...snapshot, error: screen.failure() || snapshot.error })}`
    },
    shown: () => {
      setPageActive(true)
      return () => {
        setPageActive(false)
        passthrough.discard()
      }
    },
    on: {
      "input .passthrough [data-param]": ({ dataset, value = "" }) =>
        passthrough.edit(dataset.param ?? "", value),
    },
    actions: {
      "change .port-table [data-param]": control => {
        const { id, value } = readParameterControl(control)
        return ports.setAndApply(id, value)
      },
      "click [data-custom-baud]": ({ dataset }) =>
        askInSession(ports, screen, signal => editCustomBaud(ports, Number(dataset.customBaud), signal)),
      "click [data-port-options]": ({ dataset }) =>
        askInSession(ports, screen, signal => editPortOptions(ports, Number(dataset.portOptions), signal)),
      "click #ports-reboot": () => ports.reboot(),
      "click #ports-filter": () => {
        enabledOnly = !enabledOnly
      },
      "click #passthrough-apply": () => passthrough.apply(),
      "click #passthrough-discard": () => passthrough.discard(),
    },
  })
  return screen
}

function head(
  { busy, rebootBlocked, rebootRequired }: SerialConfigurationSnapshot,
  enabledOnly: boolean,
): Markup {
  return pageHead("串口配置", "SERIAL PORTS", "", [
    button(enabledOnly ? "显示全部端口" : "仅显示已启用端口", { id: "ports-filter" }),
    button("重启飞控", {
      id: "ports-reboot",
      icon: "reload",
      look: rebootRequired ? "accent" : "plain",
      disabled: busy || rebootBlocked !== "",
      title: rebootBlocked,
    }),
  ])
}
