// Systems of linear equations: exact ones, and ones with more equations than unknowns.

const SMALLEST_PIVOT = 1e-10

/** By Gauss-Jordan elimination, each time with the largest pivot that the column has left. */
export function solveLinearSystem(
  matrix: readonly (readonly number[])[],
  vector: readonly number[],
): number[] {
  const rows = matrix.map((row, index) => [...row, vector[index] as number])
  for (let column = 0; column < rows.length; column++) {
    const size = (row: number) => Math.abs(rows[row]?.[column] as number)
    let best = column
    for (let row = column + 1; row < rows.length; row++) if (size(row) > size(best)) best = row
    if (!(size(best) >= SMALLEST_PIVOT))
      throw new Error("姿态或电流变化不足，拟合矩阵退化。请使用方向覆盖充分的日志。")
    const chosen = rows[best] as number[]
    const pivot = chosen.map(value => value / (chosen[column] as number))
    rows[best] = rows[column] as number[]
    rows.forEach((row, index) => {
      const factor = row[column] as number
      rows[index] =
        index === column ? pivot : row.map((value, place) => value - factor * (pivot[place] as number))
    })
  }
  return rows.map(row => row.at(-1) as number)
}

/** Takes weighted equations one by one and keeps only their sums, so that it doesn't grow with the log. */
export class LeastSquares {
  readonly #products: Float64Array[]
  readonly #targets: Float64Array

  constructor(unknowns: number) {
    this.#products = Array.from({ length: unknowns }, () => new Float64Array(unknowns))
    this.#targets = new Float64Array(unknowns)
  }

  add(factors: readonly number[], target: number, weight: number): void {
    this.#products.forEach((sums, row) => {
      const weighted = weight * (factors[row] as number)
      this.#targets[row] = (this.#targets[row] as number) + weighted * target
      for (let column = 0; column < sums.length; column++)
        sums[column] = (sums[column] as number) + weighted * (factors[column] as number)
    })
  }

  /** The unknowns differ in size by orders of magnitude, so each is brought to the same scale first. */
  solve(): readonly number[] {
    const scales = this.#products.map((sums, index) => Math.sqrt(sums[index] as number))
    if (scales.some(scale => scale < 1e-9)) throw new Error("拟合条件不足：姿态或电流/油门变化太小。")
    const scaled = (value: number, index: number) => value / (scales[index] as number)
    const matrix = this.#products.map((sums, row) =>
      Array.from(sums, (sum, column) => scaled(scaled(sum, row), column)),
    )
    return solveLinearSystem(matrix, Array.from(this.#targets, scaled)).map(scaled)
  }
}
