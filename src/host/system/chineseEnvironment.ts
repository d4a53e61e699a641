// The environment of programs that show something to the user: Chinese, like the application. On Linux, where the
// system's language is "C" or isn't installed, they would refuse a Chinese title, and find no file with a Chinese name.
import { spawnSync } from "node:child_process"

export function chineseEnvironment(): NodeJS.ProcessEnv {
  const knowsChinese = process.platform !== "linux" || characterSet() === "UTF-8"
  return { ...process.env, LANGUAGE: "zh_CN", ...(!knowsChinese && { LC_ALL: "C.UTF-8" }) }
}

const characterSet = (): string => String(spawnSync("locale", ["charmap"]).stdout).trim()
