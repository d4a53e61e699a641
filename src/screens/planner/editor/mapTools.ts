// What a click on the map can mean.
import { mapArea, pathLength } from "../plan/measures"
import type { Place } from "../plan/missionItems"

export const MAP_TOOLS = {
  pan: { label: "浏览地图", hint: "拖动平移 · 滚轮缩放" },
  add: { label: "添加航点", hint: "点击地图添加航点" },
  distance: { label: "测量距离", hint: "依次点击测距 · 完成结束" },
  area: { label: "测量面积", hint: "依次点击测面积 · 完成结束" },
  "fence-poly": { label: "多边形围栏", hint: "至少点击三个顶点，然后完成" },
  "fence-circle": { label: "圆形围栏", hint: "点击圆心，再点击半径终点" },
} as const

export type MapTool = keyof typeof MAP_TOOLS

/** The points of a measurement or of a fence zone in the making, and the tool that they were clicked with. */
export type Sketch = { readonly tool: MapTool; readonly points: readonly Place[] }

export const NO_SKETCH: Sketch = { tool: "pan", points: [] }

export const isFenceTool = (tool: MapTool): boolean => tool === "fence-poly" || tool === "fence-circle"

export function measurementText({ tool, points }: Sketch): string {
  const shown = (value: number) => (Number.isFinite(value) ? value.toFixed(2) : "—")
  if (tool === "distance") return `距离 ${shown(pathLength(points))} m`
  return tool === "area" ? `面积 ${shown(mapArea(points))} m²` : ""
}
