import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'
import { lockAddress, SingleInstance } from './single-instance'

test('a folder has one process, which learns of every other attempt', async () => {
  const folder = `/data/${randomUUID()}`
  const [first, second] = [new SingleInstance(), new SingleInstance()]
  let knocks = 0
  first.onKnock(() => knocks++)

  expect(first.request(folder)).toBe(true)
  expect(first.request(folder)).toBe(true)
  expect(second.request(folder)).toBe(false)
  expect(second.request(`${folder}-other`)).toBe(true)
  await expect.poll(() => knocks).toBe(1)

  second.release()
  first.release()
  expect(second.request(folder)).toBe(true)
  second.release()
})

test('a process that ends right after its refusal has still been heard', async () => {
  const folder = `/data/${randomUUID()}`
  const first = new SingleInstance()
  expect(first.request(folder)).toBe(true)
  const heard = new Promise<void>(resolve => first.onKnock(resolve))
  const address = JSON.stringify(lockAddress(folder))
  const script = `require('node:net').connect(${address}).on('error', () => {}); process.exit()`
  await promisify(execFile)(process.execPath, ['-e', script])
  await heard
  first.release()
})
