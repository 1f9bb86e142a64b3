const PART_OF_ANOTHER = { before: /[\w.@:/-]$/, after: /^[!-/:-@~]*[\w%]/ }

/**
 * Whether the address stands in the text as it is, and not only as a part of another one: whoever may add to an address
 * can send words with it. Only how addresses begin and end is up to people.
 */
export function isNamedIn(text: string, url: string): boolean {
  const { host, pathname, search } = new URL(url)
  const address = asPeopleWrite(`${host}${pathname}${search}`).trim().replace(/\/$/, '')
  const around = asPeopleWrite(text).split(address)
  return around
    .slice(1)
    .some(
      (after, index) => !PART_OF_ANOTHER.before.test(around[index]!) && !PART_OF_ANOTHER.after.test(after),
    )
}

const asPeopleWrite = (text: string) =>
  decoded(text)
    .toLowerCase()
    .replace(/\bhttps?:\/\/(www\.)?|\bwww\./g, ' ')

function decoded(text: string): string {
  try {
    return decodeURI(text)
  } catch {
    return text
  }
}
