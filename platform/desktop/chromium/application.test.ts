import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { readdir, readlink } from 'node:fs/promises'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { TestShell } from '../../../test/support/test-shell'

/** Returns the ids of the browser's processes: their command lines contain the shell's folder. */
function browserProcesses(shell: TestShell): number[] {
  const lines = execFileSync('ps', ['-eo', 'pid=,args='], { encoding: 'utf8' }).split('\n')
  return lines.filter(line => line.includes(shell.folder)).map(line => Number.parseInt(line, 10))
}

async function socketFolder(shell: TestShell): Promise<string> {
  return path.dirname(await readlink(path.join(shell.folder, 'user-data/browser/SingletonSocket')))
}

async function expectNothingLeft(shell: TestShell, socket: string): Promise<void> {
  await expect.poll(() => browserProcesses(shell)).toEqual([])
  const left = await readdir(path.join(shell.folder, 'user-data/browser'))
  expect(left.filter(name => name.startsWith('Singleton'))).toEqual([])
  expect(existsSync(socket)).toBe(false)
}

test('a quit emits its events in order once no listener prevents it, and leaves no process or lock behind', async () => {
  const shell = await TestShell.start()
  const { app } = shell.desktop
  const socket = await socketFolder(shell)
  const [first, second] = await Promise.all([shell.open(), shell.open()])
  const events: string[] = []
  const holds = [true, false, false]
  app.onQuitRequested(() => events.push('requested'))
  app.onQuitRequested(event => holds.shift() && event.preventDefault())
  first.onClose(() => events.push('close 1'))
  first.onClosed(() => events.push('closed 1'))
  let isSecondKept = true
  second.onClose(event => {
    events.push('close 2')
    if (isSecondKept) event.preventDefault()
  })
  second.onClosed(() => events.push('closed 2'))
  app.onQuitting(() => events.push(`quitting with ${shell.desktop.windows.all().length} windows`))
  app.onQuit(code => events.push(`quit ${code}`))

  app.quit()
  await expect.poll(() => events).toEqual(['requested'])
  expect(await shell.run(second.page, `'still here'`)).toBe('still here')

  app.quit()
  await expect.poll(() => events).toEqual(['requested', 'requested', 'close 1', 'closed 1', 'close 2'])
  expect(await shell.run(second.page, `'still here'`)).toBe('still here')

  isSecondKept = false
  events.length = 0
  app.quit()
  expect(await shell.exited).toBe(0)
  expect(events).toEqual(['requested', 'close 2', 'closed 2', 'quitting with 0 windows', 'quit 0'])
  await expectNothingLeft(shell, socket)
  await shell.stop()
})

test('when the browser is killed, the application logs the reason and exits after its own clean-up', async () => {
  const shell = await TestShell.start()
  const socket = await socketFolder(shell)
  const window = await shell.open()
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  const events: string[] = []
  window.onClosed(() => events.push('closed'))
  let isCleanedUp = false
  shell.desktop.app.onQuitRequested(event => {
    events.push('requested')
    if (isCleanedUp) return
    event.preventDefault()
    setImmediate(() => {
      isCleanedUp = true
      shell.desktop.app.quit()
    })
  })
  process.kill(Math.min(...browserProcesses(shell)), 'SIGKILL')
  expect(await shell.exited).toBe(1)
  expect(events).toEqual(['requested', 'closed', 'requested'])
  expect(report.mock.calls).toEqual([
    [expect.stringMatching(/^TestShell ends: the browser .* gone \(SIGKILL\)$/)],
  ])
  report.mockRestore()
  await expectNothingLeft(shell, socket)
  await shell.stop()
})
