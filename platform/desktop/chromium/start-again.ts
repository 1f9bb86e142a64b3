import { spawn } from 'node:child_process'
import { endTrial } from '../updater/trial'

/** A program that started this one, and keeps more running for it, is asked to do so again. */
export async function startAgain(launcher?: string): Promise<void> {
  await endTrial()
  if (process.connected) {
    await new Promise(resolve => process.send!('start again', resolve))
    return
  }
  const [program, script, ...args] = process.argv
  const command = launcher ? [launcher] : [program!, ...process.execArgv, script!]
  spawn(command[0]!, [...command.slice(1), ...args], { detached: true, stdio: 'ignore' }).unref()
}
