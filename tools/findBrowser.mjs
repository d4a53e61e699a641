// Finds the installed browser of the Chromium family that shows the window and runs the page tests.
import { accessSync, constants } from "node:fs"
import { delimiter, join } from "node:path"

const NAMES_ON_PATH = [
  "chromium",
  "chromium-browser",
  "google-chrome-stable",
  "google-chrome",
  "microsoft-edge-stable",
  "microsoft-edge",
]

/** Where the installers put the browser when it is not on PATH, as a text after a base folder. */
const INSTALLED = {
  darwin: [
    ["/Applications", "Google Chrome.app/Contents/MacOS/Google Chrome"],
    ["/Applications", "Microsoft Edge.app/Contents/MacOS/Microsoft Edge"],
    ["/Applications", "Chromium.app/Contents/MacOS/Chromium"],
  ],
  win32: ["PROGRAMFILES", "PROGRAMFILES(X86)", "LOCALAPPDATA"].flatMap(variable => [
    [process.env[variable], "Google/Chrome/Application/chrome.exe"],
    [process.env[variable], "Microsoft/Edge/Application/msedge.exe"],
  ]),
}

/** The full path of the browser, or undefined when none is installed. */
export function findBrowser() {
  const onPath = (process.env.PATH ?? "")
    .split(delimiter)
    .flatMap(folder => NAMES_ON_PATH.map(name => [folder, name]))
  const places = [...onPath, ...(INSTALLED[process.platform] ?? [])]
  return places
    .filter(([folder]) => folder)
    .map(([folder, name]) => join(folder, name))
    .find(isExecutable)
}

function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
