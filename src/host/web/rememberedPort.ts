// A page keeps its settings by address, and the address holds the port. So the web host asks for the port that it
// had at its first start, again and again. When another program has it today, today gets another port, and the
// settings are back as soon as the first one is free.
import { readFile, writeFile } from "node:fs/promises"
import type { Server } from "node:net"
import { listen } from "./listen"

export async function listenOnRememberedPort(server: Server, portFile: string): Promise<number> {
  const remembered = await readPort(portFile)
  if (remembered !== undefined) {
    return await listen(server, remembered).catch(failure => {
      if (failure.code !== "EADDRINUSE" && failure.code !== "EACCES") throw failure
      return listen(server, 0)
    })
  }
  const port = await listen(server, 0)
  await writeFile(portFile, JSON.stringify({ port }))
  return port
}

async function readPort(portFile: string): Promise<number | undefined> {
  try {
    const { port } = JSON.parse(await readFile(portFile, "utf8"))
    return Number.isInteger(port) && port > 0 && port < 65_536 ? port : undefined
  } catch {
    // Missing at the first start; a damaged file is written anew.
    return undefined
  }
}
