/*
 * Runs the readers of contacts, spelling words and text replacements against a fake `osascript`,
 * so that no macOS is needed. A fresh temporary folder is put first in PATH and also serves as
 * HOME, which is where the readers then find both the runner and the spelling file. Each test has
 * to install its runner before it calls a reader. Afterwards the environment is restored and the
 * folder deleted.
 */
import { chmod, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readSystemContactNames } from './system-contacts'
import { readSystemDictionaryWords, readSystemTextReplacements } from './system-words'

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'system-words-'))
  // The old PATH stays behind the folder, because the fake runner itself needs `cat`.
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  vi.stubEnv('HOME', folder)
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

/** Stands in for the script runner of macOS, which takes the script as its last argument. */
async function installScriptRunner(script: string) {
  await writeFile(path.join(folder, 'osascript'), `#!/bin/sh\n${script}\n`)
  await chmod(path.join(folder, 'osascript'), 0o700)
}
/**
 * The quotes around END keep the shell from expanding dollar signs or backslashes in the JSON.
 */
const answer = (output: unknown) => installScriptRunner(`cat <<'END'\n${JSON.stringify(output)}\nEND`)

test('contact names are sorted by pronunciation, without duplicates and entries that are no names', async () => {
  // 'ANN LEE' repeats 'Ann Lee', 'x' and '李' are shorter than two characters, and '10086' is all
  // digits. Li sorts before Wang, and Latin names come last.
  await answer(['  王  伟 ', '李娜', 'Ann  Lee ', 'ANN LEE', '7', '—', 'x', '李', '10086', '--', null])
  expect(await readSystemContactNames('macos')).toEqual(['李娜', '王 伟', 'Ann Lee'])
})

// The last runner prints valid JSON, but a string instead of a list, which counts as a parse error
// too.
test.each([
  ['echo "execution error: Not authorized to send Apple events (-1743)" >&2; exit 1', 'permission-denied'],
  ['echo "Contacts got lost" >&2; exit 1', 'contacts-import-failed: Contacts got lost'],
  ['echo nonsense', 'contacts-parse-error'],
  ['echo \'"Ann"\'', 'contacts-parse-error'],
])('reading the contacts with a script that runs %j fails with %j', async (script, message) => {
  await installScriptRunner(script)
  await expect(readSystemContactNames('macos')).rejects.toThrow(message)
})

test('words of the spelling dictionary and phrases of the text replacements become terms', async () => {
  // Only 0 or false switches an item off, so the one without `on` stays. Its empty abbreviation
  // becomes null, whereas a blank phrase drops the whole item.
  await answer([
    { on: 1, replace: 'omw', with: ' On my way ' },
    { on: 0, replace: 'off', with: 'switched off' },
    { replace: '', with: 'nuvra' },
    { on: 1, replace: 'empty', with: ' ' },
    'nothing',
  ])
  await mkdir(path.join(folder, 'Library/Spelling'), { recursive: true })
  // 'Nuvra' comes from the file, which is read into the list first, so the replacement 'nuvra' is
  // left out as a duplicate.
  const words = ['Nuvra', 'a=>b', '', 'x'.repeat(33), '张三']
  await writeFile(path.join(folder, 'Library/Spelling/LocalDictionary'), words.join('\r\n'))
  expect(await readSystemTextReplacements('macos')).toEqual([
    { text: 'On my way', shortcut: 'omw' },
    { text: 'nuvra', shortcut: null },
  ])
  expect(await readSystemDictionaryWords('macos')).toEqual(['Nuvra', '张三', 'On my way'])
})

test('the lists are empty when macOS returns nothing, and other systems are refused', async () => {
  await installScriptRunner('exit 1')
  expect(await readSystemDictionaryWords('macos')).toEqual([])
  for (const read of [readSystemContactNames, readSystemDictionaryWords, readSystemTextReplacements]) {
    await expect(read('windows')).rejects.toThrow('unsupported-platform')
  }
})
