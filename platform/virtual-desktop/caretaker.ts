import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'

// Runs apart from the process that started it and outlives it: it learns the process groups from its input, and when
// that ends, because its starter is done or was killed, it ends them and removes their folder. Programs that these have
// started in groups of their own write into the folder until they end: they are known by their environment.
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

/** Sees to it that nothing of a virtual desktop is left on the machine, whatever happens to who started it. */
export class Caretaker {
  readonly #process

  constructor(folder: string) {
    this.#process = spawn('sh', ['-c', script, folder], {
      detached: true,
      stdio: ['pipe', 'ignore', 'ignore'],
    })
    this.#process.unref()
  }

  /** The child must lead a process group of its own: start it with `detached: true`. */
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
