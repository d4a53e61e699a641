// The user's own key for Tianditu, which can also be set from the map.
import { html, openFormDialog, textField } from "../../../ui/kit"
import { isMapKey, readMapKey, saveMapKey } from "../../../ui/mapPreferences"
import { labelled } from "../PanelHost"

const EXPLANATION =
  "留空使用服务器转发的默认地图。填写自己的密钥后，仅保存在此设备，由本地直接请求天地图；清空并保存可恢复默认。 请确认天地图控制台允许相应来源。"

/** Empty when there is none, or what is stored is no key. */
export function readTiandituKey(): string {
  const key = readMapKey("tianditu")
  return isMapKey("tianditu", key) ? key : ""
}

/** True when a key was saved or removed. */
export function askForTiandituKey(signal: AbortSignal): Promise<true | undefined> {
  return openFormDialog({
    title: "天地图 API 设置",
    confirmLabel: "保存并加载",
    className: "planner-dialog",
    signal,
    body: html`
      ${labelled("自己的应用密钥", textField({ name: "key", type: "password", value: readTiandituKey() }))}
      <p class="caption">${EXPLANATION}默认地图不保证可用。</p>`,
    read: form => {
      const key = String(form.get("key")).trim()
      if (key !== "" && !isMapKey("tianditu", key)) throw new Error("请输入有效的应用密钥。")
      saveMapKey("tianditu", key)
      return true
    },
  })
}
