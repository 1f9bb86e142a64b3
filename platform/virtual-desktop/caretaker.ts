import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'

// This shell script runs in a process of its own and outlives the process that started it. It reads the ids
// of process groups from its input. When the input ends, because `finish` was called or its starter has
// ended, the script ends these groups and deletes the folder of the virtual desktop. Programs that were
// started in yet other groups also write into the folder until they end: the script finds them by the
// folder's path in their environment.
const script = `
trap '' INT HUP TERM
groups=
others() { grep -lsF "$0" /proc/[0-9]*/environ | cut -d / -f 3; }
while read -r group; do groups="$groups -$group"; done
if [ -n "$groups" ]; then
  kill -TERM $groups
  for turn in 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20 21 22 23 24 25 26 27 28 29 30; do
    kill -0 $groups || [ -n "$(others)" ] || break
    sleep 0.05
  done
  kill -KILL $groups $(others)
fi
rm -rf "$0"
`

/**
 * Cleans up after a virtual desktop: ends all its processes and deletes its folder, even when the test that
 * started it was killed.
 */
export class Caretaker {
  readonly #process

  constructor(folder: string) {
    this.#process = spawn('sh', ['-c', script, folder], {
      detached: true,
      stdio: ['pipe', 'ignore', 'ignore'],
    })
    this.#process.unref()
  }

  /**
   * Ends the child's process group with the desktop. The child must lead a group of its own: start it with
   * `detached: true`.
   */
  lookAfter(child: ChildProcess): void {
    if (child.pid) this.#process.stdin.write(`${child.pid}\n`)
  }

  async finish(): Promise<void> {
    const gone = once(this.#process, 'exit')
    this.#process.ref()
    this.#process.stdin.end()
    await gone
  }
}
