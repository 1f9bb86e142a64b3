import { expect, test } from 'vitest'
import { demoSentences } from './demo-sentences'

test.each([
  ['zh', 'ja', '这个方案', 'この企画'],
  ['en', 'de', 'Could you', 'Kannst du'],
  ['en', 'en', '这个方案', 'Could you'],
  ['zh', 'zh-Hant', 'Could you', '這個方案'],
] as const)(
  'for a reader of %s, a translation into %s begins as "%s" and ends as "%s"',
  (language, target, spokenStart, outputStart) => {
    const { spoken, output } = demoSentences(target, language)
    expect([spoken.startsWith(spokenStart), output.startsWith(outputStart)]).toEqual([true, true])
  },
)
