// The interface: one page of static files, which the host serves and any browser can open.
import { resolve } from "node:path"
import { defineConfig } from "vite"

export default defineConfig({
  root: "src/shell",
  publicDir: resolve("src/shell/public"),
  // Relative addresses, so that the page also works below another path.
  base: "./",
  worker: { format: "es" },
  build: {
    outDir: resolve("web/dist-corvane"),
    emptyOutDir: true,
    target: "chrome120",
    rollupOptions: { input: ["index", "corvane", "video"].map(page => resolve(`src/shell/${page}.html`)) },
  },
})
