// The order of names in every list: underscores before digits, digits before letters. The same in every locale.
const collator = new Intl.Collator("en")

export const compareNames = (one: string, other: string): number => collator.compare(one, other)
