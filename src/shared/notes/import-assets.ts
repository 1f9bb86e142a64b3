/**
 * Finds the file that a link in an imported Markdown text means, among the files that came with the text. The
 * path has to match exactly, starting from the folder of the text.
 */
export function resolveImportAssetPath(target: string, baseDir: string, assetPaths: string[]): string | null {
  const meant = plainPath(`${baseDir}/${target}`)
  return assetPaths.find(path => plainPath(path) === meant) ?? null
}

/** Returns the path with forward slashes, and without "." and "..". */
function plainPath(path: string): string {
  const plain: string[] = []
  for (const part of path.split(/[/\\]/)) {
    if (part === '..') plain.pop()
    else if (part && part !== '.') plain.push(part)
  }
  return plain.join('/')
}
