// How each system is asked for a file dialog. Every command prints the chosen path. The scripts are constants:
// titles and paths reach them as arguments or through the environment, never as script text.
import { basename, dirname } from "node:path"
import { POWERSHELL_SWITCHES, powerShellPath } from "./powerShell"

/** A name, and patterns such as "*.bin *.log". */
export type FileFilter = readonly [name: string, patterns: string]

export type FileDialog = {
  readonly kind: "folder" | "open" | "save"
  /** For Linux. Without them "open" and "save" are for JSON files. */
  readonly filters?: readonly FileFilter[]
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

const JSON_FILTERS: readonly FileFilter[] = [
  ["JSON files", "*.json"],
  ["All files", "*"],
]

/** The first of them that is installed is used. */
export function dialogCommands(dialog: FileDialog, platform: NodeJS.Platform): readonly DialogCommand[] {
  if (platform === "win32") return [powerShell(dialog)]
  if (platform === "darwin") return [appleScript(dialog)]
  return [zenity(dialog), kdialog(dialog)]
}

const hadDisplay = (errorOutput: string): boolean =>
  !/(cannot open|failed to open|could not connect to) display/i.test(errorOutput)

function zenity({ kind, title, start, filters = JSON_FILTERS }: FileDialog): DialogCommand {
  const offered = filters.map(([name, patterns]) => `--file-filter=${name} | ${patterns}`)
  // Only a path that ends in a slash opens inside the folder.
  const more = {
    folder: ["--directory", `--filename=${start}/`],
    open: [`--filename=${start}/`, ...offered],
    save: ["--save", "--confirm-overwrite", `--filename=${start}`, ...offered],
  }[kind]
  return {
    program: "zenity",
    args: ["--file-selection", `--title=${title}`, ...more],
    wasCancelled: hadDisplay,
  }
}

function kdialog({ kind, title, start, filters = JSON_FILTERS }: FileDialog): DialogCommand {
  const offered = filters.map(([name, patterns]) => `${name} (${patterns})`).join("\n")
  const more = {
    folder: ["--getexistingdirectory", start],
    open: ["--getopenfilename", start, offered],
    save: ["--getsavefilename", start, offered],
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

/**
 * Without an owner that stays on top, the dialog would open behind the application's window. The first window of a
 * program that was started hidden stays hidden when it is shown, so this one is shown again.
 */
const POWERSHELL_SCRIPT = `$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName System.Windows.Forms
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
$owner = New-Object System.Windows.Forms.Form
$owner.TopMost = $true
$owner.ShowInTaskbar = $false
$owner.Opacity = 0
$owner.StartPosition = 'CenterScreen'
$owner.Show()
$owner.Hide()
$owner.Show()
$owner.Activate()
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
      DIALOG_FILTER: JSON_FILTERS.flat().join("|"),
    },
    // A cancel prints nothing and ends well.
    wasCancelled: () => false,
  }
}

function startOf({ kind, start }: FileDialog): { readonly folder: string; readonly name: string } {
  return kind === "save" ? { folder: dirname(start), name: basename(start) } : { folder: start, name: "" }
}
