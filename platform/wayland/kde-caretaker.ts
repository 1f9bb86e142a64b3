import { spawn } from 'node:child_process'

/** It learns the shortcuts from its input, which ends when whoever started it is done or was killed. */
const SCRIPT = `
shortcuts=$(cat)
for shortcut in $shortcuts; do
  dbus-send --session --type=method_call --dest=org.kde.kglobalaccel /kglobalaccel \\
    org.kde.KGlobalAccel.unregister "string:$0" "string:$shortcut"
done
`

/** Frees the keys that Plasma holds for this process, however that ends: a user without arrow keys and Escape is lost. */
export class KdeCaretaker {
  readonly #known = new Set<string>()
  readonly #process

  constructor(application: string) {
    this.#process = spawn('sh', ['-c', SCRIPT, application], {
      detached: true,
      stdio: ['pipe', 'ignore', 'ignore'],
    })
    this.#process.unref()
    // Without it, the next start frees them.
    for (const part of [this.#process, this.#process.stdin]) part.on('error', () => {})
  }

  /** The name of a shortcut, without spaces. */
  lookAfter(shortcut: string): void {
    if (this.#known.has(shortcut)) return
    this.#known.add(shortcut)
    this.#process.stdin.write(`${shortcut}\n`)
  }

  finish(): void {
    this.#process.stdin.end()
  }
}
