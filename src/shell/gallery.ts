// Development only: shows every part of the page kit. The build leaves this page out.
import "../ui/styles/index.css"
import { gallery } from "../ui/gallery/gallery"
import { installKeyboard } from "../ui/keyboard"
import { installParameterHelp } from "../ui/parameterHelp"
import { installSearchableSelects } from "../ui/searchableSelect"

installParameterHelp()
installSearchableSelects()
installKeyboard()
const content = document.getElementById("content")
if (content) gallery.mount(content)
