// The frame around every page: top bar, navigation, notice line, status bar. Start-up puts it in place once;
// after that the shell draws into its regions.
import { html, type Markup } from "../../ui/html"

export function shellFrame(version: string): Markup {
  return html`
    <a class="skip-link" href="#main">跳至主要内容</a>
    <header class="top-bar">
      <div class="brand">
        <svg class="brand-mark" viewBox="0 0 24 24" role="img" aria-label="Corvane Configurator"><path d="M12 3.2 21 20.2 12 15.4 3 20.2Z"/><path d="M12 3.2v12.2"/></svg>
        <p><strong>Corvane</strong><br>Configurator <b>${version}</b></p>
      </div>
      <section class="telemetry-strip" aria-label="飞控状态" hidden></section>
      <section class="connection-tools" aria-label="连接"></section>
    </header>
    <div class="workspace">
      <aside class="sidebar"><nav id="navigation" aria-label="模块导航"></nav></aside>
      <main id="main" tabindex="-1">
        <div id="notice" class="dock" aria-live="polite"></div>
        <div id="content"></div>
      </main>
    </div>
    <footer class="statusbar"></footer>`
}

export type Regions = {
  readonly strip: HTMLElement
  readonly tools: HTMLElement
  readonly navigation: HTMLElement
  readonly main: HTMLElement
  readonly notice: HTMLElement
  readonly content: HTMLElement
  readonly statusBar: HTMLElement
}

export function findRegions(page: ParentNode): Regions {
  const find = (selector: string): HTMLElement => {
    const element = page.querySelector(selector)
    if (element instanceof HTMLElement) return element
    throw new Error(`The frame has no ${selector}`)
  }
  return {
    strip: find(".telemetry-strip"),
    tools: find(".connection-tools"),
    navigation: find("#navigation"),
    main: find("#main"),
    notice: find("#notice"),
    content: find("#content"),
    statusBar: find(".statusbar"),
  }
}
