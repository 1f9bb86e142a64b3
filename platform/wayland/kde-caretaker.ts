import { spawn } from 'node:child_process'

/**
 * Shell script that reads names of shortcuts until its input ends, which happens when the process that has
 * started it exits or is killed. Then it unregisters these shortcuts in Plasma.
 */
const SCRIPT = `
shortcuts=$(cat)
for shortcut in $shortcuts; do
  dbus-send --session --type=method_call --dest=org.kde.kglobalaccel /kglobalaccel \\
    org.kde.KGlobalAccel.unregister "string:$0" "string:$shortcut"
done
`

/**
 * Unregisters this process's hotkeys in Plasma when the process ends, even if it is killed. Otherwise keys
 * such as Escape and the arrow keys would no longer work for the user.
 */
export class KdeCaretaker {
  readonly #known = new Set<string>()
  readonly #process

  constructor(application: string) {
    this.#process = spawn('sh', ['-c', SCRIPT, application], {
      detached: true,
      stdio: ['pipe', 'ignore', 'ignore'],
    })
    this.#process.unref()
    // Ignores that the shell can't be started: the next start of Nuvra unregisters the hotkeys instead.
    for (const part of [this.#process, this.#process.stdin]) part.on('error', () => {})
  }

  /** Adds the name of a shortcut to unregister at the end. It must not contain spaces. */
  lookAfter(shortcut: string): void {
    if (this.#known.has(shortcut)) return
    this.#known.add(shortcut)
    this.#process.stdin.write(`${shortcut}\n`)
  }

  finish(): void {
    this.#process.stdin.end()
  }
}
