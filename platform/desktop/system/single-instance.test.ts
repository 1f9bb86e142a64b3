import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { SingleInstance } from './single-instance'

let home: string
beforeEach(() => {
  home = mkdtempSync(path.join(tmpdir(), 'single-instance-'))
})
afterEach(() => rmSync(home, { recursive: true }))

test('only one process gets a folder, and it is notified of every other attempt', async () => {
  // A long path: the lock must also work where the path of a socket would be too long.
  const folder = path.join(home, 'a folder'.repeat(20))
  const [first, second] = [new SingleInstance(), new SingleInstance()]
  let knocks = 0
  first.onSecondInstance(() => knocks++)

  expect(first.request(folder)).toBe(true)
  expect(first.request(folder)).toBe(true)
  expect(second.request(folder)).toBe(false)
  expect(second.request(`${folder}-other`)).toBe(true)
  await expect.poll(() => knocks).toBe(1)
  // Other users must not be able to open the lock file: otherwise they could lock it.
  expect(statSync(path.join(folder, 'instance.lock')).mode & 0o077).toBe(0)

  second.release()
  first.release()
  expect(second.request(folder)).toBe(true)
  second.release()
})

const START = `
  import { runnerImport } from 'vite'
  const { module } = await runnerImport(${JSON.stringify(path.join(import.meta.dirname, 'single-instance.ts'))})
  const isFirst = new module.SingleInstance().request(process.argv[1])
  process.stdout.write(String(isFirst))
  if (isFirst) setInterval(() => {}, 1000)`

test('when several processes start at the same moment, one gets the folder until it is killed', async () => {
  const starts = Array.from({ length: 4 }, () =>
    spawn(process.execPath, ['--input-type=module', '--eval', START, home], {
      stdio: ['ignore', 'pipe', 'inherit'],
    }),
  )
  const answer = async (start: ChildProcess) => String((await once(start.stdout!, 'data'))[0])
  const answers = await Promise.all(starts.map(answer))
  expect(answers.toSorted()).toEqual(['false', 'false', 'false', 'true'])

  const first = starts[answers.indexOf('true')]!
  first.kill('SIGKILL')
  await once(first, 'exit')
  const next = new SingleInstance()
  expect(next.request(home)).toBe(true)
  next.release()
})
