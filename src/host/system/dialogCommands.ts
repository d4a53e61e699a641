// How each system is asked for a file dialog. Every command prints the chosen path. The scripts are constants:
// titles and paths reach them as arguments or through the environment, never as script text.
import { basename, dirname } from "node:path"
import { POWERSHELL_SWITCHES, powerShellPath } from "./powerShell"

export type FileDialog = {
  /** "open" and "save" are for JSON files, unless there is a `pattern`. */
  readonly kind: "folder" | "open" | "save"
  /** For Linux: "*.bin *.log", or empty for any file. */
  readonly pattern?: string
  readonly title: string
  /** Where it opens: an absolute path of a folder, or for "save" of the proposed file. */
  readonly start: string
}

export type DialogCommand = {
  readonly program: string
  readonly args: readonly string[]
  readonly environment?: Readonly<Record<string, string>>
  /** Asked when the program ends with code 1, which some use for a failure too. */
  readonly wasCancelled: (errorOutput: string) => boolean
}

const FILTERS = [
  ["JSON files", "*.json"],
  ["All files", "*"],
] as const

/** The first of them that is installed is used. */
export function dialogCommands(dialog: FileDialog, platform: NodeJS.Platform): readonly DialogCommand[] {
  if (platform === "win32") return [powerShell(dialog)]
  if (platform === "darwin") return [appleScript(dialog)]
  return [zenity(dialog), kdialog(dialog)]
}

const hadDisplay = (errorOutput: string): boolean =>
  !/(cannot open|failed to open|could not connect to) display/i.test(errorOutput)

const filtersOf = ({ pattern }: FileDialog) =>
  pattern === undefined ? FILTERS : [...(pattern ? [[pattern, pattern]] : []), FILTERS[1]]

function zenity(dialog: FileDialog): DialogCommand {
  const { kind, title, start } = dialog
  const filters = filtersOf(dialog).map(([name, pattern]) => `--file-filter=${name} | ${pattern}`)
  // Only a path that ends in a slash opens inside the folder.
  const more = {
    folder: ["--directory", `--filename=${start}/`],
    open: [`--filename=${start}/`, ...filters],
    save: ["--save", "--confirm-overwrite", `--filename=${start}`, ...filters],
  }[kind]
  return {
    program: "zenity",
    args: ["--file-selection", `--title=${title}`, ...more],
    wasCancelled: hadDisplay,
  }
}

function kdialog(dialog: FileDialog): DialogCommand {
  const { kind, title, start } = dialog
  const filters = filtersOf(dialog)
    .map(([name, pattern]) => `${name} (${pattern})`)
    .join("\n")
  const more = {
    folder: ["--getexistingdirectory", start],
    open: ["--getopenfilename", start, filters],
    save: ["--getsavefilename", start, filters],
  }[kind]
  return { program: "kdialog", args: [`--title=${title}`, ...more], wasCancelled: hadDisplay }
}

const APPLE_SCRIPT = `on run {dialogKind, dialogTitle, startFolder, proposedName}
  activate
  try
    set place to POSIX file startFolder as alias
  on error
    set place to path to home folder
  end try
  if dialogKind is "folder" then return POSIX path of (choose folder with prompt dialogTitle default location place)
  if dialogKind is "open" then return POSIX path of (choose file with prompt dialogTitle default location place)
  return POSIX path of (choose file name with prompt dialogTitle default name proposedName default location place)
end run`

function appleScript(dialog: FileDialog): DialogCommand {
  const { folder, name } = startOf(dialog)
  return {
    program: "/usr/bin/osascript",
    args: ["-e", APPLE_SCRIPT, dialog.kind, dialog.title, folder, name],
    wasCancelled: errorOutput => errorOutput.includes("(-128)"),
  }
}

/** Without an owner that stays on top, the dialog would open behind the application's window. */
const POWERSHELL_SCRIPT = `$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName System.Windows.Forms
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
$owner = New-Object System.Windows.Forms.Form
$owner.TopMost = $true
if ($env:DIALOG_KIND -eq 'folder') {
  $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
  $dialog.Description = $env:DIALOG_TITLE
  $dialog.SelectedPath = $env:DIALOG_FOLDER
  $dialog.ShowNewFolderButton = $true
  if ($dialog.ShowDialog($owner) -eq 'OK') { [Console]::Out.Write($dialog.SelectedPath) }
} else {
  if ($env:DIALOG_KIND -eq 'open') { $dialog = New-Object System.Windows.Forms.OpenFileDialog }
  else { $dialog = New-Object System.Windows.Forms.SaveFileDialog }
  $dialog.Title = $env:DIALOG_TITLE
  $dialog.InitialDirectory = $env:DIALOG_FOLDER
  $dialog.FileName = $env:DIALOG_NAME
  $dialog.Filter = $env:DIALOG_FILTER
  if ($dialog.ShowDialog($owner) -eq 'OK') { [Console]::Out.Write($dialog.FileName) }
}`

function powerShell(dialog: FileDialog): DialogCommand {
  const { folder, name } = startOf(dialog)
  return {
    program: powerShellPath(),
    args: [...POWERSHELL_SWITCHES, "-STA", "-Command", POWERSHELL_SCRIPT],
    environment: {
      DIALOG_KIND: dialog.kind,
      DIALOG_TITLE: dialog.title,
      DIALOG_FOLDER: folder,
      DIALOG_NAME: name,
      DIALOG_FILTER: FILTERS.flat().join("|"),
    },
    // A cancel prints nothing and ends well.
    wasCancelled: () => false,
  }
}

function startOf({ kind, start }: FileDialog): { readonly folder: string; readonly name: string } {
  return kind === "save" ? { folder: dirname(start), name: basename(start) } : { folder: start, name: "" }
}
