/** Whether both hold the very same things, so that whatever was made of the one serves for the other. */
export const sameItems = (one: readonly unknown[] | undefined, other: readonly unknown[]): boolean =>
  one?.length === other.length && other.every((item, index) => item === one[index])
