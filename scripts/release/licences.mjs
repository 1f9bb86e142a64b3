import { readdir, readFile } from 'node:fs/promises'
import path from 'node:path'
import { shippedPackages } from '../open-source-notices.mjs'

/**
 * Returns the licence texts of all packages that users get. Each text appears once, below the names of the
 * packages that it belongs to.
 */
export async function licences(root, ...otherPackages) {
  const folders = (await shippedPackages(root)).map(place => path.join(root, place))
  const packagesOfText = new Map()
  for (const folder of [...otherPackages, ...folders]) {
    const { name, version, license } = JSON.parse(await readFile(path.join(folder, 'package.json'), 'utf8'))
    const files = (await readdir(folder)).filter(file => /^(licen[cs]e|copying|notice)/i.test(file)).sort()
    const texts = await Promise.all(files.map(file => readFile(path.join(folder, file), 'utf8')))
    const text = texts.join('\n').trim() || `License: ${license}`
    packagesOfText.set(text, [...(packagesOfText.get(text) ?? []), `${name} ${version}`])
  }
  return [...packagesOfText]
    .map(([text, packages]) => `${packages.join(', ')}\n\n${text}\n`)
    .join(`\n${'-'.repeat(80)}\n\n`)
}
