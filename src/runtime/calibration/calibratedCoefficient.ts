/** The multiplier with which the vehicle's reading would have been the measured value. */
export function deriveCalibratedCoefficient(multiplier: number, reading: number, measured: number): number {
  if (![multiplier, reading, measured].every(value => Number.isFinite(value) && value > 0))
    throw new Error("系数、飞控读数和实测值必须为正数。")
  const result = (multiplier * measured) / reading
  if (!Number.isFinite(Math.fround(result))) throw new Error("计算结果超出飞控参数范围。")
  return result
}
