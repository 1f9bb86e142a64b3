import { createServer } from 'node:net'
import { homedir } from 'node:os'
import path from 'node:path'
import { type Backend, startBackend } from './server'

const PORT = 18_080
const dataFile = path.join(homedir(), '.nuvra', 'backend.json')

let backend: Backend
try {
  backend = await startBackend({
    port: PORT,
    dataFile,
    // Mails go nowhere from here; their links are what matters.
    deliverMail: ({ to, subject, link }) => console.log(`Mail to ${to}: ${subject}: ${link}`),
  })
} catch (error) {
  console.error(reasonOf(error as NodeJS.ErrnoException))
  process.exit(1)
}

function reasonOf({ code, message }: NodeJS.ErrnoException): string {
  if (code === 'EADDRINUSE') return `Port ${PORT} is taken by another program.`
  return code ? `The local back end can't keep its accounts in ${dataFile} (${code}).` : message
}

async function end() {
  await backend.close()
  process.exit()
}

for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, end)

// Who started it, and whoever joined later, holds a connection: it ends with the last of them.
const companions = createServer(companion => {
  companion.on('error', () => {}).resume()
  companion.on('close', () => companions.getConnections((_, count) => count || end()))
})
companions.listen('\0nuvra-backend')
