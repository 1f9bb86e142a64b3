import { spawn } from 'node:child_process'
import { endTrial } from '../updater/trial'

/**
 * Starts the application again. If another program has started this process and runs more beside it, such as
 * the back end, that program is asked to do it.
 */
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
