// The shapes of a small quadcopter. Its nose points away from the viewer (-z), its right side to +x, and up is +y.
// The front motors and the arrow on top have the theme's own colours, so that the nose is always found.
import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  Group,
  Mesh,
  MeshStandardMaterial,
  Shape,
  SphereGeometry,
} from "three"

const MOTOR_X = 1.2
const MOTOR_Z = 1.1
const BLADES = 3

export type Quadcopter = {
  /** Everything that turns with the vehicle. */
  readonly body: Group
  readonly materials: Materials
}

type Materials = ReturnType<typeof createMaterials>
type Place = readonly [x: number, y: number, z: number]

function createMaterials() {
  return {
    frame: new MeshStandardMaterial({ color: 0x292f34, roughness: 0.55, metalness: 0.65 }),
    light: new MeshStandardMaterial({ color: 0xc0c2b8, roughness: 0.45, metalness: 0.3 }),
    accent: new MeshStandardMaterial({ color: 0xd5ff40, roughness: 0.45 }),
    dark: new MeshStandardMaterial({ color: 0x0c1015, roughness: 0.85 }),
    lens: new MeshStandardMaterial({ color: 0x244652, roughness: 0.12, metalness: 0.8 }),
    warning: new MeshStandardMaterial({ color: 0xf56e0f, roughness: 0.45 }),
  }
}

export function buildQuadcopter(): Quadcopter {
  const materials = createMaterials()
  const body = new Group()
  const { frame, light, dark, lens, warning } = materials
  const arrow = part(headingArrow(), warning, [0, 0.47, 0.03])
  arrow.rotation.x = -Math.PI / 2
  const camera = part(cylinder(0.1, 0.1, 0.12, 20), lens, [0, 0.16, -0.84])
  camera.rotation.x = Math.PI / 2
  body.add(
    part(new BoxGeometry(0.8, 0.13, 1.3), frame, [0, 0, 0]),
    part(new BoxGeometry(0.65, 0.28, 0.88), light, [0, 0.19, 0]),
    part(new BoxGeometry(0.48, 0.14, 0.64), dark, [0, 0.39, 0.08]),
    arrow,
    part(new BoxGeometry(0.32, 0.27, 0.2), frame, [0, 0.15, -0.7]),
    camera,
  )
  for (const right of [-1, 1]) for (const rear of [-1, 1]) body.add(...arm(right, rear, materials))
  return { body, materials }
}

function arm(right: number, rear: number, { frame, light, accent, dark }: Materials): (Mesh | Group)[] {
  const [x, z] = [MOTOR_X * right, MOTOR_Z * rear]
  const colour = rear < 0 ? accent : light
  const beam = part(new BoxGeometry(0.2, 0.12, Math.hypot(x, z)), frame, [x / 2, 0, z / 2])
  beam.rotation.y = Math.atan2(x, z)
  return [
    beam,
    part(cylinder(0.2, 0.2, 0.18, 24), colour, [x, 0.13, z]),
    part(cylinder(0.16, 0.18, 0.15, 24), frame, [x, 0.29, z]),
    propeller(colour, [x, 0.41, z], 0.55 * right * rear),
    part(cylinder(0.07, 0.09, 0.11, 12), dark, [x, 0.46, z]),
    part(cylinder(0.055, 0.055, 0.3, 10), dark, [x, -0.19, z]),
  ]
}

/** It stands still: only the attitude moves. */
function propeller(colour: MeshStandardMaterial, place: Place, turned: number): Group {
  const group = new Group()
  group.position.set(...place)
  group.rotation.y = turned
  for (let blade = 0; blade < BLADES; blade++) {
    const angle = (2 * Math.PI * blade) / BLADES
    const mesh = part(new SphereGeometry(1, 14, 8), colour, [
      0.25 * Math.sin(angle),
      0,
      0.25 * Math.cos(angle),
    ])
    mesh.scale.set(0.09, 0.018, 0.42)
    mesh.rotation.y = angle
    group.add(mesh)
  }
  return group
}

function headingArrow(): ExtrudeGeometry {
  const outline = new Shape()
  outline.moveTo(0, 0.36)
  outline.lineTo(-0.22, 0.08)
  outline.lineTo(-0.085, 0.08)
  outline.lineTo(-0.085, -0.25)
  outline.lineTo(0.085, -0.25)
  outline.lineTo(0.085, 0.08)
  outline.lineTo(0.22, 0.08)
  outline.closePath()
  return new ExtrudeGeometry(outline, { depth: 0.025, bevelEnabled: false })
}

const cylinder = (top: number, bottom: number, height: number, segments: number): CylinderGeometry =>
  new CylinderGeometry(top, bottom, height, segments)

function part(shape: BufferGeometry, material: MeshStandardMaterial, place: Place): Mesh {
  const mesh = new Mesh(shape, material)
  mesh.position.set(...place)
  return mesh
}
