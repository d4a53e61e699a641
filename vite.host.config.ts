// The desktop process: one file for Node, one for the thread that reads the firmware manifest, and the service
// contract and the libraries, which are there to be imported and are not loaded at the start.
// Packages stay packages, since some bring native code.
import { build, defineConfig, type Plugin } from "vite"

const SCRIPT = "?script"

/** Turns an import that ends in "?script" into the text of one script that the host runs in a page. */
const pageScripts: Plugin = {
  name: "page-scripts",
  async load(id) {
    if (!id.endsWith(SCRIPT)) return
    const bundles = await build({
      configFile: false,
      logLevel: "warn",
      build: {
        write: false,
        target: "chrome120",
        lib: { entry: id.slice(0, -SCRIPT.length), formats: ["iife"], name: "pageScript" },
      },
    })
    const code = [bundles]
      .flat()
      .flatMap(bundle => ("output" in bundle ? bundle.output : []))
      .flatMap(file => (file.type === "chunk" ? [file.code] : []))
    return `export default ${JSON.stringify(code.join("\n"))}`
  },
}

export default defineConfig({
  plugins: [pageScripts],
  build: {
    ssr: true,
    outDir: "dist/host",
    emptyOutDir: true,
    target: "node20",
    rollupOptions: {
      input: {
        main: "src/host/main.ts",
        manifestWorker: "src/host/firmware/manifestWorker.ts",
        contract: "src/protocol/contract/index.ts",
        libraries: "src/shell/libraries.ts",
      },
      output: { entryFileNames: "[name].js", chunkFileNames: "[name].js" },
    },
  },
})
