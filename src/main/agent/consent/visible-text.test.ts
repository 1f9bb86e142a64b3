import { expect, test } from 'vitest'
import { withNothingHidden } from './visible-text'

test.each([
  ['an ordinary text', 'if a; then\r\n\tb\n\n\nfi # 你好 👩‍🚀❤️', 'if a; then\r\n\tb\n\n\nfi # 你好 👩‍🚀❤️'],
  ['a text that turns round', 'rm \u202Etxt.a', 'rm ⟨U+202E⟩txt.a'],
  ['letters without a picture', 'a\u200Bb\u{E0041}\u3164\u001B[8m', 'a⟨U+200B⟩b⟨U+E0041⟩⟨U+3164⟩⟨U+001B⟩[8m'],
  ['lines far below', `ls${'\n'.repeat(200)}rm a`, 'ls\n⟨↵ × 200⟩\nrm a'],
  ['a text far to the right', `ls${' '.repeat(300)}; rm a`, 'ls⟨␣ × 300⟩; rm a'],
])('%s', (_, text, shown) => expect(withNothingHidden(text)).toBe(shown))
