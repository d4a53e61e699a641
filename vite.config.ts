// The interface: one page of static files, which the host serves and any browser can open.
import { readFileSync } from "node:fs"
import { resolve } from "node:path"
import { defineConfig, type Plugin } from "vite"

/** The sample vehicles of /preview.html. Only the development server has them. */
const designData: Plugin = {
  name: "design-data",
  configureServer(server) {
    server.middlewares.use("/api/design-data", (_request, response, fail) => {
      const labels = JSON.parse(readFileSync("src/shell/public/overview-labels.json", "utf8"))
      server.ssrLoadModule("/preview/samples.ts").then(({ sessions }) => {
        response.setHeader("Content-Type", "application/json")
        response.end(JSON.stringify({ ...labels, sessions }))
      }, fail)
    })
  },
}

export default defineConfig({
  root: "src/shell",
  publicDir: resolve("src/shell/public"),
  // Relative addresses, so that the page also works below another path.
  base: "./",
  plugins: [designData],
  worker: { format: "es" },
  build: {
    outDir: resolve("web/dist-corvane"),
    emptyOutDir: true,
    target: "chrome120",
    // Every screen is loaded at the start, and a request for each one's few rules costs more than the rules do.
    cssCodeSplit: false,
    // The files come from this computer. A warning at every start would help nobody, until the main one has grown.
    chunkSizeWarningLimit: 1200,
    rollupOptions: { input: ["index", "corvane", "video"].map(page => resolve(`src/shell/${page}.html`)) },
  },
})
