// `import text from "./page/installBridge?script"` gives the module, with all that it imports, as the text of
// one script for a page. The build of the host makes it.
declare module "*?script" {
  const text: string
  export default text
}
