// The markup of the Lua screen: the script engine's switches, the library, and the scripts on the vehicle.
import { COPTER_OR_PLANE_ONLY } from "../../editing/guards"
import {
  button,
  type Choice,
  type Column,
  card,
  chip,
  dataTable,
  dock,
  fileChooser,
  html,
  type Markup,
  notice,
  pageHead,
  selectField,
  switchBox,
  textField,
} from "../../ui/kit"
import type { ScriptingSnapshot } from "./ScriptingController"
import type { ScriptLibraryEntry } from "./ScriptLibrary"
import { encodeScript } from "./scriptRules"

/** What the screen keeps for itself. */
export type ScriptingChoices = {
  search: string
  address: string
  /** One of the screen's actions runs, perhaps only its question. */
  acting: boolean
  retrieving: boolean
  retrieveError: string
}

const DIRECTORIES: readonly Choice[] = [
  { value: "/APM/scripts", label: "/APM/scripts · 飞控" },
  { value: "/scripts", label: "/scripts · SITL" },
]

const INSTALLED_COLUMNS: readonly Column[] = [
  { title: "文件名", kind: "code" },
  { title: "大小", kind: "number" },
  { title: "操作", kind: "number", width: "76px" },
]

export const cannotWrite = ({ blocked, busy }: ScriptingSnapshot, { acting }: ScriptingChoices): boolean =>
  blocked !== "" || busy !== "" || acting

export function scriptingPage(
  scripts: ScriptingSnapshot,
  choices: ScriptingChoices,
  failure: string,
): Markup {
  const disabled = cannotWrite(scripts, choices)
  return html`
    ${pageHead("Lua 脚本", "LUA SCRIPTING")}
    ${engineBar(scripts, disabled)}
    <div class="scripts">
      ${libraryCard(scripts, choices, disabled)}
      <div class="stack">${uploadCard(disabled)}${installedCard(scripts, choices, disabled)}</div>
    </div>
    ${dock(
      {
        reboot: scripts.rebootRequired && "Lua 开关已更改，请重启飞控使其生效。",
        blocked: scripts.blocked,
        error: failure || scripts.error,
        progress: scripts.busy && `正在${scripts.busy}…`,
        note: scripts.notice,
      },
      scripts.storageError &&
        notice(scripts.storageError, { tone: "trouble", attributes: { role: "alert" } }),
    )}`
}

function engineBar({ enable, context, heap, otherVehicle }: ScriptingSnapshot, disabled: boolean): Markup {
  const isOn = enable === 1
  return html`
    <section class="card script-engine" data-row="engine">
      ${switchBox("启用Lua", { id: "lua-enable", "aria-label": "启用 Lua", checked: isOn, disabled: disabled || enable === undefined || !context })}
      <span class="caption">${otherVehicle ? COPTER_OR_PLANE_ONLY : heap !== undefined && `脚本内存：${heap} B`}</span>
      ${button("重启脚本系统", { id: "lua-restart", icon: "reload", disabled: disabled || !isOn })}
      ${button("停止脚本系统", { id: "lua-stop", icon: "stop", disabled: disabled || !isOn })}
      ${button("重启飞控", { id: "lua-reboot", icon: "power", disabled })}
    </section>`
}

function libraryCard(
  { entries, ready }: ScriptingSnapshot,
  choices: ScriptingChoices,
  disabled: boolean,
): Markup {
  const searched = choices.search.toLowerCase()
  const found = entries.filter(({ name, title, description, origin }) =>
    [name, title, description, origin].join(" ").toLowerCase().includes(searched),
  )
  const search = textField({
    id: "lua-search",
    type: "search",
    value: choices.search,
    placeholder: "搜索本地脚本",
    "aria-label": "搜索本地脚本",
  })
  return card(
    { title: "Lua 仓库", icon: "book", className: "script-library flush", aside: search },
    addressForm(choices),
    html`<ul>${found.map(entry => libraryEntry(entry, disabled))}</ul>`,
    ready && found.length === 0 && html`<p class="script-none">没有匹配的本地脚本。</p>`,
  )
}

function addressForm({ address, retrieving, retrieveError }: ScriptingChoices): Markup {
  return html`
    <form id="lua-fetch">
      ${textField({ id: "lua-address", value: address, required: true, inputmode: "url", placeholder: "输入 .lua 直链或 GitHub 文件 URL", "aria-label": "脚本来源 URL" })}
      <button type="submit" class="button" ${retrieving && "disabled"}>检索脚本</button>
      <p role="status" data-tone="${retrieving ? "pending" : "trouble"}">${retrieving ? "正在检索…" : retrieveError}</p>
    </form>`
}

/** An entry never changes, and its text may be long. */
const sizes = new WeakMap<ScriptLibraryEntry, number>()

function libraryEntry(entry: ScriptLibraryEntry, disabled: boolean): Markup {
  const { id, name, title, description, origin, personal } = entry
  if (!sizes.has(entry)) sizes.set(entry, encodeScript(entry.text).length)
  return html`
    <li data-row="${id}">
      <header>
        <h3>${title || name}</h3>${personal ? chip("个人 · 置顶", "accent") : chip("验证样例")}
        <span class="caption">${sizes.get(entry)} B</span>
      </header>
      <code>${name}</code>
      ${description && html`<p class="script-description">${description}</p>`}
      <p class="hint">来源：${origin || "个人上传"}</p>
      <div class="actions">
        ${button("说明与编辑", { "data-script": "edit" })}
        ${button("下载", { "data-script": "download", icon: "download", title: "下载到电脑" })}
        ${button("上传", { "data-script": "upload", icon: "upload", disabled })}
        ${personal && button("移除", { "data-script": "remove", look: "bare", "aria-label": `删除本地 ${name}` })}
      </div>
    </li>`
}

function uploadCard(disabled: boolean): Markup {
  return card(
    { title: "上传个人 Lua", icon: "upload" },
    fileChooser("选择 .lua 上传", { id: "lua-file", accept: ".lua", look: "primary", disabled }),
  )
}

function installedCard(
  { installed, loading, connected, busy, dir }: ScriptingSnapshot,
  { acting }: ScriptingChoices,
  disabled: boolean,
): Markup {
  const isWorking = busy !== "" || acting
  const aside = html`
    ${selectField(DIRECTORIES, { id: "lua-directory", value: dir, "aria-label": "飞控脚本目录", disabled: isWorking })}
    ${button("刷新", { id: "lua-refresh", disabled: !connected || loading || isWorking })}`
  const rows = (loading ? [] : (installed ?? [])).map(({ name, sizeBytes }) => ({
    key: name,
    cells: [name, `${sizeBytes ?? "—"} B`, button("删除", { "data-delete": name, disabled })],
  }))
  const whenListed = installed
    ? "目录中没有 Lua 脚本；上传时会自动创建缺失目录。"
    : "连接飞控后读取脚本列表。"
  return card(
    {
      title: "飞控脚本",
      icon: "chip",
      className: "script-installed flush",
      attributes: { "data-row": "installed" },
      aside,
    },
    dataTable("飞控脚本", INSTALLED_COLUMNS, rows, loading ? "正在读取脚本目录…" : whenListed),
  )
}
