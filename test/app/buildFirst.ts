// Test files run side by side: one must not replace the build while another starts from it.
export { buildIfChanged as setup } from "../../tools/build.mjs"
