import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestShell } from '../../../test/support/test-shell'
import type { AppWindow } from '../contract'

let shell: TestShell
let window: AppWindow
beforeAll(async () => {
  shell = await TestShell.start()
  window = await shell.open()
})
afterAll(() => shell.stop())

const run = (script: string) => shell.run(window.page, script)

test('values arrive unchanged in both directions between page and application', async () => {
  const received: unknown[][] = []
  shell.desktop.messages.handle('echo', (_page, ...args) => {
    received.push(args)
    return args
  })
  const sent = `[
    { text: 'öä "quoted" \\u2028 你好', absent: undefined, none: null, list: [1, undefined, null], $type: 'own' },
    new Uint8Array([0, 255, 7]), new Date(5), new Map([['a', { b: new Set([1]) }]]), NaN, 12345678901234567890n,
  ]`
  const value = [
    { text: 'öä "quoted" \u2028 你好', none: null, list: [1, undefined, null], $type: 'own' },
    Uint8Array.of(0, 255, 7),
    new Date(5),
    new Map([['a', { b: new Set([1]) }]]),
    Number.NaN,
    12345678901234567890n,
  ]
  expect(await run(`shell.invoke('echo', ...${sent})`)).toStrictEqual(value)
  expect(received[0]).toStrictEqual(value)
  expect(await run(`shell.invoke('echo', 'one').then(args => args.length)`)).toBe(1)
  const large = await run(
    `shell.invoke('echo', new Uint8Array(1_000_000).fill(9)).then(([bytes]) => bytes.length)`,
  )
  expect(large).toBe(1_000_000)
})

test('a failing handler and a missing one reject the call of the page', async () => {
  shell.desktop.messages.handle('fail', () => {
    throw new Error('The disk is full')
  })
  const removeHandler = shell.desktop.messages.handle('gone', () => 1)
  removeHandler()
  await expect(run(`shell.invoke('fail')`)).rejects.toThrow('The disk is full')
  await expect(run(`shell.invoke('gone')`)).rejects.toThrow('gone')
  await expect(run(`shell.invoke('gone', { nested: () => 1 })`)).rejects.toThrow('plain data')
})

test('messages arrive in order, and ending one subscription keeps the other', async () => {
  await run(`{
    globalThis.heard = []
    const listener = value => heard.push(value)
    globalThis.stops = [shell.on('news', listener), shell.on('news', listener)]
    0
  }`)
  for (let index = 0; index < 100; index++) window.page.send('news', index)
  const heard = (await run('heard')) as number[]
  expect(heard).toEqual(Array.from({ length: 200 }, (_, index) => Math.floor(index / 2)))
  await run('heard = []; stops[0]()')
  window.page.send('news', 'last')
  expect(await run('heard')).toEqual(['last'])
})

test('a synchronous call blocks its own page and nothing else', async () => {
  const other = await shell.open()
  let answer = (_value: string) => {}
  const asked = new Promise<void>(resolve => {
    shell.desktop.messages.handleSync('choose', () => {
      resolve()
      return new Promise<string>(settle => {
        answer = settle
      })
    })
  })
  const blocked = run(`shell.ask('choose', 1)`)
  await asked
  expect(await shell.run(other.page, '1 + 1')).toBe(2)
  answer('left')
  expect(await blocked).toBe('left')
  await expect(run(`shell.ask('nobody')`)).rejects.toThrow('nobody')
  other.destroy()
})

test('the page sees the published functions and nothing of the messaging behind them', async () => {
  expect(await run('Object.keys(shell)')).toEqual(['invoke', 'send', 'ask', 'on'])
  expect(await run('typeof __desktopBridge + typeof shellPost + typeof shellReceive')).toBe(
    'undefinedundefinedundefined',
  )
})
