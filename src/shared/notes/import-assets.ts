/** Which of the files that came with a Markdown text one of its links means: exactly that one in that folder. */
export function resolveImportAssetPath(target: string, baseDir: string, assetPaths: string[]): string | null {
  const meant = plainPath(`${baseDir}/${target}`)
  return assetPaths.find(path => plainPath(path) === meant) ?? null
}

/** With forward slashes, and without steps that lead nowhere. */
function plainPath(path: string): string {
  const plain: string[] = []
  for (const part of path.split(/[/\\]/)) {
    if (part === '..') plain.pop()
    else if (part && part !== '.') plain.push(part)
  }
  return plain.join('/')
}
