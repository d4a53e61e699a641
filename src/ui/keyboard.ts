// Keys that work the same on every screen: the arrows, Home and End move between the tabs of a tab list.

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 }

export function installKeyboard(): void {
  document.addEventListener("keydown", event => {
    const tab = event.target instanceof Element ? event.target.closest("[role=tab]") : null
    const list = tab?.closest("[role=tablist]")
    if (!tab || !list || event.altKey || event.ctrlKey || event.metaKey) return
    const tabs = [...list.querySelectorAll<HTMLElement>("[role=tab]:not(:disabled)")]
    const next = nextTab(tabs, tabs.indexOf(tab as HTMLElement), event.key)
    if (!next) return
    event.preventDefault()
    next.focus()
    next.click()
  })
}

function nextTab(tabs: readonly HTMLElement[], index: number, key: string): HTMLElement | undefined {
  if (key === "Home") return tabs.at(0)
  if (key === "End") return tabs.at(-1)
  const step = STEPS[key]
  return step === undefined ? undefined : tabs.at((index + step) % tabs.length)
}
