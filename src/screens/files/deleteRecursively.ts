// Deletes a folder with all that is in it, the innermost first: a vehicle removes empty folders only.
import type { RemoteEntry, RemoteEntryKind } from "../../contracts/files"
import { childRemotePath, isVirtualRoot, isWritableRemotePath } from "../../parameters/mavftp/remotePathRules"

const DEEPEST = 64

export type DeletionSteps = {
  readonly list: (path: string) => Promise<readonly RemoteEntry[]>
  readonly remove: (path: string, kind: RemoteEntryKind) => Promise<void>
  /** Called before every step. Throws when the deletion must not go on. */
  readonly check: () => void
  readonly onRemoved: () => void
}

export async function deleteRecursively(
  steps: DeletionSteps,
  path: string,
  kind: RemoteEntryKind,
  depth = 0,
): Promise<void> {
  steps.check()
  if (!isWritableRemotePath(path)) throw new Error("内部系统与固件资源仅允许读取。")
  if (isVirtualRoot(path) || path === "/" || depth > DEEPEST)
    throw new Error("不能删除虚拟入口、根目录或层级过深的目录。")
  if (kind === "directory") {
    const children = await steps.list(path)
    steps.check()
    for (const child of children) {
      // What the vehicle names must lie where it was asked for.
      const expected = childRemotePath(path, child.name)
      if (child.path !== expected) throw new Error("飞控返回了目录之外的路径，已停止删除。")
      await deleteRecursively(steps, expected, child.kind, depth + 1)
    }
  }
  steps.check()
  await steps.remove(path, kind)
  steps.onRemoved()
}
