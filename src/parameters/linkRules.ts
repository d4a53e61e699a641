// The parameters that say whose messages a vehicle takes. With another ground station's number in them it may turn deaf
// to this program on every link, USB included, and then only that other station can undo it.

/** Which ground station it obeys. That is the business of one vehicle and its owner, and stays at home. */
export const isStationRule = (id: string): boolean =>
  /^(?:SYSID_ENFORCE|SYSID_MYGCS|MAV_GCS_SYSID|MAV_GCS_SYSID_HI|MAV_OPTIONS)$/.test(id)

/** Also what each of its links lets through. */
export const isLinkRule = (id: string): boolean => isStationRule(id) || /^MAV\d+_OPTIONS$/.test(id)

/** What the user is asked before any of these changes. Empty when none of them is such a rule. */
export function linkRuleWarning(ids: readonly string[]): string {
  if (!ids.some(isLinkRule)) return ""
  const loss = ids.some(isStationRule) ? "若飞控只接受其他编号的地面站，经 USB 也无法用本软件改回。" : ""
  return `更改来源过滤、签名例外或转发规则可能导致断链。Configurator 的系统 ID 为 255；请确保仍可从可信 USB 恢复。${loss}`
}
