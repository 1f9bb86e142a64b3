import { expect, test, vi } from 'vitest'
import type { BridgeHost } from '#shared/ipc/bridge-host'
import { buildBridgeApi } from './bridge-api'

function fakeHost(environment: BridgeHost['environment'] = { mode: 'development' }) {
  const listeners: ((payload: unknown) => void)[] = []
  const host = {
    environment,
    invoke: vi.fn(async (_channel: string): Promise<unknown> => undefined),
    send: vi.fn(),
    sendSync: vi.fn(),
    publish: vi.fn(),
    on(_channel: string, listener: (payload: unknown) => void) {
      listeners.push(listener)
      return () => {}
    },
  } satisfies BridgeHost
  return { host, emit: (payload: unknown) => listeners.forEach(listener => void listener(payload)) }
}

const envelope = (revision: number, baseRevision: number | null, partialText: string) => ({
  __nuvSnapshot: 1,
  revision,
  baseRevision,
  state: { partialText },
  datasets: {},
})

test.each([
  [{ mode: 'development' }, true],
  [{ mode: 'development', NUV_PROD_PRELOAD: '' }, true],
  [{ mode: 'development', NUV_PROD_PRELOAD: '0' }, false],
  [{ mode: 'production' }, false],
])('%o offers the developer tools: %s', (environment, offered) =>
  expect('__dev' in buildBridgeApi(fakeHost(environment).host)).toBe(offered),
)

test('updates after a missed snapshot share one request, and the listener gets the newest snapshot for each', async () => {
  const { host, emit } = fakeHost()
  host.invoke.mockResolvedValue({ __nuvSnapshotRevision: 4, partialText: 'four', notes: [] })
  const seen: unknown[] = []
  buildBridgeApi(host).onSnapshot(snapshot => seen.push(snapshot.partialText))

  emit(envelope(5, 4, 'five'))
  emit(envelope(6, 5, 'six'))

  await vi.waitFor(() => expect(seen).toEqual(['six', 'six']))
  expect(host.invoke).toHaveBeenCalledExactlyOnceWith('nuv:get-snapshot', [])
})

test('saving a note text returns the decoded snapshot, and its transport variant the message as it was sent', async () => {
  const { host } = fakeHost()
  const change = envelope(1, null, 'saved')
  host.invoke.mockResolvedValue(change)
  const api = buildBridgeApi(host)
  const request = { sessionId: 'n', finalText: '<p></p>' }
  expect(await api.updateNoteText(request)).toEqual({ partialText: 'saved' })
  expect(await api.updateNoteTextTransport(request)).toBe(change)
})

test('an update is dropped when the snapshot that it builds on can’t be fetched', async () => {
  const { host, emit } = fakeHost()
  host.invoke.mockRejectedValueOnce(new Error('gone'))
  const listener = vi.fn()
  buildBridgeApi(host).onSnapshot(listener)
  emit(envelope(5, 4, 'lost'))
  await vi.waitFor(() => expect(host.invoke).toHaveBeenCalled())
  emit(envelope(7, null, 'found'))
  await vi.waitFor(() => expect(listener).toHaveBeenCalledExactlyOnceWith({ partialText: 'found' }))
})
