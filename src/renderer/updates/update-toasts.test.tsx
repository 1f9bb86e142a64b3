import { beforeEach, describe, expect, test, vi } from 'vitest'
import { translateUiText } from '#shared/i18n/translate'
import { type UpdateInfo, updateInfoSchema } from '#shared/updates/records'
import { ToastStack } from '../widgets/toast-stack'
import { releaseNameOf, UpdateToasts } from './update-toasts'

const actions = { install: vi.fn(), download: vi.fn(), viewChangelog: vi.fn(), showReleaseNote: vi.fn() }
beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
})

/** What a user sees after each of the changes. */
function follow(...changes: Partial<UpdateInfo>[]): string[] {
  const stack = new ToastStack()
  const toasts = new UpdateToasts(stack)
  return changes.map(change => {
    toasts.follow(
      updateInfoSchema.parse(change),
      actions,
      (text, params) => translateUiText('en', text, params),
      'en',
    )
    const shown = stack.read().toasts.filter(({ isLeaving }) => !isLeaving)
    return shown.map(({ message, subtitle }) => [message, subtitle].filter(Boolean).join(': ')).join(', ')
  })
}

describe('what the updater does is told', () => {
  test('from the offer to the restart, one toast at a time', () =>
    expect(
      follow(
        { state: 'available', version: '1.4.0' },
        { state: 'downloading', version: '1.4.0' },
        { state: 'downloading', version: '1.4.0', progress: 41.6 },
        { state: 'downloaded', version: '1.4.0' },
      ),
    ).toEqual([
      'Version 1.4.0 is available',
      'Preparing the update…: 1.4.0',
      'Downloading the update: 1.4.0 · 42%',
      '1.4.0 is ready: Restart to finish the update',
    ]))

  test('but nothing that was so before the window came up', () =>
    expect(follow({ state: 'up-to-date' }, { state: 'checking' }, { state: 'up-to-date' })).toEqual([
      '',
      'Checking for updates',
      'Nuvra is up to date: You have the latest version',
    ]))

  test('and a download that nobody asked for only when it is done', () =>
    expect(
      follow(
        { state: 'downloading', progress: 5, backgroundDownload: true },
        { state: 'downloading', progress: 90, backgroundDownload: true },
        { state: 'downloaded', version: '1.4.0', backgroundDownload: true },
      ),
    ).toEqual(['', '', '1.4.0 is ready: Restart to finish the update']))

  test('not where the window is covered until the update is there', () =>
    expect(
      follow({ state: 'available', updateRequired: true }, { state: 'error', updateRequired: true }),
    ).toEqual(['', '']))
})

test('what was told ends when nobody follows the updater any more, and is told again to who comes back', () => {
  const stack = new ToastStack()
  const toasts = new UpdateToasts(stack)
  for (const state of ['downloading', 'downloading', 'downloaded', 'downloaded'] as const) {
    toasts.follow(updateInfoSchema.parse({ state }), actions, text => text, 'en')
    expect(stack.read().toasts).toHaveLength(1)
    toasts.stop()
    vi.runAllTimers()
    expect(stack.read().toasts).toEqual([])
  }
})

test('the first start of a new version shows its notes in the window, or tells where they are', () => {
  const started = { isFirstRunAfterUpdate: true, installedVersion: '2.1.0', releaseTitleEn: 'Faster' }
  expect(follow({ ...started, hasReleaseNote: true })).toEqual([''])
  expect(actions.showReleaseNote).toHaveBeenCalledExactlyOnceWith('2.1.0')
  expect(follow(started)).toEqual(['Updated to Nuvra 2.1: Faster'])
})

test.each([
  ['Aurora — faster start', '2.1.0', 'Aurora', 'faster start'],
  ['Faster start', '2.1.0', 'Nuvra 2.1', 'Faster start'],
  ['', '1.4.2', 'Nuvra 1.4.2', ''],
  ['', '', '', ''],
])('the release "%s" of version "%s" is called "%s"', (releaseTitleEn, installedVersion, name, summary) =>
  expect(releaseNameOf({ releaseTitle: '', releaseTitleEn, installedVersion }, 'en')).toEqual({
    name,
    summary,
  }),
)
