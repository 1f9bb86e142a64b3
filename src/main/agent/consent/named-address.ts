/** Only the site's name is the same in every spelling: whoever may write the rest in another way can send words with it. */
export function isNamedIn(text: string, url: string): boolean {
  const { host, pathname, search } = new URL(url)
  const site = host.replace(/^www\./, '').replace(/[^\w-]/g, '\\$&')
  const rest = `${pathname}${search}`.replace(/\/$/, '')
  const names = text.matchAll(new RegExp(`(?<![\\w.@:/-])(?:https?://)?(?:www\\.)?${site}`, 'gi'))
  return [...names].some(({ 0: name, index }) => {
    const after = text.slice(index + name.length)
    return [rest, asPeopleWrite(rest)].some(
      written => after.startsWith(written) && !PART_OF_ANOTHER.test(after.slice(written.length)),
    )
  })
}

const PART_OF_ANOTHER = /^[!-/:-@~]*[\w%]/

/** Without the codes for letters that aren't English, where they are those that every browser writes. */
function asPeopleWrite(address: string): string {
  try {
    const written = decodeURI(address)
    return encodeURI(written) === address ? written : address
  } catch {
    return address
  }
}
