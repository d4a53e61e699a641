// The network as a screen. A wrong address can cut the link, so every change is asked about.
import "./network.css"
import type { PageView } from "../../contracts/pages"
import { confirmInSession } from "../../editing/askInSession"
import { createScreen, type EventElement, readParameterControl, type Screen } from "../../ui/kit"
import type { NetworkChange, NetworkConfigurationController } from "./NetworkConfigurationController"
import { addressIds, networkPage } from "./networkPage"

type Network = NetworkConfigurationController

export function createNetworkScreen(network: Network): PageView {
  const typed = new Map<string, string>()
  const screen: Screen = createScreen({
    follow: [network],
    draw: () => networkPage(network.getSnapshot(), typed, screen.failure()),
    shown: () => {
      const forget = () => {
        typed.clear()
        screen.clearFailure()
      }
      forget()
      return network.onNewSession(forget)
    },
    on: { "input [data-byte]": ({ dataset, value = "" }) => void typed.set(dataset.byte ?? "", value) },
    actions: {
      "change [data-param]": control => propose(network, screen, [settingChange(network, control)]),
      "click [data-address]": async ({ dataset }) => {
        const ids = addressIds(dataset.address ?? "")
        // Whoever says no wants to correct something.
        if (await propose(network, screen, addressChanges(network, ids, typed)))
          for (const id of ids) typed.delete(id)
      },
    },
  })
  return screen
}

function change(network: Network, id: string, value: number): NetworkChange {
  const expected = network.getSnapshot().fields.find(field => field.id === id)?.current ?? Number.NaN
  return { id, value, expected }
}

function settingChange(network: Network, control: EventElement): NetworkChange {
  const { id, value } = readParameterControl(control)
  if (!Number.isInteger(value)) throw new Error("请输入整数。")
  return change(network, id, value)
}

function addressChanges(
  network: Network,
  ids: readonly string[],
  typed: ReadonlyMap<string, string>,
): NetworkChange[] {
  return ids.flatMap(id => {
    const text = typed.get(id)?.trim()
    if (text === undefined) return []
    if (!/^[+-]?\d+$/.test(text)) throw new Error("地址每段须填写整数。")
    const wanted = change(network, id, Number(text))
    return wanted.value === wanted.expected ? [] : [wanted]
  })
}

/** False when the user has said no. */
async function propose(
  network: Network,
  screen: Screen,
  changes: readonly NetworkChange[],
): Promise<boolean> {
  if (changes.length === 0) return true
  const lines = changes.map(({ id, expected, value }) => `${id}：${expected} → ${value}`)
  const question = [...lines, "网络修改可能导致断链。写入并回读后，重启飞控使配置生效。"].join("\n")
  const change = changes.map(({ id }) => id)
  const options = { title: "确认网络配置", confirmLabel: "确认写入", change }
  if (!(await confirmInSession(network, screen, question, options))) return false
  await network.write(changes, true)
  return true
}
