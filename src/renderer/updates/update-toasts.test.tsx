/*
 * Sends states of the updater through `UpdateToasts` into a real `ToastStack` and checks which
 * texts are visible. Each call of `follow` uses one new instance for its whole series, so the
 * first change counts as the state found at the start and later ones are compared with the change
 * before. Timers are fake, so no time passes between changes unless a test runs the timers.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { translateUiText } from '#shared/i18n/translate'
import { type UpdateInfo, updateInfoSchema } from '#shared/updates/records'
import { ToastStack } from '../widgets/toast-stack'
import { releaseNameOf, UpdateToasts } from './update-toasts'

const actions = { install: vi.fn(), download: vi.fn(), viewChangelog: vi.fn(), showReleaseNote: vi.fn() }
// The mocks are shared by all tests, so calls from an earlier test must be forgotten.
beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
})

/** Returns the toasts that are visible after each change of the updater's state. */
function follow(...changes: Partial<UpdateInfo>[]): string[] {
  const stack = new ToastStack()
  const toasts = new UpdateToasts(stack)
  return changes.map(change => {
    // Parsing fills in the fields that a test leaves out.
    toasts.follow(
      updateInfoSchema.parse(change),
      actions,
      (text, params) => translateUiText('en', text, params),
      'en',
    )
    // A dismissed toast can stay in the stack while it is leaving. Counting it would show the old
    // and the new toast together.
    const shown = stack.read().toasts.filter(({ isLeaving }) => !isLeaving)
    return shown.map(({ message, subtitle }) => [message, subtitle].filter(Boolean).join(': ')).join(', ')
  })
}

describe('toasts about updates', () => {
  // The third change keeps the state, so it updates the toast in place instead of showing another;
  // 41.6 is rounded to 42%.
  test('follow the updater from the offer to the restart, one at a time', () =>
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

  // `up-to-date` is no news at the start, so the first change is silent. After `checking` the same
  // state is a change and gets its toast.
  test('do not report a result from before the window was opened', () =>
    expect(follow({ state: 'up-to-date' }, { state: 'checking' }, { state: 'up-to-date' })).toEqual([
      '',
      'Checking for updates',
      'Nuvra is up to date: You have the latest version',
    ]))

  test('mention a download in the background only when it is finished', () =>
    expect(
      follow(
        { state: 'downloading', progress: 5, backgroundDownload: true },
        { state: 'downloading', progress: 90, backgroundDownload: true },
        { state: 'downloaded', version: '1.4.0', backgroundDownload: true },
      ),
    ).toEqual(['', '', '1.4.0 is ready: Restart to finish the update']))

  // For a required update, `up-to-date` is the only state that is still announced with a toast.
  test('do not appear while the overlay for a required update covers the window', () =>
    expect(
      follow({ state: 'available', updateRequired: true }, { state: 'error', updateRequired: true }),
    ).toEqual(['', '']))
})

test('toasts disappear when a page stops following the updater, and are shown again when it continues', () => {
  const stack = new ToastStack()
  const toasts = new UpdateToasts(stack)
  // Each state comes twice because `stop` forgets the last update: without that, the repeated
  // state would be no news and stay hidden. `downloaded` matters too, since its toast is tracked
  // separately from the others.
  for (const state of ['downloading', 'downloading', 'downloaded', 'downloaded'] as const) {
    toasts.follow(updateInfoSchema.parse({ state }), actions, text => text, 'en')
    expect(stack.read().toasts).toHaveLength(1)
    toasts.stop()
    vi.runAllTimers()
    expect(stack.read().toasts).toEqual([])
  }
})

test('the first start of a new version opens its release notes, or shows a toast that leads to them', () => {
  const started = { isFirstRunAfterUpdate: true, installedVersion: '2.1.0', releaseTitleEn: 'Faster' }
  // With a release note the callback runs and no toast appears. Without one, the toast takes its
  // name from the version, 2.1.0 shortened to 2.1.
  expect(follow({ ...started, hasReleaseNote: true })).toEqual([''])
  expect(actions.showReleaseNote).toHaveBeenCalledExactlyOnceWith('2.1.0')
  expect(follow(started)).toEqual(['Updated to Nuvra 2.1: Faster'])
})

// A name in the title wins over the version. With neither, the name is empty instead of a bare
// "Nuvra", and the toast then says only that the update is complete.
test.each([
  ['Aurora — faster start', '2.1.0', 'Aurora', 'faster start'],
  ['Faster start', '2.1.0', 'Nuvra 2.1', 'Faster start'],
  ['', '1.4.2', 'Nuvra 1.4.2', ''],
  ['', '', '', ''],
])('the release "%s" of version "%s" has the name "%s"', (releaseTitleEn, installedVersion, name, summary) =>
  expect(releaseNameOf({ releaseTitle: '', releaseTitleEn, installedVersion }, 'en')).toEqual({
    name,
    summary,
  }),
)
