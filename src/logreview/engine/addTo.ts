// Adds one list of numbers to another of the same length, in place.
export function addTo(sum: Float64Array, values: Float64Array): void {
  for (let index = 0; index < sum.length; index++)
    sum[index] = (sum[index] as number) + (values[index] as number)
}
