import { spawn } from 'node:child_process'

/** A program that started this one, and keeps more running for it, is asked to do so again. */
export async function startAgain(): Promise<void> {
  if (process.send) {
    await new Promise(resolve => process.send!('start again', resolve))
    return
  }
  const [program, ...args] = process.argv
  spawn(program!, [...process.execArgv, ...args], { detached: true, stdio: 'ignore' }).unref()
}
