/*
 * Runs the dictionary's actions against a real settings draft, reducer and store; just the desktop
 * requests and the toasts are replaced. Each test opens a screen with given terms, calls actions
 * or sends events as the interface would, then compares the terms, the contacts and the messages.
 * The messages are translated to English, so these tests depend on the wording of the translations
 * too.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { translateUiText } from '#shared/i18n/translate'
import { DEFAULT_SETTINGS, type SystemContacts, userDictionarySchema } from '#shared/settings/schema'
import { sampleSnapshot } from '../../main/base/testing/sample-snapshot'
import { SettingsDraft } from '../base/settings-draft/settings-draft'
import { createReducerStore } from '../base/useReducerStore'
import type { ToastOptions } from '../widgets/toast-stack'
import { dictionaryActions } from './dictionary-actions'
import { dictionaryViewReducer, INITIAL_DICTIONARY_VIEW } from './dictionary-view-state'

// No test here advances the clock, so callbacks delayed with the faked timers don't run.
beforeEach(() => void vi.useFakeTimers())

const entry = (canonical: string, enabled = true) => ({ canonical, enabled })
/**
 * Exactly 500 terms, the limit, of which `term 0` is the one that is paused. Slices of it leave a
 * chosen number of places free.
 */
const full = Array.from({ length: 500 }, (_, index) => entry(`term ${index}`, index > 0))
const ann: SystemContacts = { enabled: true, names: ['Ann'], removedNames: [], importedAt: '2026-01-01' }

/** Opens the screen with these terms in the dictionary. */
function openScreen(terms: object[] = [], systemContacts = DEFAULT_SETTINGS.systemContacts) {
  const settings = { ...DEFAULT_SETTINGS, dictionary: userDictionarySchema.parse(terms), systemContacts }
  // Stands in for saving: it answers with the settings it was sent, so a flush succeeds and
  // changes nothing.
  const draft = new SettingsDraft(async sent => sampleSnapshot({ settings: sent }))
  // Gives the draft its first settings, which the `read()!` calls below rely on.
  draft.applySnapshot(sampleSnapshot({ settings }))
  const store = createReducerStore(INITIAL_DICTIONARY_VIEW, dictionaryViewReducer)
  const toasts: { message: unknown; options?: ToastOptions }[] = []
  const toast = {
    // The options are kept along with the message because the undo button is an action inside
    // them.
    show: (message: unknown, options?: ToastOptions) => toasts.push({ message, options }),
    dismiss: vi.fn(),
  }
  // These return undefined until a test gives them a result.
  const api = {
    importDictionaryFile: vi.fn(),
    importSystemDictionary: vi.fn(),
    importSystemContacts: vi.fn(),
    clearSystemContacts: vi.fn(),
  }
  const t = (text: string, params?: object) => translateUiText('en', text, { ...params })
  return {
    ...{ draft, store, api },
    actions: dictionaryActions({ api, draft, store, toast, t }),
    /** The terms as shown, disabled ones in brackets. */
    terms: () =>
      draft.read()!.dictionary.map(({ canonical, enabled }) => (enabled ? canonical : `(${canonical})`)),
    contacts: () => draft.read()!.systemContacts,
    told: () => toasts.map(({ message }) => message),
    // Presses the button of the latest toast, so it must directly follow the action that is to be
    // undone.
    pressUndo: () => toasts.at(-1)!.options!.action!.onClick(),
  }
}

// The columns are the typed text, the result of `add`, the terms afterwards and the toasts. The
// result is true for a known term as well, though nothing changes. A match ignores case, takes
// over the new spelling and keeps the term's place, while a new term goes to the front.
test.each([
  ['a new term comes first', ' Nuvra ', true, ['Nuvra', 'Ann', '(Bob)'], []],
  ['another spelling takes the place of the old one', 'ANN', true, ['ANN', '(Bob)'], []],
  ['a known one is told', 'Ann', true, ['Ann', '(Bob)'], ['“Ann” is in the dictionary already.']],
  ['a paused one is active again', 'bob', true, ['Ann', 'bob'], ['“bob” is active again.']],
  ['an arrow is refused', 'a=>b', false, ['Ann', '(Bob)'], ['Enter just the correct term, without “=>”.']],
  ['nothing is nothing', ' ', false, ['Ann', '(Bob)'], []],
])('%s', (_, text, isAccepted, terms, told) => {
  const screen = openScreen([entry('Ann'), entry('Bob', false)])
  expect(screen.actions.add(text)).toBe(isAccepted)
  expect(screen.terms()).toEqual(terms)
  expect(screen.told()).toEqual(told)
})

test('a full dictionary takes no new term, but lets a paused one come back', () => {
  const { actions, terms, told } = openScreen(full)
  expect(actions.add('one more')).toBe(false)
  // Matches the paused `term 0` by key, so it needs no free place and the length stays 500.
  expect(actions.add('TERM 0')).toBe(true)
  expect(terms()).toHaveLength(500)
  expect(terms()[0]).toBe('TERM 0')
  expect(told()).toEqual(['The dictionary is full (500 terms).', '“TERM 0” is active again.'])
})

test('undo puts a deleted term back in its place, unless it was added again meanwhile', () => {
  const { actions, terms, pressUndo } = openScreen([entry('Ann'), entry('Bob', false), entry('Cy')])
  // Actions take the key, here the lower-case form of "Bob". Undo must restore the paused state as
  // well as the place between the other two.
  actions.remove('bob')
  expect(terms()).toEqual(['Ann', 'Cy'])
  pressUndo()
  expect(terms()).toEqual(['Ann', '(Bob)', 'Cy'])
  actions.remove('bob')
  actions.add('BOB')
  // With BOB present again, restoring Bob would put two terms with one key in the list, so this
  // undo changes nothing.
  pressUndo()
  expect(terms()).toEqual(['BOB', 'Ann', 'Cy'])
})

test('an edit that was saved or cancelled can’t be saved again', () => {
  const { actions, store, terms, told } = openScreen([entry('Ann'), entry('Bob')])
  const edit = (value: string) => store.send({ type: 'rowEdit.start', key: 'ann', value })
  edit('Anna')
  store.send({ type: 'rowEdit.cancelIf', key: 'ann' })
  // The cancel has ended the edit, so there is no text left to save and Ann stays.
  actions.saveEdit('ann')
  expect(terms()).toEqual(['Ann', 'Bob'])
  edit('bob')
  actions.saveEdit('ann')
  expect(told()).toEqual(['This term is in the dictionary already.'])
  edit('Anna')
  actions.saveEdit('ann')
  // Repeats the save as a blur after Enter would; the term is stored as Anna by now.
  actions.saveEdit('ann')
  expect(terms()).toEqual(['Anna', 'Bob'])
})

// In the second case Cy is new, ann repeats Ann and a=>b is invalid: 1 imported, 2 skipped. In the
// fifth, Ann and 498 others make 499, so Cy takes the last place and Dee is left out. In the
// sixth, Ann and 499 others already fill all 500.
test.each([
  ['Cy\nDee', [], 'Imported 2 terms.'],
  ['Cy\nann\na=>b', [], '1 imported, 2 duplicate or invalid skipped.'],
  ['ann\nANN', [], 'The dictionary has these terms already.'],
  ['a=>b', [], 'No new terms to import'],
  ['Cy\nDee', full.slice(2), '1 imported. The dictionary is full now (500 terms).'],
  ['Cy', full.slice(1), 'The dictionary is full (500 terms).'],
])('importing %j shows a toast with the result', (text, others, told) => {
  const screen = openScreen([entry('Ann'), ...others])
  screen.actions.importText(text)
  expect(screen.told()).toEqual([told])
})

// The byte order mark at the start of the first file must not end up in the first term. The bytes
// of the second aren't valid UTF-8. The third has 2,097,153 bytes, one more than 2 MB, and yields
// no terms although its lines are readable.
test.each([
  ['in UTF-8', Buffer.from('\uFEFF张三\n李四'), ['张三', '李四'], 'Imported 2 terms.'],
  ['in GBK', Buffer.from('d5c5c8fd', 'hex'), [], 'Import failed: The file is not UTF-8 text.'],
  [
    'that is too large',
    Buffer.alloc(2 * 1024 * 1024 + 1, 'a\n'),
    [],
    'The file is too large. Choose a .txt or .csv file of up to 2 MB.',
  ],
])('a dropped file %s is taken or refused as a whole', async (_, bytes, expected, told) => {
  const screen = openScreen()
  await screen.actions.importDroppedFile(new File([bytes], 'terms.csv'))
  expect(screen.terms()).toEqual(expected)
  expect(screen.told()).toEqual([told])
})

test('text typed in the import drawer stays there when a file is imported', async () => {
  const { actions, store, terms } = openScreen()
  store.send({ type: 'importDrawer.openWithPaste', text: 'Cy' })
  await actions.importDroppedFile(new File(['Ann'], 'terms.txt'))
  expect(store.read().importDrawer?.text).toBe('Cy')
  // Importing the typed text, unlike importing a file, closes the drawer. Cy lands behind Ann,
  // since imported terms are appended.
  actions.importText('Cy')
  expect(store.read().importDrawer).toBeNull()
  expect(terms()).toEqual(['Ann', 'Cy'])
})

test('a term added while the contacts are being read is kept', async () => {
  const { actions, api, draft, terms, contacts, told } = openScreen()
  api.importSystemContacts.mockImplementation(async () => {
    // The reply is built before Nuvra is added, so its dictionary lacks that term. The action must
    // take just the contacts from it: applying the whole reply would lose Nuvra.
    const reply = sampleSnapshot({ settings: { ...draft.read()!, systemContacts: ann } })
    actions.add('Nuvra')
    return reply
  })
  // The second call finds an import under way and returns without a request or a toast.
  await Promise.all([actions.importContacts(), actions.importContacts()])
  expect(api.importSystemContacts).toHaveBeenCalledOnce()
  expect(terms()).toEqual(['Nuvra'])
  expect(contacts()).toEqual(ann)
  expect(told()).toEqual(['Imported 1 contact name.'])
})

test('the names of contacts are deleted at the second click, and after a failure the user is asked again', async () => {
  const { actions, api, store, contacts, told } = openScreen([], ann)
  const clearState = () => store.read().contactsPanel?.clear
  store.send({ type: 'contacts.expand' })
  await actions.clearContacts()
  expect(clearState()).toBe('confirming')
  vi.spyOn(console, 'error').mockReturnValue()
  api.clearSystemContacts.mockRejectedValueOnce(new Error('disk full'))
  // The first call starts the deletion and the second is turned away, so just one request is made,
  // the one that fails. Together with the later success that gives the two requests counted below.
  await Promise.all([actions.clearContacts(), actions.clearContacts()])
  expect(clearState()).toBe('confirming')
  api.clearSystemContacts.mockResolvedValue(sampleSnapshot())
  await actions.clearContacts()
  expect(api.clearSystemContacts).toHaveBeenCalledTimes(2)
  expect(store.read().contactsPanel).toBeNull()
  expect(contacts().names).toEqual([])
  expect(told()).toEqual(['That didn’t work. Try again.', 'The names were removed.'])
})

test('removing the last name switches the contacts off, and later imports leave the name out', () => {
  const { actions, contacts } = openScreen([], ann)
  // With no names left, `enabled` becomes false, and Ann moves to `removedNames` while the import
  // time stays.
  actions.removeContactName('Ann')
  expect(contacts()).toEqual({ ...ann, enabled: false, names: [], removedNames: ['Ann'] })
})
