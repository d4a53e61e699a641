// What the popup list of a select offers, decided from the select alone.

/** The options that the search leaves, in their order. Every word must occur in an option's text or value. */
export function matchingOptions(select: HTMLSelectElement, search: string): HTMLOptionElement[] {
  const words = search.trim().toLocaleLowerCase().split(/\s+/).filter(Boolean)
  return [...select.options].filter(option => {
    if (
      option.hidden ||
      (option.parentElement instanceof HTMLOptGroupElement && option.parentElement.hidden)
    ) {
      return false
    }
    const text = `${option.text} ${option.value}`.toLocaleLowerCase()
    return words.every(word => text.includes(word))
  })
}

export function isDisabled(option: HTMLOptionElement): boolean {
  return (
    option.disabled || (option.parentElement instanceof HTMLOptGroupElement && option.parentElement.disabled)
  )
}

/** Changes exactly when the list must be built anew. */
export function signature(select: HTMLSelectElement): string {
  return JSON.stringify(
    [...select.options].map(option => [
      option.value,
      option.text,
      option.hidden,
      isDisabled(option),
      option.selected,
    ]),
  )
}

/** Native lists stay for several choices and for lists that are always open. */
export function eligibleSelect(target: EventTarget | null): HTMLSelectElement | undefined {
  if (!(target instanceof Element)) return undefined
  const select = target.closest("select")
  return select && !select.matches(":disabled") && !select.multiple && select.size <= 1 ? select : undefined
}

/** What screen readers call the list. */
export function nameOf(select: HTMLSelectElement): string {
  const label = select.labels[0]
  const own = [...(label?.childNodes ?? [])].filter(node => node instanceof Text).map(node => node.data)
  return select.getAttribute("aria-label") || own.join("").trim() || select.id || "选项"
}
