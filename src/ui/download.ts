// Lets the browser save something as a file of that name.

export function downloadTextFile(name: string, text: string, type = "application/json"): void {
  download(name, new Blob([text], { type }))
}

export function downloadBinaryFile(name: string, bytes: Uint8Array, type = "application/octet-stream"): void {
  download(name, new Blob([Uint8Array.from(bytes)], { type }))
}

function download(name: string, contents: Blob): void {
  const link = document.createElement("a")
  link.href = URL.createObjectURL(contents)
  link.download = name
  link.rel = "noopener"
  link.hidden = true
  document.body.append(link)
  link.click()
  link.remove()
  // The browser reads the address after the click has returned.
  setTimeout(() => URL.revokeObjectURL(link.href))
}
