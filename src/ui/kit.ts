// Everything that a screen is put together from, in one import. README.md beside this file shows how.
export { confirmParameterWrite } from "./confirmParameterWrite"
export { dialogs } from "./dialogs"
export { askText, type FormDialog, openFormDialog } from "./formDialog"
export { type Attributes, attributes, type Content, escapeHtml, html, Markup } from "./html"
export { type IconName, icon } from "./icons"
export { CALM_PERIOD_MS, type LiveContents, livePart, whenChanged } from "./liveParts"
export { type Modal, openModal } from "./modal"
export * from "./parts/controls"
export * from "./parts/data"
export * from "./parts/feedback"
export * from "./parts/layout"
export * from "./parts/paging"
export * from "./parts/parameter"
export { assignEventHandler, corvanePatchHTML } from "./patch"
export {
  createScreen,
  type EventElement,
  type Screen,
  type ScreenActions,
  type ScreenEvents,
  type ScreenOptions,
} from "./screen"
