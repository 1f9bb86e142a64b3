import { rm } from 'node:fs/promises'
import { createServer } from 'node:net'
import path from 'node:path'
import { SystemOutside } from '../desktop/system/outside'
import { nameSources } from '../diagnostics/source-names'
import type { LocalBackendNews } from '../loopback/local-backend'
import type { Mail } from './accounts/account-mail'
import { NewerDataError } from './data/newer-data'
import { failures, reportFailure } from './failures'
import { modelServersOf } from './model/model-server'
import { type Backend, startBackend } from './server'
import { SpeechModels } from './speech/models/speech-models'
import { Recognisers } from './speech/recognisers'

nameSources()
process.on('uncaughtException', error => {
  reportFailure('ended by an error', error)
  process.exit(1)
})

/** Another user of this computer may have it already. */
const PREFERRED_PORT = 18_080

/** Only its user can open it, and only one back end runs with it. */
const folder = process.argv[2]!
/** Of one that died, and whose callers are still there. */
const formerPort = Number(process.argv[3])
const dataFile = path.join(folder, 'backend.json')

const outside = new SystemOutside(process.env.DISPLAY ?? null)

/** Mails go nowhere from here: whoever asked for one sits at this computer, and its link is what they want. */
function openMail({ to, subject, link }: Mail): void {
  outside.openUrl(link).catch(() => console.log(`${subject} (${to}): ${link}`))
}

const { locale } = Intl.DateTimeFormat().resolvedOptions()
const speechModels = new SpeechModels({ dataFolder: folder, locale })

/** The numbers tell whoever started it why: see `scripts/local-backend.mjs`. */
function giveUp(error: unknown): never {
  const { code, message } = error as NodeJS.ErrnoException
  console.error(`The local back end can't start: ${message}`)
  if (error instanceof NewerDataError) process.exit(65)
  if (code === 'EACCES' || code === 'EPERM' || code === 'EROFS') process.exit(73)
  process.exit(code === 'ENOSPC' || code === 'EDQUOT' ? 74 : 1)
}

let backend: Backend
try {
  backend = await startBackend({
    port: formerPort || PREFERRED_PORT,
    canMove: true,
    dataFile,
    recognisers: new Recognisers(path.join(import.meta.dirname, 'recogniser.js'), speechModels),
    speechModels,
    modelServers: modelServersOf(process.env),
    deliverMail: openMail,
  })
} catch (error) {
  giveUp(error)
}

async function end() {
  companions.close()
  await backend.close()
  process.exit()
}

for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, end)

let { damagedFile } = backend

// Who started it, and whoever joined later, holds a connection: it ends with the last of them.
const companions = createServer(companion => {
  companion.on('error', () => {}).resume()
  companion.on('close', () => companions.getConnections((_, count) => count || end()))
  companion.write(String(backend.port))
  // The application asks for news. Of a damaged file only the first hears, and tells its user.
  companion.once('data', () => {
    const tell = (news: LocalBackendNews) => companion.write(`\n${JSON.stringify(news)}`)
    if (damagedFile) tell({ damagedFile })
    damagedFile = undefined
    companion.on(
      'close',
      failures.add(failure => tell({ failure })),
    )
  })
})
const door = path.join(folder, 'backend.sock')
// One that was killed has left it behind.
await rm(door, { force: true }).catch(giveUp)
companions.on('error', giveUp).listen(door)
