// The design preview: the real shell on sample data, so that every state of the frame can be seen without a vehicle.
// Only `npx vite` serves it, at /preview.html. The application loads nothing of this folder.
import "../../ui/styles/index.css"
import "../styles/index.css"
import { browserScheduler } from "../../runtime/browserScheduler"
import { installKeyboard } from "../../ui/keyboard"
import { installSearchableSelects } from "../../ui/searchableSelect"
import { loadDesignData } from "./designData"
import { startPreview } from "./startPreview"

installSearchableSelects()
installKeyboard()
startPreview(await loadDesignData(), browserScheduler)
