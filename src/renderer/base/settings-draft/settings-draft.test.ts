/*
 * Checks how a settings draft combines the user's edits with snapshots and with the responses to
 * its saves. Each test opens its own draft on a fake store and then edits it. A fake clock
 * replaces the real delays of 600 ms before a save and 5000 ms before a retry. The store takes a
 * save over at once but holds back the response until `answer`, so that edits and broadcasts can
 * fall in between.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mergeSettings } from '#shared/settings/merge'
import type { UserSettings } from '#shared/settings/schema'
import type { AppSnapshot } from '#shared/snapshot/records'
import { sampleSnapshot } from '../../../main/base/testing/sample-snapshot'
import { SettingsDraft } from './settings-draft'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => void vi.useRealTimers())

/** The settings draft of a page, and a store that saves at once but responds only on a call of `answer`. */
function openWindow() {
  let stored = sampleSnapshot()
  // Responses that are held back, oldest first; each call of `answer` releases one.
  const waiting: (() => void)[] = []
  const save = vi.fn((sent: UserSettings, base?: UserSettings | null) => {
    // Puts only what differs between `sent` and `base` on top of the store's own settings, so a
    // change made elsewhere survives the save.
    const settings = mergeSettings(sent, base!, stored.settings)
    stored = {
      ...stored,
      settings: { ...settings, storageLimitMB: Math.min(settings.storageLimitMB, 5000) },
    }
    // Reads `stored` when the response is released, not when the save arrives, so the response
    // includes changes made elsewhere in the meantime.
    return new Promise<AppSnapshot>(resolve => waiting.push(() => resolve(stored)))
  })
  const draft = new SettingsDraft(save)
  // Without a first snapshot the draft is `null`, and `edit` would do nothing.
  draft.applySnapshot(stored)
  return {
    draft,
    save,
    edit: (change: Partial<UserSettings>) => draft.edit(current => ({ ...current, ...change })),
    stored: () => stored.settings,
    /** Changes the stored settings as another window would, and sends them to this page. */
    changeElsewhere(change: Partial<UserSettings>) {
      stored = { ...stored, settings: { ...stored.settings, ...change } }
      draft.applySnapshot(stored)
    },
    // Sends the stored settings unchanged, as when the result of a save reaches the page before
    // the response does.
    broadcast: () => draft.applySnapshot(stored),
    async answer() {
      // A save starts only once the draft's mutex has let it in, so the store may not have been
      // called yet.
      await vi.waitFor(() => expect(waiting).not.toHaveLength(0))
      waiting.shift()!()
      // Lets the draft process the response before the test goes on.
      await vi.advanceTimersByTimeAsync(0)
    },
  }
}

test('three quick changes are saved once, a moment after the last', async () => {
  const { edit, save, answer, stored } = openWindow()
  edit({ theme: 'dark' })
  await vi.advanceTimersByTimeAsync(200)
  edit({ showLastResult: false })
  await vi.advanceTimersByTimeAsync(200)
  edit({ escToCancel: false })
  // Each edit restarts the delay: the last one comes at 400 ms, so the save is due at 1000 ms, not
  // at 600.
  await vi.advanceTimersByTimeAsync(599)
  expect(save).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  await answer()
  expect(save).toHaveBeenCalledOnce()
  expect(stored()).toMatchObject({ theme: 'dark', showLastResult: false, escToCancel: false })
})

test('settings that the user has not changed follow the store, before and during a save', async () => {
  const { draft, edit, save, changeElsewhere, answer, stored } = openWindow()
  changeElsewhere({ theme: 'dark' })
  // Taking over a snapshot starts no timer, so however long the page waits, nothing is sent back.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(save).not.toHaveBeenCalled()
  edit({ speechLanguage: 'en' })
  changeElsewhere({ theme: 'light' })
  const saved = draft.flush()
  changeElsewhere({ theme: 'system' })
  await answer()
  await saved
  expect(draft.read()).toMatchObject({ theme: 'system', speechLanguage: 'en' })
  expect(stored()).toEqual(draft.read())
})

test('a change that the user reverts while it is being saved stays reverted', async () => {
  const { draft, edit, save, broadcast, answer, stored } = openWindow()
  edit({ theme: 'dark' })
  await vi.advanceTimersByTimeAsync(600)
  edit({ theme: 'light' })
  await vi.advanceTimersByTimeAsync(600)
  // The second delay has passed too, but its save waits in the mutex until the first is answered.
  expect(save).toHaveBeenCalledOnce()
  // The broadcast brings 'dark', which the running save is expected to store. Compared with that,
  // 'light' in the draft counts as a newer edit and stays.
  broadcast()
  await answer()
  expect(draft.read()!.theme).toBe('light')
  await answer()
  expect(stored().theme).toBe('light')
  expect(save).toHaveBeenCalledTimes(2)
})

test('a value that the store corrects is corrected in the draft', async () => {
  const { draft, edit, answer } = openWindow()
  // The store caps this at 5000. The draft still holds the 99,999 that was sent, so it counts as
  // unedited since then and takes the response's value.
  edit({ storageLimitMB: 99_999 })
  const saved = draft.flush()
  await answer()
  await saved
  expect(draft.read()!.storageLimitMB).toBe(5000)
})

test('a finished setup stays finished while older settings are still being broadcast', () => {
  const { draft, edit } = openWindow()
  const older = sampleSnapshot()
  edit({ onboardingVersion: 3 })
  // Not awaited, because this test never answers the save.
  void draft.flush()
  draft.applySnapshot(older)
  expect(draft.read()!.onboardingVersion).toBe(3)
})

test('a failed save is reported and tried once more, and the draft keeps the change', async () => {
  const { draft, edit, save, answer, stored } = openWindow()
  const failed = vi.fn()
  draft.onSaveFailed(failed)
  save.mockRejectedValueOnce(new Error('disk full'))
  edit({ theme: 'dark' })
  await vi.advanceTimersByTimeAsync(600)
  expect(failed).toHaveBeenCalledOnce()
  expect(draft.read()!.theme).toBe('dark')
  // The retry comes 5000 ms after the failure and uses the normal store again, as only one
  // rejection was set up.
  await vi.advanceTimersByTimeAsync(5000)
  await answer()
  expect(stored().theme).toBe('dark')

  save.mockRejectedValue(new Error('disk full'))
  edit({ theme: 'light' })
  await vi.advanceTimersByTimeAsync(60_000)
  // One failed and one successful save came before; 'light' adds an attempt after 600 ms and a
  // single retry, which makes four.
  expect(save).toHaveBeenCalledTimes(4)
  // The unsaved change is still in the draft, so `flush` tries again and passes the error to its
  // caller.
  await expect(draft.flush()).rejects.toThrow('disk full')
})

test('a change that has to be stored at once is reverted and reported if that fails, but other changes stay', async () => {
  const { draft, edit, save, answer, stored } = openWindow()
  const failed = vi.fn()
  draft.onSaveFailed(failed)
  const { hotkey } = stored()
  save.mockRejectedValueOnce(new Error('disk full'))
  edit({ theme: 'dark' })
  // Sends the whole draft, including the pending theme. The failure undoes only what this call
  // changed, and the promise resolves all the same.
  await draft.editAndSave(settings => ({ ...settings, hotkey: 'F9' }))
  expect(failed).toHaveBeenCalledOnce()
  expect(draft.read()).toMatchObject({ theme: 'dark', hotkey })

  // The failure has started a new delay, after which the theme is saved without the hotkey.
  await vi.advanceTimersByTimeAsync(600)
  await answer()
  expect(stored()).toMatchObject({ theme: 'dark', hotkey })

  const storing = draft.editAndSave(settings => ({ ...settings, hotkey: 'F10' }))
  await answer()
  await storing
  expect(stored().hotkey).toBe('F10')
})

test('demo mode brings settings of its own: unsaved changes are dropped, and late snapshots are rejected', async () => {
  const { draft, edit, save } = openWindow()
  const before = sampleSnapshot()
  const demo = sampleSnapshot({ demoMode: { active: true, locale: 'en', revision: 1 } })
  edit({ theme: 'dark' })
  expect(draft.applySnapshot(demo)).toBe(true)
  // The same object, not a merged copy: a higher revision replaces the draft.
  expect(draft.read()).toBe(demo.settings)
  expect(draft.applySnapshot(before)).toBe(false)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(save).not.toHaveBeenCalled()
})
