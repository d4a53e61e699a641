// The DroneCAN screen. The bus is forwarded only while this is shown, or while an update begun here still runs.
import "./can.css"
import type { PageView } from "../../../contracts/pages"
import type { CanNode } from "../../../contracts/services"
import { type ChangeQuestion, confirmInSession } from "../../../editing/askInSession"
import { refuse } from "../../../editing/guards"
import {
  createScreen,
  type EventElement,
  type Screen,
  type ScreenActions,
  takeChosenFile,
} from "../../../ui/kit"
import { firmwareFileRefusal } from "../busRules"
import type { CanWorkbenchController } from "../CanWorkbenchController"
import { CanChoices, type CanView } from "./CanChoices"
import { canPage } from "./canPage"
import { saveQuestion } from "./canTexts"
import { fillParameterTable } from "./parameterTable"

export type CanFiles = {
  readonly read: (file: File) => Promise<Uint8Array>
  readonly save: (name: string, text: string) => void
}

/**
 * What the actions share. They change choices in place, and the next draw reads the same object.
 */
type Desk = {
  readonly workbench: CanWorkbenchController
  readonly files: CanFiles
  readonly choices: CanChoices
  /** The question goes away with whatever makes it stale. */
  readonly ask: (question: string, options: ChangeQuestion) => Promise<boolean>
}

/** Ages go on while nothing is heard. A bus that speaks is drawn more often anyway. */
const AGE_REFRESH_MS = 1000

/**
 * Control runs in a circle: an action changes the choices or calls the workbench, a draw turns
 * both into a view, and drawn fills the parameter table from that view.
 */
export function createCanScreen(workbench: CanWorkbenchController, files: CanFiles): PageView {
  const choices = new CanChoices()
  // Names screen before it is assigned below. That works because the body runs only when an action
  // asks something, after createScreen has returned.
  const ask: Desk["ask"] = (...question) => confirmInSession(workbench, screen, ...question)
  const desk = { workbench, files, choices, ask }
  let view: CanView
  let ageRefresh: ReturnType<typeof setTimeout> | undefined
  const screen: Screen = createScreen({
    follow: [workbench],
    // The view is kept for drawn, so the page and the table's rows come from the same snapshot. It
    // must be assigned here first.
    draw: () => {
      view = choices.view(workbench.getSnapshot())
      return canPage(view, screen.failure())
    },
    // The page holds only empty table sections, which are filled now that they exist in the
    // document. Clearing the timer first leaves one pending at a time, so the workbench is made to
    // emit only after a second without a draw.
    drawn: root => {
      fillParameterTable(root, view)
      clearTimeout(ageRefresh)
      ageRefresh = setTimeout(() => workbench.emit(), AGE_REFRESH_MS)
    },
    // The returned function undoes the visit: without clearing the timer, a hidden screen would
    // still make the workbench emit, and a kept pause would show old nodes at the next visit.
    shown: () => {
      workbench.setActive(true)
      return () => {
        clearTimeout(ageRefresh)
        choices.paused = undefined
        workbench.setActive(false)
      }
    },
    on: {
      "input #can-node-search": ({ value = "" }) => {
        choices.nodeSearch = value
      },
      "input #can-parameter-search": ({ value = "" }) => {
        choices.parameterSearch = value
      },
    },
    actions: { ...busActions(desk), ...nodeActions(desk) },
    // The warning that a node was left without firmware.
    outlivesLink: () => {
      // Any status but completed counts, so an update that has ended badly keeps its card as well
      // as one that still runs.
      const { firmwareUpdate } = workbench.getSnapshot().bus
      return firmwareUpdate !== undefined && firmwareUpdate.status !== "completed"
    },
  })
  return screen
}

function busActions({ workbench, files, choices }: Desk): ScreenActions {
  return {
    "click [data-bus]": ({ dataset }) => {
      // A pause left on would go on showing the nodes from before the start and keep them locked.
      choices.paused = undefined
      return workbench.start(Number(dataset.bus))
    },
    "click #can-stop": () => workbench.stop(),
    "click #can-pause": () => {
      // The snapshot of this moment is shown in place of the live one until a second click drops
      // it.
      choices.paused = choices.paused ? undefined : workbench.getSnapshot()
    },
    "click #can-export": () => files.save("dronecan-snapshot.json", workbench.exportSnapshot()),
    "click #can-cancel": () => workbench.cancelFirmware(),
    "click [data-node]": ({ dataset }) => {
      // The search goes with the old node: text typed for that one could leave the new node's
      // table empty.
      choices.nodeId = Number(dataset.node)
      choices.parameterSearch = ""
    },
  }
}

function nodeActions(desk: Desk): ScreenActions {
  const { workbench, choices } = desk
  // Looks the node up at the time of the click, in the snapshot on display: copying during a pause
  // gives the frozen data. When the chosen node is no longer there, nothing is done.
  const withNode = (act: (node: CanNode, control: EventElement) => unknown) => (control: EventElement) => {
    const { nodes } = (choices.paused ?? workbench.getSnapshot()).bus
    const node = nodes.find(({ nodeId }) => nodeId === choices.nodeId)
    return node && act(node, control)
  }
  // The node's id comes from the field, not from the choices, so a draft belongs to the node whose
  // row was typed in.
  const stage = ({ dataset, value = "" }: EventElement) =>
    workbench.stage(Number(dataset.draftNode), dataset.draft ?? "", value)
  return {
    "input [data-draft]": stage,
    "compositionend [data-draft]": stage,
    "click #can-copy": withNode(node => navigator.clipboard.writeText(JSON.stringify(node, null, 2))),
    "click #can-refresh": withNode(({ nodeId }) => workbench.refresh(nodeId)),
    "click #can-discard": withNode(({ nodeId }) => workbench.discard(nodeId)),
    "click #can-save": withNode(({ nodeId }) => save(desk, nodeId)),
    "click #can-restart": withNode(({ nodeId }) => restart(desk, nodeId)),
    "change #can-firmware": withNode(({ nodeId }, chooser) =>
      updateFirmware(desk, nodeId, takeChosenFile(chooser)),
    ),
  }
}

async function save({ workbench, ask }: Desk, nodeId: number): Promise<void> {
  // Made before the question and handed on unchanged, so apply gets the same writes that the user
  // was shown, not a list gathered after the answer.
  const review = workbench.review(nodeId)
  const change = review.writes.map(({ name }) => name)
  if (await ask(saveQuestion(review), { title: "确认节点参数", confirmLabel: "写入并保存", change }))
    await workbench.apply(review)
}

async function restart({ workbench, ask }: Desk, nodeId: number): Promise<void> {
  // Read before the question, so the workbench is given the revision at which the user was asked,
  // whatever changes while the question is open.
  const { revision } = workbench.getSnapshot()
  if (
    await ask(`重启节点 ${nodeId}？节点将在重启期间离线。`, { title: "重启 CAN 节点", confirmLabel: "重启" })
  )
    await workbench.restart(nodeId, revision)
}

async function updateFirmware(
  { workbench, files, ask }: Desk,
  nodeId: number,
  file: File | undefined,
): Promise<void> {
  if (!file) return
  // Taken before both waits, the question and the reading of the file.
  const { revision } = workbench.getSnapshot()
  // Name and size are enough to refuse a file, so an unfit one brings up no question. The content
  // is read only after the user agrees.
  refuse(firmwareFileRefusal(file.name, file.size))
  const question = `更新节点 ${nodeId} 为 ${file.name}（${file.size} 字节）？请确认固件适用于此节点，并保持供电及连接。`
  if (await ask(question, { title: "更新节点固件", confirmLabel: "开始传输" }))
    await workbench.firmware(nodeId, file.name, await files.read(file), revision)
}
