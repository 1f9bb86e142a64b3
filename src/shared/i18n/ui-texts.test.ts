/*
 * Checks the translation tables against the sources and against each other. A scan parses each
 * source file that contains Chinese and collects the texts inside translator calls, which must all
 * have an English entry. The other tests compare keys and placeholders of the tables themselves.
 */
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { parseSync, Visitor } from 'vite'
import { expect, test } from 'vitest'
import { UI_TEXT_EN, UI_TEXT_TABLES } from './en/index'
import { UI_TEXT_EN_SINGULAR } from './singular'

const source = path.resolve(import.meta.dirname, '../..')
const translators = new Set(['t', 'mt', 'translateUiText'])
const chinese = /\p{Script=Han}/u

/** Finds every Chinese text inside a call of `t`, `mt` or `translateUiText`. */
function translatedTexts(file: string, code: string): string[] {
  const texts: string[] = []
  // Furthest end of the translator calls entered so far. The visitor enters a call before its
  // arguments, so a text that starts before this offset lies inside such a call.
  let callEnd = 0
  const note = (start: number, text: unknown) => {
    if (start < callEnd && typeof text === 'string' && chinese.test(text)) texts.push(text)
  }
  new Visitor({
    CallExpression({ callee, end }) {
      const name = callee.type === 'MemberExpression' ? callee.property : callee
      // A nested call ends before the outer one. Without the maximum, it would hide the outer
      // call's later arguments.
      if (name.type === 'Identifier' && translators.has(name.name)) callEnd = Math.max(callEnd, end)
    },
    Literal: ({ start, value }) => note(start, value),
    TemplateElement: ({ start, value }) => note(start, value.cooked),
  }).visit(parseSync(file, code).program)
  return texts
}

function placeholders(text: string): string[] {
  // Repeats and order don't count, since a translation may name a placeholder once where the
  // Chinese text has it twice. Without a match, `new Set(null)` is empty.
  return [...new Set(text.match(/\{\{\w+\}\}/g))].sort()
}

test('the scan finds texts in nested and conditional calls, and no others', () => {
  const code = `const a = '旁边'; t(b ? '甲' : '乙'); x.mt('外', { name: t(\`内\`) }); translateUiText(en, '丙'); u('丁')`
  expect(translatedTexts('a.tsx', code)).toEqual(['甲', '乙', '外', '内', '丙'])
})

test('every Chinese text that the sources translate has an English translation', () => {
  const missing: string[] = []
  for (const entry of readdirSync(source, { recursive: true, encoding: 'utf8' })) {
    if (!/\.tsx?$/.test(entry) || /\.test\.tsx?$/.test(entry)) continue
    const code = readFileSync(path.join(source, entry), 'utf8')
    if (!chinese.test(code)) continue
    for (const text of translatedTexts(entry, code)) {
      if (!Object.hasOwn(UI_TEXT_EN, text)) missing.push(`${entry}: ${text}`)
    }
  }
  expect(missing).toEqual([])
})

test('no text is translated in two tables', () => {
  const keys = Object.values(UI_TEXT_TABLES).flatMap(table => Object.keys(table))
  // Goes through the separate tables, since one merged object couldn't show a repeated key.
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([])
})

test('an English text has the same placeholders as its Chinese source', () => {
  const unequal = Object.entries(UI_TEXT_EN).filter(
    ([text, english]) => placeholders(text).join() !== placeholders(english).join(),
  )
  expect(unequal).toEqual([])
})

test('a text for a count of 1 has a plural and lacks only the placeholder of the count', () => {
  const wrong = Object.entries(UI_TEXT_EN_SINGULAR).filter(([text, english]) => {
    // For example, '{{count}} 条' keeps nothing, so its singular "1 item" must have no placeholder.
    const kept = placeholders(text).filter(name => name !== '{{count}}' && name !== '{{n}}')
    return !Object.hasOwn(UI_TEXT_EN, text) || placeholders(english).join() !== kept.join()
  })
  expect(wrong).toEqual([])
})
