/*
 * Checks the path rules as tables: each path is first brought to its proper form, and the other
 * rules are then asked about that form.
 */
import { expect, test } from "vitest"
import {
  childRemotePath,
  describeRemotePath,
  isVirtualRoot,
  isWritableRemotePath,
  validateRemotePath,
} from "./remotePathRules"

// [path, its proper form, what may be done with it, the beginning of its description]
test.each([
  ["/APM//scripts/", "/APM/scripts", "change", ""],
  ["//", "/", "change", ""],
  ["/FREESPAC.E", "/FREESPAC.E", "change", "Betaflight 空闲空间"],
  ["/APM/FREESPAC.E", "/APM/FREESPAC.E", "change", ""],
  ["@SYS/", "@SYS", "read", "固件提供的系统虚拟入口"],
  ["@SYS/uarts.txt", "@SYS/uarts.txt", "read", "串口设备映射"],
  ["/@SYS/scripts/a.lua", "/@SYS/scripts/a.lua", "read", "飞控生成的只读系统文件"],
  ["@MAV_LOG", "@MAV_LOG", "read", "日志目录的虚拟入口"],
  ["@MAV_LOG/1.BIN", "@MAV_LOG/1.BIN", "change", ""],
])("knows the place %s", (path, proper, right, description) => {
  expect(validateRemotePath(path)).toBe(proper)
  expect(isWritableRemotePath(proper) ? "change" : "read").toBe(right)
  expect(isVirtualRoot(proper)).toBe(/^\/?@\w+$/.test(proper))
  expect(describeRemotePath(proper).startsWith(description)).toBe(true)
  // Every text starts with "", so the line above proves nothing for rows without a description;
  // this one demands that theirs is really empty.
  expect(describeRemotePath(proper) === "").toBe(description === "")
})

test.each(["", " a", "a ", "..", "a/b", "a\\b", "a\nb"])("an entry can't be named %j", name => {
  expect(() => childRemotePath("/", name)).toThrow("请输入有效文件名")
})
