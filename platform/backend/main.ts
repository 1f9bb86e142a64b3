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
  const isTaken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE'
  console.error(isTaken ? `Port ${PORT} is taken by another program.` : (error as Error).message)
  process.exit(1)
}

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, async () => {
    await backend.close()
    process.exit()
  })
}
