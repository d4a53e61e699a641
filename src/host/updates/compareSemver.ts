// Which of two versions is the newer one, by the rules of semantic versioning.

const VERSION = /^(0|[1-9]\d*)\.(0|[1-9]\d*)\.(0|[1-9]\d*)(?:-([a-z\d-]+(?:\.[a-z\d-]+)*))?$/i
const MAX_LENGTH = 80

type Order = -1 | 0 | 1
type Version = { readonly numbers: readonly string[]; readonly preRelease: readonly string[] | undefined }

/**
 * The three numbers decide first, and the pre-release counts only when they are equal. For
 * "1.10.0" and "1.9.3" the second parts are compared as 10 and 9, which gives 1.
 */
export function compareSemver(a: string, b: string): Order {
  const [one, other] = [parseVersion(a), parseVersion(b)]
  const byNumbers = compareLists(one.numbers, other.numbers)
  if (byNumbers !== 0) return byNumbers
  if (one.preRelease && other.preRelease) return compareLists(one.preRelease, other.preRelease)
  // A release comes after its own pre-releases.
  return order(!one.preRelease, !other.preRelease)
}

/**
 * Throws for a text over 80 characters or of another form, such as "v1.2.3" or "1.2", so a
 * comparison never works on a guess.
 */
export function parseVersion(text: string): Version {
  const found = text.length <= MAX_LENGTH && VERSION.exec(text)
  if (!found) throw new Error("版本号无效。")
  return { numbers: found.slice(1, 4), preRelease: found[4]?.split(".") }
}

/**
 * The first unequal pair decides. If there is none, the longer list is greater: "rc" comes before
 * "rc.1".
 */
function compareLists(one: readonly string[], other: readonly string[]): Order {
  const orders = one.slice(0, other.length).map((part, index) => compareParts(part, other[index] ?? ""))
  return orders.find(found => found !== 0) ?? order(one.length, other.length)
}

function compareParts(one: string, other: string): Order {
  const [isWord, otherIsWord] = [/\D/.test(one), /\D/.test(other)]
  // A word ranks above a number, as true ranks above false.
  if (isWord !== otherIsWord) return order(isWord, otherIsWord)
  return isWord ? order(one, other) : order(BigInt(one), BigInt(other))
}

function order<Value>(one: Value, other: Value): Order {
  if (one === other) return 0
  return one > other ? 1 : -1
}
