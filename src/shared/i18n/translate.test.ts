/*
 * Checks by tables of cases how a text is looked up and filled in for a language, and how the
 * interface language follows from a preference and the system's locale.
 */
import { describe, expect, test } from 'vitest'
import { resolveUiLanguage, translateUiText, type UiTextParams } from './translate'

describe('translateUiText', () => {
  // Only the number 1 selects the singular, so the string '1' gives "1 items". A null `count`
  // falls through to `n`, and placeholders inside a parameter's value stay as they are.
  test.each<[string, string, UiTextParams | undefined, string]>([
    ['zh', '{{count}} 条', { count: 1 }, '1 条'],
    ['en', '{{count}} 条', { count: 1 }, '1 item'],
    ['en', '{{count}} 条', { count: 0 }, '0 items'],
    ['en', '{{count}} 条', { count: '1' }, '1 items'],
    ['en', '{{n}} 天前', { count: null, n: 1 }, '1 day ago'],
    ['en', '{{count}} 条', undefined, '{{count}} items'],
    ['en', '{{count}} 条', {}, ' items'],
    ['en', '{{count}} 条 ', { count: 1 }, '1 条 '],
    ['en', 'constructor', undefined, 'constructor'],
    ['en', '没有这一行 {{toString}}{{name}}', { name: '{{count}}', count: 2 }, '没有这一行 {{count}}'],
    [
      'en',
      '最多同时打开 {{count}} 个来源，已打开前 {{count}} 个',
      { count: 6 },
      'Opened the first 6 sources, the most allowed at once.',
    ],
    [
      'zh',
      '最多同时打开 {{count}} 个来源，已打开前 {{count}} 个',
      { count: 6 },
      '最多同时打开 6 个来源，已打开前 6 个',
    ],
  ])('%s: %j with %j gives %j', (language, text, params, shown) =>
    expect(translateUiText(language, text, params)).toBe(shown),
  )
})

// The locale counts only for the preference 'system'; an empty one gives English.
test.each([
  ['system', ' ZH-cn ', 'zh'],
  ['system', 'en-US', 'en'],
  ['system', '', 'en'],
  ['en', 'zh-CN', 'en'],
  ['zh', 'en-US', 'zh'],
] as const)('preference %s on a system in "%s" gives %s', (preference, locale, language) =>
  expect(resolveUiLanguage(preference, locale)).toBe(language),
)
