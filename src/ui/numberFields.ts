// Numbers are typed as text. The browser's own number fields drop the signs that they don't know, and make 51 of
// "5,1". So what those fields check, a required value and its limits, is checked here before a form is sent.
import { parseValueText } from "../parameters/values"

/** Why the field's text is not taken. Empty when it is. */
export function numberFault(field: HTMLInputElement): string {
  const limit = (name: string) => Number.parseFloat(field.getAttribute(name) ?? "")
  const value = parseValueText(field.value)
  if (Number.isNaN(value)) return "请输入数值，小数点用“.”。"
  if (limit("step") === 1 && !Number.isInteger(value)) return "请输入整数。"
  if (value < limit("min")) return `不能小于 ${limit("min")}。`
  if (value > limit("max")) return `不能大于 ${limit("max")}。`
  return ""
}

/** Shows the reason beside the first field whose number can't be taken. */
export function findsNumberFault(form: Element): boolean {
  for (const field of form.querySelectorAll<HTMLInputElement>("input[data-number]")) {
    const fault = numberFault(field)
    if (fault === "") continue
    field.setCustomValidity(fault)
    field.reportValidity()
    // The field has the focus now. Whatever may put another text there comes after one of these.
    const forget = () => field.setCustomValidity("")
    for (const event of ["input", "blur"]) field.addEventListener(event, forget, { once: true })
    return true
  }
  return false
}
