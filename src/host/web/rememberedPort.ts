// A page keeps its settings by address, and the address holds the port. So the web host asks for the port that it
// had at its first start, again and again. When another program has it today, today gets another port, and the
// settings are back as soon as the first one is free.
import type { Server } from "node:net"
import { readReplacedFile, replaceFile } from "../files/replaceFile"
import { isTaken, listenOnBoth } from "./listen"

export async function listenOnRememberedPort(
  server: Server,
  twin: Server,
  portFile: string,
): Promise<number> {
  const remembered = await readPort(portFile)
  if (remembered !== undefined) {
    return await listenOnBoth(server, twin, remembered).catch(failure => {
      if (!isTaken(failure)) throw failure
      return listenOnBoth(server, twin, 0)
    })
  }
  const port = await listenOnBoth(server, twin, 0)
  await replaceFile(portFile, JSON.stringify({ port }))
  return port
}

async function readPort(portFile: string): Promise<number | undefined> {
  try {
    const { port } = JSON.parse((await readReplacedFile(portFile)) ?? "{}")
    return Number.isInteger(port) && port > 0 && port < 65_536 ? port : undefined
  } catch {
    // Missing at the first start; a damaged file is written anew.
    return undefined
  }
}
