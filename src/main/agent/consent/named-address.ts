/**
 * Whether a text contains this address. Behind the host name, it has to be spelled in the same way, except
 * for the codes of letters such as Chinese ones and a slash at the end: otherwise a model could hide words in
 * the spelling and send them to the site.
 */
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

/**
 * Decodes the percent codes of letters such as Chinese ones, since people write the letters themselves. An
 * address with unusual codes stays as it is.
 */
function asPeopleWrite(address: string): string {
  try {
    const written = decodeURI(address)
    return encodeURI(written) === address ? written : address
  } catch {
    return address
  }
}
