// The dialog in which a script is read and changed. Its fields are the working copy: they are filled once, and
// nothing that happens on the screen behind touches them.
import { errorText } from "../../basics/errorText"
import { button, dialogs, html, type Markup, type Modal, openModal, textField } from "../../ui/kit"
import {
  LONGEST_DESCRIPTION,
  LONGEST_TITLE,
  type ScriptDraft,
  type ScriptLibraryEntry,
} from "./ScriptLibrary"
import { encodeScript } from "./scriptRules"

/**
 * The dialog's way to the library, the disk and the vehicle. A rejected promise or a thrown error
 * from the first three ends up in the dialog's error line.
 */
export type EditorPorts = {
  /**
   * Resolves with the stored entry; its id is what makes the next save replace this copy.
   */
  readonly saveCopy: (draft: ScriptDraft) => Promise<ScriptLibraryEntry>
  readonly download: (name: string, text: string) => void
  /** False when the user decides against it. */
  readonly upload: (name: string, text: string) => Promise<boolean>
  /**
   * Asked again at each `showState`, so its answer isn't remembered here.
   */
  readonly cannotUpload: () => boolean
}

/**
 * What the user can type, and thus all that counts when looking for unsaved changes.
 */
type Texts = Pick<ScriptDraft, "name" | "title" | "description" | "text">

/** So many lines stay in sight above a found place. */
const LINES_ABOVE = 5

export class ScriptEditorDialog {
  readonly #ports: EditorPorts
  readonly #modal: Modal
  readonly #source: HTMLTextAreaElement
  /**
   * Supplies what isn't typed, such as id, guide and origin. After a save it is the stored entry.
   */
  #script: ScriptDraft
  /** What closing would not lose: as it was opened, saved or sent. */
  #kept: Texts
  /**
   * While set, the foot's buttons, the close button and Escape are all out of action.
   */
  #busy = false
  /** Resolves when the dialog is gone. */
  readonly closed: Promise<void>

  /** `isBackup`: the script has just been uploaded, and the user is asked to describe and keep it. */
  constructor(script: ScriptDraft, isBackup: boolean, ports: EditorPorts) {
    this.#script = script
    this.#ports = ports
    let onClosed = () => {}
    // A promise runs its executor at once, so `onClosed` is already the real resolver when the
    // modal receives it below.
    this.closed = new Promise(resolve => {
      onClosed = resolve
    })
    this.#modal = openModal({
      title: script.title || script.name,
      eyebrow: isBackup ? "上传完成 · 填写备份信息" : kindOf(script),
      className: "script-editor",
      closeLabel: "关闭编辑器",
      body: editorBody(script),
      foot: editorFoot(script, isBackup),
      focus: isBackup ? "#script-description" : "#script-name",
      onEscape: () => this.#busy || this.#closeUnlessChanged(),
      onClosed,
    })
    this.#source = this.#part("#script-text")
    // As markup, a text area would lose a line break at its beginning.
    this.#source.value = script.text
    // Setting the value puts the cursor at the end of the text, so it is moved back to the first
    // line.
    this.#source.setSelectionRange(0, 0)
    // The markup leaves this field empty too, for the same reason as the source.
    this.#part<HTMLTextAreaElement>("#script-description").value = script.description
    // Read back from the fields, not taken from the script. The fields alter some values: the
    // title falls back to the name, names are trimmed, and a text area turns CRLF into LF.
    // Compared with the script itself, an untouched dialog could look changed.
    this.#kept = this.#workingCopy()
    this.#listen()
    this.#showCursor()
    this.showState()
  }

  /** The screen behind is gone, and with it the vehicle. What was changed stays, to be saved. */
  leave(): void {
    if (this.isChanged()) this.#say("#script-status", "连接已变化。请保存到本地，或下载。")
    else this.#modal.close()
  }

  async #closeUnlessChanged(): Promise<void> {
    const question = "脚本有未保存的修改。关闭后无法找回。"
    const words = { title: "放弃修改", confirmLabel: "放弃修改", cancelLabel: "继续编辑" }
    // The question is asked only when something would be lost; declining leaves the dialog as it
    // is.
    if (!this.isChanged() || (await dialogs.confirm(question, words))) this.#modal.close()
  }

  isChanged(): boolean {
    const { name, title, description, text } = this.#workingCopy()
    const kept = this.#kept
    return (
      text !== kept.text || name !== kept.name || title !== kept.title || description !== kept.description
    )
  }

  /** Call it when uploading may have become possible, or impossible. */
  showState(): void {
    // Sets every button afresh from both conditions, so calling it at any time, even during an
    // action, can't release a button too early.
    for (const control of this.#modal.element.querySelectorAll<HTMLButtonElement>(
      ".modal-foot button, [data-close]",
    ))
      control.disabled = this.#busy || (control.id === "script-upload" && this.#ports.cannotUpload())
  }

  #listen(): void {
    // Arrow keys arrive as `keyup`, the mouse as `click`, and pasting or cutting as `input`.
    for (const event of ["keyup", "click", "input"])
      this.#source.addEventListener(event, () => this.#showCursor())
    // The form covers both Enter and the button. Without `preventDefault` the browser would submit
    // it and leave the page.
    this.#part("#script-find").addEventListener("submit", event => {
      event.preventDefault()
      this.#findNext()
    })
    // The working copy is taken at the moment of the press, so an action works on that state even
    // if the user types on meanwhile.
    const onPress = (selector: string, action: (script: ScriptDraft) => unknown) =>
      this.#part(selector).addEventListener("click", () => this.#run(action, this.#part(selector)))
    onPress("#script-download", ({ name, text }) => this.#ports.download(name, text))
    onPress("#script-save", script => this.#save(script))
    onPress("#script-upload", async ({ name, text }) => {
      if (!(await this.#ports.upload(name, text))) return
      // Only name and text have reached the vehicle, so changed title or description still count
      // as unsaved. The values are those that were sent; anything typed during the upload counts
      // as a change too.
      this.#kept = { ...this.#kept, name, text }
      this.#say("#script-status", "已上传到飞控。请填写说明并保存本地备份。")
    })
  }

  async #run(action: (script: ScriptDraft) => unknown, pressed: HTMLElement): Promise<void> {
    this.#busy = true
    this.showState()
    this.#say(".form-error", "")
    try {
      // Awaiting inside the `try` catches a port that throws at once as well as one that rejects
      // later.
      await action(this.#workingCopy())
    } catch (failure) {
      this.#say(".form-error", errorText(failure, "操作失败。"))
    }
    this.#busy = false
    this.showState()
    // Disabling the pressed button can drop the focus to the body. It is given back only after
    // `showState`, since a disabled button can't take it, and only if the user hasn't moved on to
    // another field.
    if (document.activeElement === document.body) pressed.focus()
  }

  async #save({ id, ...script }: ScriptDraft): Promise<void> {
    // The id goes along only for a personal script. A sample or a fetched script is sent without
    // one, so the library makes a new copy; from then on `#script` is personal and the next save
    // replaces that copy.
    this.#script = await this.#ports.saveCopy(script.personal && id ? { ...script, id } : script)
    // The draft as it was sent, not the fields as they are now, so that what was typed while
    // saving still counts as changed. If saving fails, this line isn't reached and nothing is
    // taken for kept.
    this.#kept = script
    // Aims at the span because replacing the text of the whole button would remove its other
    // content.
    this.#say("#script-save span", "保存本地修改")
    this.#say("#script-status", "已保存到本地仓库并置顶。")
    this.#say(".eyebrow", kindOf(this.#script))
  }

  /**
   * Name and title are trimmed, so blanks around them are no change. Description and source are
   * taken as typed, since blanks may matter there.
   */
  #workingCopy(): ScriptDraft {
    const typed = (field: string) => this.#part<HTMLInputElement>(`#script-${field}`).value
    return {
      ...this.#script,
      name: typed("name").trim(),
      title: typed("title").trim(),
      description: typed("description"),
      text: typed("text"),
    }
  }

  #findNext(): void {
    const wanted = this.#part<HTMLInputElement>("#script-wanted").value
    // An empty text would be found at every position.
    if (wanted === "") return
    const source = this.#source
    // Starts behind the current selection, so each repeat moves on, and then begins again from the
    // top. In "ab ab" with the first "ab" selected, the search from 2 finds 3; the next one, from
    // 5, finds nothing and wraps to 0.
    const further = source.value.indexOf(wanted, source.selectionEnd)
    const at = further >= 0 ? further : source.value.indexOf(wanted)
    this.#say("#script-found", at < 0 ? "未找到" : `已定位至第 ${this.#lineAt(at)} 行`)
    if (at < 0) return
    // Only a field that has the focus shows its selection. Enter must then not replace what was found.
    if (document.activeElement?.id !== "script-wanted") source.focus()
    source.setSelectionRange(at, at + wanted.length)
    source.scrollTop =
      (this.#lineAt(at) - 1 - LINES_ABOVE) * Number.parseFloat(getComputedStyle(source).lineHeight)
    this.#showCursor()
  }

  #showCursor(): void {
    const { selectionStart, value } = this.#source
    // The size is that of the encoded script, which can exceed the number of characters.
    this.#say("#script-cursor", `第 ${this.#lineAt(selectionStart)} 行 · ${encodeScript(value).length} B`)
  }

  #lineAt(index: number): number {
    return this.#source.value.slice(0, index).split("\n").length
  }

  #say(selector: string, text: string): void {
    this.#part(selector).textContent = text
  }

  /**
   * A missing element is an error in the markup and throws at once. The type argument isn't
   * checked: the caller vouches for it.
   */
  #part<Part extends HTMLElement>(selector: string): Part {
    const part = this.#modal.element.querySelector<Part>(selector)
    if (!part) throw new Error(`The script editor has no ${selector}.`)
    return part
  }
}

function kindOf({ personal, remote }: ScriptDraft): string {
  if (personal) return "个人脚本"
  return remote ? "互联网脚本" : "公共样例 · 编辑副本"
}

/**
 * Description and source stay empty here and are filled by the constructor, which must do so
 * before it records what is kept.
 */
function editorBody({ name, title, guide, origin }: ScriptDraft): Markup {
  return html`
    <div class="script-fields">
      <label>文件名${textField({ id: "script-name", value: name })}</label>
      <label>名称${textField({ id: "script-title", value: title || name, maxlength: LONGEST_TITLE })}</label>
      <label>功能 / 备份说明<textarea id="script-description" class="control" rows="2" maxlength="${LONGEST_DESCRIPTION}" placeholder="记录脚本用途及本次修改，便于之后恢复"></textarea></label>
    </div>
    <aside>
      <h3>配置说明</h3>
      <p class="script-guide">${guide || "个人脚本按作者说明编辑。可直接修改右侧源码；本地保存与下载不会运行脚本。"}</p>
      <p class="hint">${origin || "个人上传"}</p>
      <form id="script-find">
        <label>定位源码${textField({ id: "script-wanted", value: "", placeholder: "字段名或代码片段" })}</label>
        <button type="submit" class="button">查找下一处</button>
        <p id="script-found" class="hint" role="status"></p>
      </form>
    </aside>
    <div class="script-source">
      <label for="script-text">Lua 源码</label><span id="script-cursor" class="hint"></span>
      <textarea id="script-text" class="control" wrap="off" spellcheck="false"></textarea>
    </div>
    <p class="form-error" role="alert"></p>`
}

/**
 * After an upload the main button is the one that saves the backup; otherwise it is the upload.
 */
function editorFoot({ personal }: ScriptDraft, isBackup: boolean): Markup {
  return html`
    <p id="script-status" role="status">${isBackup ? "脚本已上传，请填写说明后保存本地备份。" : "编辑内容仅在本地保存或上传后生效。"}</p>
    ${button("下载 .lua", { id: "script-download", icon: "download" })}
    ${button(personal ? "保存本地修改" : "另存个人副本", { id: "script-save", icon: "save", look: isBackup ? "primary" : "plain" })}
    ${button("上传到飞控", { id: "script-upload", icon: "upload", look: isBackup ? "plain" : "primary" })}`
}
