// A small quadcopter in space that shows an attitude, or what the sticks ask for. Load this module only when it is
// needed, because the 3D library is large:
//
//   const { createQuadModelView } = await import("../../ui/quadModel/QuadModelView")
//   const view = createQuadModelView(container)       // throws where the browser has no WebGL
//   view.updateAttitude(roll, pitch, yaw)             // degrees: shown as they are
//   view.update([roll, pitch, yaw])                   // sticks from -1 to 1: the model follows smoothly
//   view.dispose()
//
// It draws only while something moves.
import {
  DirectionalLight,
  GridHelper,
  HemisphereLight,
  Mesh,
  PerspectiveCamera,
  Scene,
  WebGLRenderer,
} from "three"
import { type Angles, easeTowards, exactPose, type Pose, samePose, stickPose } from "./pose"
import { buildQuadcopter } from "./quadcopter"

export type QuadModelView = {
  readonly update: (sticks: Angles) => void
  readonly updateAttitude: (roll: number, pitch: number, yaw: number) => void
  readonly dispose: () => void
}

const DEGREE = Math.PI / 180

/** Found out once: the question costs a 3D context of its own. */
let antialias: boolean | undefined

export function createQuadModelView(container: HTMLElement): QuadModelView {
  antialias ??= hasGraphicsProcessor()
  const renderer = new WebGLRenderer({ antialias, alpha: true })
  const canvas = renderer.domElement
  const { body, materials } = buildQuadcopter()
  // Heading first, then pitch, then roll, as pilots mean them.
  body.rotation.order = "YXZ"
  const { scene, grid } = buildScene()
  scene.add(body)
  const camera = new PerspectiveCamera(34, 1, 0.1, 100)
  camera.position.set(4.5, 4.1, 6)
  camera.lookAt(0, 0, 0)

  let shown: Pose = { x: 0, y: 0, z: 0 }
  let target = shown
  let frame: number | undefined
  let size = ""
  let isDisposed = false

  const draw = () => {
    frame = undefined
    shown = easeTowards(shown, target)
    body.rotation.set(shown.x, shown.y, shown.z)
    renderer.render(scene, camera)
    if (!samePose(shown, target)) request()
  }
  const request = () => {
    if (!isDisposed) frame ??= requestAnimationFrame(draw)
  }
  const resize = () => {
    const { clientWidth: width, clientHeight: height } = container
    if (width === 0 || height === 0) return
    // The observer also reports the size that it finds at first.
    if (size === `${width} ${height}`) return
    size = `${width} ${height}`
    renderer.setSize(width, height)
    camera.aspect = width / height
    camera.updateProjectionMatrix()
    // A canvas is empty after its size has changed: the next frame would show that.
    renderer.render(scene, camera)
  }
  const colour = () => {
    const style = getComputedStyle(document.documentElement)
    materials.accent.color.set(style.getPropertyValue("--accent").trim() || "#d5ff40")
    materials.warning.color.set(style.getPropertyValue("--warning").trim() || "#f56e0f")
    request()
  }

  renderer.setPixelRatio(Math.min(devicePixelRatio || 1, 2))
  canvas.setAttribute("aria-label", "四旋翼遥控姿态预览")
  canvas.dataset.receiverModel = "original"
  canvas.style.display = "block"
  container.append(canvas)
  colour()
  resize()
  const sizes = new ResizeObserver(resize)
  sizes.observe(container)
  const theme = new MutationObserver(colour)
  theme.observe(document.documentElement, { attributeFilter: ["style", "class"] })

  return {
    update(sticks) {
      target = stickPose(sticks)
      request()
    },
    updateAttitude(roll, pitch, yaw) {
      target = exactPose([roll * DEGREE, pitch * DEGREE, yaw * DEGREE])
      shown = target
      canvas.dataset.attitude = JSON.stringify([roll, pitch, yaw])
      request()
    },
    dispose() {
      if (isDisposed) return
      isDisposed = true
      if (frame !== undefined) cancelAnimationFrame(frame)
      sizes.disconnect()
      theme.disconnect()
      body.traverse(part => {
        if (part instanceof Mesh) part.geometry.dispose()
      })
      grid.dispose()
      for (const material of Object.values(materials)) material.dispose()
      renderer.dispose()
      renderer.forceContextLoss()
      canvas.remove()
    },
  }
}

/** Without one the processor draws, and smooth edges would nearly double its work. */
function hasGraphicsProcessor(): boolean {
  const probe = document.createElement("canvas").getContext("webgl2")
  const names = probe?.getExtension("WEBGL_debug_renderer_info")
  const name = names ? String(probe?.getParameter(names.UNMASKED_RENDERER_WEBGL)) : ""
  probe?.getExtension("WEBGL_lose_context")?.loseContext()
  return !/swiftshader|llvmpipe|basic render/i.test(name)
}

function buildScene() {
  const scene = new Scene()
  const sun = new DirectionalLight(0xffffff, 4)
  sun.position.set(2, 5, 3)
  const grid = new GridHelper(9, 18, 0x343c3d, 0x171d20)
  grid.position.y = -0.64
  scene.add(new HemisphereLight(0xffffff, 0x343d45, 3), sun, grid)
  return { scene, grid }
}
