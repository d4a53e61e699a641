// The real application with boards to flash and a firmware server, all of which live in the test:
//   const bench = await Workbench.start()
//   bench.ports.push((await new StandInBootloader().plugIn()).path)
//   bench.dfuDevice = new StandInDfuDevice()
//   bench.serve = (path, response) => ...      // answers in the server's place, and says whether it has
import { mkdtemp, rm } from "node:fs/promises"
import type { IncomingMessage, ServerResponse } from "node:http"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { buffer } from "node:stream/consumers"
import { deserialize, serialize } from "node:v8"
import { gzipSync } from "node:zlib"
import { build } from "vite"
import { FIRMWARE_SERVER_ORIGIN } from "../../src/basics/outsideAddresses"
import { type Application, startApplication } from "../app/startApplication"
import { standInService } from "../support/standIns"
import type { StandInDfuDevice } from "./StandInDfuDevice"
import { manifestAt, sample } from "./samples"

const HOST_FOLDER = "dist/host-with-boards"

export class Workbench {
  app!: Application
  /** The paths of what passes for USB serial ports. */
  ports: string[] = []
  dfuDevice: StandInDfuDevice | undefined
  serve: ((path: string, response: ServerResponse) => unknown) | undefined
  /** Sends the host to a server whose certificate nobody has signed. */
  untrusted = false
  /** The paths that the firmware server was asked for. */
  readonly requests: string[] = []
  readonly #origins: string[] = []
  readonly #endings: (() => unknown)[] = []

  static async start(): Promise<Workbench> {
    const bench = new Workbench()
    const input = { main: "test/firmware/hostWithBoards.ts" }
    await build({
      configFile: "vite.host.config.ts",
      logLevel: "warn",
      build: { outDir: HOST_FOLDER, rollupOptions: { input } },
    })
    const { origin, environment } = await bench.#startServer()
    await bench.#startServer()
    bench.app = await startApplication({
      hostScript: `${HOST_FOLDER}/main.js`,
      environment: { WORKBENCH_ORIGIN: origin, NODE_EXTRA_CA_CERTS: environment.NODE_EXTRA_CA_CERTS ?? "" },
    })
    return bench
  }

  async close(): Promise<void> {
    await this.app.close()
    for (const end of this.#endings) await end()
  }

  async #startServer() {
    const folder = await mkdtemp(join(tmpdir(), "corvane-firmware-"))
    const server = await standInService(folder, (request, response) => void this.#answer(request, response))
    this.#origins.push(server.origin)
    this.#endings.push(server.close, () => rm(folder, { recursive: true }))
    return server
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<unknown> {
    const path = request.url ?? ""
    if (path === "/ask") {
      const [question, args] = deserialize(await buffer(request))
      const outcome = await this.#tell(question, args).then(
        value => ({ value }),
        failure => ({ failure }),
      )
      return response.end(serialize(outcome))
    }
    this.requests.push(path)
    if (this.serve?.(path, response)) return
    if (path === "/manifest.json.gz") return response.end(gzipSync(manifestAt(FIRMWARE_SERVER_ORIGIN)))
    const ending = /(\.apj|\.abin|_with_bl\.hex)$/.exec(path)?.[1]
    return ending ? response.end(sample(`arducopter${ending}`)) : response.writeHead(404).end()
  }

  async #tell(question: string, [method, args]: [string, unknown[]]): Promise<unknown> {
    const device = this.dfuDevice
    if (question === "firmwareOrigin") return this.#origins[Number(this.untrusted)]
    if (question === "serialPorts")
      return this.ports.map(path => ({ path, vendorId: "1209", manufacturer: "ArduPilot" }))
    if (question === "usbDevices") {
      const mouse = { deviceId: "1-2", vendorId: 0x0483, productId: 0x5710 }
      return [
        mouse,
        ...(device && !device.started ? [{ deviceId: "1-7", vendorId: 0x0483, productId: 0xdf11 }] : []),
      ]
    }
    if (!device) throw new Error("No such device")
    const { productName, serialNumber, configuration } = device
    if (question === "usbFacts") return { productName, serialNumber, configuration }
    return Reflect.get(device, method).apply(device, args)
  }
}
