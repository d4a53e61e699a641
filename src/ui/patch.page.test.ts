import { beforeEach, expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import { attributes, html } from "./html"
import { assignEventHandler, corvanePatchHTML, drawWithEntries } from "./patch"

let root: HTMLElement

beforeEach(() => {
  document.body.replaceChildren()
  root = document.createElement("section")
  document.body.append(root)
})

const draw = (markup: string) => corvanePatchHTML(root, markup)

function find<Kind extends HTMLElement = HTMLInputElement>(selector: string): Kind {
  const element = root.querySelector<Kind>(selector)
  if (!element) throw new Error(`Nothing matches ${selector}`)
  return element
}

test("the same markup twice touches nothing, but a tick that the program did not take over goes away", () => {
  const markup = `<ul><li data-param="A">1 <input type="checkbox"></li></ul><select><option>a<option selected>b</select>`
  draw(markup)
  const changes = new MutationObserver(() => {})
  changes.observe(root, { subtree: true, childList: true, attributes: true, characterData: true })
  find("input").click()
  find<HTMLSelectElement>("select").selectedIndex = 0
  draw(markup)
  expect(changes.takeRecords()).toEqual([])
  expect(find("input").checked).toBe(false)
  expect(find<HTMLSelectElement>("select").value).toBe("b")
})

test("of several choices the last one stays while it is dealt with", () => {
  const markup = `<input type="radio" name="a" checked><input type="radio" name="a" id="chosen">`
  draw(markup)
  find("#chosen").checked = true
  drawWithEntries([find("#chosen")], true, () => {
    draw(markup)
    draw(`${markup}<p>writes</p>`)
  })
  expect(find("#chosen").checked).toBe(true)
})

test("what somebody else has changed is put right, even when the markup is the same", () => {
  draw("<p>armed</p>")
  find("p").textContent = "disarmed"
  draw("<p>armed</p>")
  expect(root.innerHTML).toBe("<p>armed</p>")
})

test("typed text stays until the markup brings another value", () => {
  const field = (value: number, note = "") => `<p>${note}</p><input id="rate" value="${value}">`
  draw(field(10))
  find("input").focus()
  find("input").value = "12"
  draw(field(10))
  draw(field(10, "busy"))
  expect(find("input").value).toBe("12")
  draw(field(15))
  expect(find("input").value).toBe("15")
})

test("text that is marked to be replaced stays marked when it is drawn otherwise", async () => {
  draw('<input value="10.6">')
  await userEvent.click(find("input"))
  await userEvent.keyboard("{Control>}a{/Control}")
  draw('<input value="10.60">')
  await userEvent.keyboard("9")
  expect(find("input").value).toBe("9")
})

test("text that an input method is still composing is left alone", () => {
  draw(`<input id="name" value="a">`)
  const field = find("input")
  field.focus()
  field.dispatchEvent(new CompositionEvent("compositionstart", { bubbles: true }))
  field.value = "dian"
  draw(`<input id="name" value="b">`)
  expect(field.value).toBe("dian")
  field.dispatchEvent(new CompositionEvent("compositionend", { bubbles: true }))
})

test("rows that change places are moved with their focus and their text", () => {
  const rows = (...names: string[]) =>
    names.map(name => `<div data-param="${name}"><input value="0"></div>`).join("")
  draw(rows("A", "B", "C"))
  const field = find('[data-param="C"] input')
  field.focus()
  field.value = "7"
  draw(rows("C", "A", "B"))
  expect(root.firstElementChild?.firstElementChild).toBe(field)
  expect(document.activeElement).toBe(field)
  expect(field.value).toBe("7")
})

test("folds and dialogs keep the state that the markup doesn't know", () => {
  draw(`<details data-fold="a"><summary>A</summary></details><dialog id="d">old</dialog>`)
  find<HTMLDetailsElement>("details").open = true
  find<HTMLDialogElement>("dialog").showModal()
  draw(`<details data-fold="a"><summary>B</summary></details><dialog id="d">new</dialog>`)
  expect(find<HTMLDetailsElement>("details").open).toBe(true)
  expect(find<HTMLDialogElement>("dialog").matches(":modal")).toBe(true)
  find<HTMLDialogElement>("dialog").close()
})

test("a list that is open stays open while nothing can be changed, and is locked afterwards", () => {
  const list = (state: string) => `<select id="mode" ${state}><option>a</select>`
  draw(list(""))
  find("select").setAttribute("aria-expanded", "true")
  draw(list("disabled"))
  expect([find("select").matches(":disabled"), find("select").ariaExpanded]).toEqual([false, "true"])
  find("select").removeAttribute("aria-expanded")
  draw(list("disabled"))
  expect(find("select").matches(":disabled")).toBe(true)
})

test("a button that was disabled under the user's finger gets the focus back", async () => {
  const button = (state: string) => `<button id="write" ${state}>写入</button><button id="other">…</button>`
  draw(button(""))
  find("#write").focus()
  draw(button("disabled"))
  // Another part of the window, before the browser takes the focus away.
  corvanePatchHTML(document.body.appendChild(document.createElement("header")), "12.6 V")
  await expect.poll(() => document.activeElement).toBe(document.body)
  draw(button(""))
  expect(document.activeElement).toBe(find("#write"))
})

test("the focus of a removed button goes to its region, and never to the button in its place", () => {
  const folder = (name: string) => `<div id="list" tabindex="-1"><button id="${name}">…</button></div>`
  draw(folder("open"))
  find("#open").focus()
  draw(folder("delete"))
  expect(document.activeElement).toBe(find("#list"))
})

test("islands and guests are left where they are", () => {
  draw(`<div id="map" data-island></div><p>1</p>`)
  find("#map").className = "ready"
  find("#map").append("tiles")
  const popup = document.createElement("aside")
  popup.setAttribute("data-guest", "")
  root.append(popup)
  draw(`<div id="map" data-island></div><p>2</p>`)
  expect(root.innerHTML).toBe(
    `<div id="map" data-island="" class="ready">tiles</div><p>2</p><aside data-guest=""></aside>`,
  )
})

test("what was entered on an island stays, drawn anew or not", () => {
  const page = (note: string) =>
    `<div data-island><select><option>pass phrase<option>hex</select></div><p>${note}</p>`
  draw(page("1"))
  find<HTMLSelectElement>("select").value = "hex"
  for (const note of ["1", "2", "2"]) draw(page(note))
  expect(find<HTMLSelectElement>("select").value).toBe("hex")
})

test("a handler replaces the one before", () => {
  draw("<button>…</button>")
  const heard: string[] = []
  assignEventHandler(find("button"), "click", () => heard.push("old"))
  assignEventHandler(find("button"), "click", () => heard.push("new"))
  assignEventHandler(null, "click", () => heard.push("nobody"))
  find("button").click()
  expect(heard).toEqual(["new"])
})

test("text from outside stays text", () => {
  const name = `<img src=x onerror=alert(1)> "R&D" 'x'`
  corvanePatchHTML(
    root,
    html`<b title="${name}"${attributes({ lang: name })}>${name}</b>${[1, false, null]}${0}`,
  )
  expect(find("b").textContent).toBe(name)
  expect([find("b").title, find("b").lang]).toEqual([name, name])
  expect(root.textContent).toBe(`${name}10`)
})
