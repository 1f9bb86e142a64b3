// What an installed Nuvra starts with: everything is there, and only the local back end has to be joined.
import { fileURLToPath } from 'node:url'
import { runApplication } from './application.mjs'
import { joinLocalBackend } from './local-backend.mjs'

function fail(message) {
  console.error(message)
  process.exit(1)
}

if (!process.env.DISPLAY) fail('Nuvra needs a desktop: start it from its menu.')
const port = await joinLocalBackend().catch(error => fail(error.message))
runApplication({ startScript: fileURLToPath(import.meta.url), port, options: process.argv.slice(2) })
