// The desktop process: one file for Node. Packages stay packages, since some bring native code.
import { defineConfig } from "vite"

export default defineConfig({
  build: {
    ssr: "src/host/main.ts",
    outDir: "dist/host",
    emptyOutDir: true,
    target: "node20",
    rollupOptions: { output: { entryFileNames: "[name].js" } },
  },
})
