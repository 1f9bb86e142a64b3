// Draws the icons in `build` from the SVG files in `assets`. Run it by hand after changing one of those.
import { readFile, writeFile } from 'node:fs/promises'
import { launch } from 'puppeteer-core'

const pictures = [
  { source: 'icon', file: 'icon', size: 256 },
  { source: 'icon-dev', file: 'icon-dev', size: 256 },
  { source: 'icon', file: 'tray-icon', size: 64 },
  { source: 'tray-template', file: 'trayTemplate', size: 44 },
  { source: 'dealer-icon', file: 'dealer-icon', size: 256 },
  { source: 'dealer-icon-dev', file: 'dealer-icon-dev', size: 256 },
]

const browser = await launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] })
const page = await browser.newPage()
for (const { source, file, size } of pictures) {
  const drawing = await readFile(`assets/${source}.svg`, 'utf8')
  await page.setViewport({ width: size, height: size })
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${drawing}`)
  await writeFile(`build/${file}.png`, await page.screenshot({ omitBackground: true }))
}
await browser.close()
