/*
 * Checks the text, the visual state, the width and the retry button that hudStatus derives from a
 * snapshot. Small builders fill in only the members a case needs, and the translators turn the
 * Chinese source texts into the language under test. Widths matter to the character, so the
 * wording of the texts is part of the cases.
 */
import { expect, test } from 'vitest'
import type { DictationSession, HudNotice } from '../dictation/records'
import { translateUiText } from '../i18n/translate'
import { hudTextNeedsWide } from './layout'
import { type HudStatusSource, hudStatus } from './status'

const nothing: HudStatusSource = {
  activeSession: null,
  hudNotice: null,
  sessionRejected: false,
  lastResult: null,
  retryablePolish: null,
}

/**
 * The cast allows a partial session, so a case must set each member that its outcome depends on,
 * above all the state.
 */
function session(members: Partial<DictationSession>): HudStatusSource {
  const activeSession = { purpose: 'dictation', action: 'insert', trigger: 'click', ...members }
  return { ...nothing, activeSession: activeSession as DictationSession }
}

const notice = (kind: HudNotice['kind'], message: string) => ({
  hudNotice: { kind, message, presentation: 'hud' } as HudNotice,
})
const english = (text: string) => translateUiText('en', text)
const chinese = (text: string) => translateUiText('zh', text)

// Two texts of 23 characters weigh 12.88 each. "Recognizing the command" is wide because a session
// lowers the limit to 9, while "Copied to the clipboard" stands alone and stays under 14.5. While
// recording, even a long text doesn't widen the HUD.
test.each<[string, HudStatusSource, string, string, 'wide' | 'normal']>([
  ['listening', session({ state: 'recording' }), 'recording', 'Listening', 'normal'],
  [
    'a stop that waits',
    session({ state: 'recording', stopQueued: true }),
    'processing',
    'Transcribing',
    'normal',
  ],
  ['a held key', session({ state: 'correcting', trigger: 'hold' }), 'processing', 'Correcting', 'normal'],
  [
    'a long status',
    session({ state: 'transcribing', action: 'write' }),
    'processing',
    'Recognizing the command',
    'wide',
  ],
  ['no speech', session({ state: 'empty' }), 'processing', 'No content recognized', 'wide'],
  ['a failed polish', session({ state: 'error' }), 'error', 'AI cleanup failed', 'wide'],
  [
    'a cancelled session',
    session({ state: 'cancelled' }),
    'error',
    'We ran into a problem. Try again.',
    'wide',
  ],
  [
    'long information while recording',
    { ...session({ state: 'recording' }), ...notice('info', 'The microphone was changed to another one') },
    'recording',
    'The microphone was changed to another one',
    'normal',
  ],
  [
    'a short notice alone',
    { ...nothing, ...notice('success', 'Copied to the clipboard') },
    'processing',
    'Copied to the clipboard',
    'normal',
  ],
  ['nothing', nothing, 'processing', '', 'normal'],
])('the text and form of the HUD for %s', (_, source, visualState, mainText, layout) => {
  expect(hudStatus(source, english)).toMatchObject({ visualState, mainText, isWide: layout === 'wide' })
})

test('Chinese status texts stay in the small pill', () => {
  const states = ['transcribing', 'correcting', 'inserting', 'empty', 'idle-recovered', 'error'] as const
  const wide = states.filter(state => hudStatus(session({ state }), chinese).isWide)
  expect(wide).toEqual([])
})

/**
 * The message has 19 characters and weighs 10.64, between the limits 9 and 14.5. Its width
 * therefore depends on whether the retry button is there.
 */
const failed = {
  ...nothing,
  ...notice('error', 'Could not polish it'),
  retryablePolish: { sessionId: 'a', expiresAt: 1000 },
}

test('a failed polish can be retried until it expires, and its button takes room from the text', () => {
  expect(hudStatus(failed, english, 999)).toMatchObject({ canRetry: true, isWide: true })
  // The expiry time itself is already too late, because expiresAt must be greater than now.
  expect(hudStatus(failed, english, 1000)).toMatchObject({ canRetry: false, isWide: false })
})

test('an error notice that lets clicks through has no button for a retry', () => {
  // With no session, only the presentation "hud" counts as having buttons, so this one rules out a
  // retry that is still in time.
  const hudNotice: HudNotice = { ...failed.hudNotice, presentation: 'global-notice' }
  expect(hudStatus({ ...failed, hudNotice }, english, 999).canRetry).toBe(false)
})

// Pins both limits: 9 wide characters still fit beside buttons, and 25 narrow ones weigh 14 where
// 26 weigh 14.56, just over 14.5. An emoji is two UTF-16 units but counts once, since the loop
// goes by code point.
test.each([
  ['字'.repeat(9), true, false],
  ['字'.repeat(10), true, true],
  ['a'.repeat(25), false, false],
  ['a'.repeat(26), false, true],
  ['😀'.repeat(9), true, false],
])('"%s" in a pill with buttons (%s) needs the wide HUD: %s', (text, isCompact, isWide) => {
  expect(hudTextNeedsWide(text, isCompact)).toBe(isWide)
})
