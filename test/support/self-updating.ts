// A small application that does nothing but update itself, and writes down how it goes.
import { appendFileSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { createDesktop } from '../../platform/desktop/chromium'
import { createSystemServices } from '../../platform/desktop/system'
import { startNewerVersion } from '../../platform/desktop/updater/installed-versions'

const [home = '', feedUrl = '', publicKey = ''] = process.argv.slice(2)
const diary = path.join(home, 'diary.txt')
const { version } = JSON.parse(readFileSync(path.join(import.meta.dirname, 'package.json'), 'utf8'))

const { app, updates } = createDesktop(
  {
    name: 'SelfUpdating',
    version,
    isPackaged: true,
    buildFolder: import.meta.dirname,
    display: null,
    updates: { feedUrl, publicKey },
  },
  createSystemServices,
)
app.setUserDataFolder(path.join(home, 'data'))

if (!(await startNewerVersion(app))) {
  const update = await updates.check()
  const isNew = update && !readFileSync(diary, 'utf8').includes(`to ${update.version}`)
  if (isNew) {
    await update.download({ signal: new AbortController().signal, onProgress() {} })
    appendFileSync(diary, `from ${version} to ${update.version}\n`)
    await updates.install()
  } else {
    app.onQuit(() => appendFileSync(diary, `${version} is the newest\n`))
    app.quit()
  }
}
