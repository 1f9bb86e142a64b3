// A small application that only updates itself, and writes each step to a file.
import { appendFileSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { createDesktop } from '../../platform/desktop/chromium'
import { createSystemServices } from '../../platform/desktop/system'
import { startNewerVersion } from '../../platform/desktop/updater/trial'

const [home = '', feedUrl = '', publicKey = ''] = process.argv.slice(2)
const write = (line: string) => appendFileSync(path.join(home, 'diary.txt'), `${line}\n`)
const { version } = JSON.parse(readFileSync(path.join(import.meta.dirname, 'package.json'), 'utf8'))

const { app, updates } = createDesktop(
  {
    name: 'SelfUpdating',
    version,
    isPackaged: true,
    launcher: path.join(home, 'start'),
    buildFolder: import.meta.dirname,
    display: null,
    updates: { feedUrl, publicKey },
  },
  createSystemServices,
)
app.setUserDataFolder(path.join(home, 'data'))

if (await startNewerVersion(app)) process.exit()
const failed = updates.passTrial()
if (failed) write(`${failed} did not start`)
const update = await updates.check().catch(error => write(error.message))
if (update) {
  await update.download({ signal: new AbortController().signal, onProgress() {} })
  write(`from ${version} to ${update.version}`)
  await updates.install()
} else {
  app.onQuit(() => write(`${version} stays`))
  app.quit()
}
