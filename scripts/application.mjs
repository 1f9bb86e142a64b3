import { spawn } from 'node:child_process'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

const program = path.join(path.dirname(fileURLToPath(import.meta.url)), '../dist/main/index.js')

/**
 * Runs the application on the local back end at this port, and ends with it. `startScript` is what brings both, as when
 * the user logs in. Gives the function that starts the application again.
 */
export function runApplication({ startScript, port, options = [] }) {
  let application
  let startsAgain = false

  function start() {
    application = spawn(process.execPath, [program, ...options], {
      stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
      env: {
        ...process.env,
        NUV_START_SCRIPT: startScript,
        NUV_BACKEND_PORT: port,
        // It is for the back end: the agent's commands, whose output models read, begin with what the application has.
        NUV_MODEL_KEY: undefined,
      },
    })
    // It asks to be started again, as after a change of its settings.
    application.on('message', () => {
      startsAgain = true
    })
    application.on('exit', code => {
      if (!startsAgain) process.exit(code ?? 1)
      startsAgain = false
      start()
    })
  }

  start()
  // Ctrl+C and the end of the terminal reach the application by themselves: wait until it has put everything away.
  for (const signal of ['SIGINT', 'SIGHUP']) process.on(signal, () => {})
  process.on('SIGTERM', () => application.kill('SIGTERM'))

  return () => {
    startsAgain = true
    application.kill('SIGTERM')
  }
}
