import { describe, expect, test } from 'vitest'
import {
  decodeDictionaryFile,
  mergeDictionaryImport,
  parseDictionaryImportText,
  splitCsvFields,
} from './import'

describe('a word list file', () => {
  test.each([
    ['\uFEFFWord\r\nAlpha\r\n\r\n# note\r\nalpha\r\na=>b', ['Alpha'], 1, 1],
    ['# terms\nword', ['word'], 0, 0],
    ['词条,term\n"Smith, Ann",x\ty,"say ""hi"""', ['Smith, Ann', 'x', 'y', 'say "hi"'], 0, 0],
  ])(
    'is split into words, without duplicates and invalid ones: %j',
    (text, words, invalidCount, duplicateCount) =>
      expect(parseDictionaryImportText(text)).toEqual({ words, invalidCount, duplicateCount }),
  )

  test.each([
    ['UTF-8', Buffer.from('张三\n'), true],
    ['UTF-8 with a byte order mark', Buffer.from('\uFEFF张三\n'), true],
    ['GBK', Buffer.from('d5c5c8fd0a', 'hex'), false],
    ['UTF-16', Buffer.from('\uFEFF张三\n', 'utf16le'), false],
    ['Latin UTF-16 without a mark', Buffer.from('Ann\n', 'utf16le'), false],
  ])('in %s is read, or refused when it isn’t UTF-8', (_, bytes, isReadable) => {
    if (isReadable) expect(decodeDictionaryFile(bytes)).toBe('张三\n')
    else expect(() => decodeDictionaryFile(bytes)).toThrow('UTF-8')
  })

  test.each([
    ['"""a""",', ['"a"', '']],
    ['a"b,c"d,"open, end', ['ab,cd', 'open, end']],
    ['"",x', ['', 'x']],
  ])('the line %j has the fields %j', (line, fields) => expect(splitCsvFields(line)).toEqual(fields))
})

test('an import fills the dictionary up to its limit and counts the words that it left out', () => {
  const now = '2026-01-02T03:04:05.000Z'
  const words = (count: number, start = 0) =>
    Array.from({ length: count }, (_, index) => `term ${start + index}`)
  const { entries } = mergeDictionaryImport([], words(495), { now })
  const result = mergeDictionaryImport(entries, [...words(10, 495), 'TERM 1', 'a=>b'])
  expect(result).toMatchObject({ added: 5, skippedLimit: 5, skippedDuplicates: 1, skippedInvalid: 1 })
  expect(result.entries.slice(0, 495)).toEqual(entries)
  expect(result.entries).toHaveLength(500)
})
