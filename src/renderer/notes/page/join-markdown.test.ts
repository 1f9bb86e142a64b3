import { expect, test } from 'vitest'
import { joinMarkdown } from './join-markdown'

test.each([
  ['before it', '# a\n\n* b ', '# a\n\n- b', '# new\n\n- b', '# new\n\n* b '],
  ['behind it', '* a\n\nb', '- a\n\nb', '- a\n\nc', '* a\n\nc'],
  ['right behind a blank', 'a\n\nb ', 'a\n\nb', 'a\n\nb\n\nc', 'a\n\nb \n\nc'],
  ['in the same line', 'a __b__ c', 'a **b** c', 'a **new** c', 'a **new** c'],
])(
  'merging a change %s leaves the other Markdown as the user wrote it',
  (_place, own, before, after, joined) => expect(joinMarkdown(own, before, after)).toBe(joined),
)
