// The entry of the interface. The shell's screens replace this line.
document.body.dataset.ready = "yes"
