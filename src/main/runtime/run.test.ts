import { tmpdir } from 'node:os'
import { expect, test } from 'vitest'
import { RuntimeRun } from './run'

test('an event with a line separator or split characters in its text arrives as one line', async () => {
  const folder = tmpdir()
  const script = `
    const event = Buffer.from('"first\\u2028second 三点"\\n')
    process.stdout.write(event.subarray(0, -4), () => setTimeout(() => process.stdout.write(event.subarray(-4)), 50))
  `
  const run = new RuntimeRun({
    executable: process.execPath,
    args: ['-e', script],
    workingFolder: folder,
    userDataFolder: folder,
    isPackaged: false,
  })
  const line = await new Promise<string>(resolve => run.onLine(resolve))
  expect(JSON.parse(line)).toBe('first\u2028second 三点')
})
