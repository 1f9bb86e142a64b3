import { expect, test } from 'vitest'
import { type AiWork, noteSurface } from './note-surface'

const organizing = { source: 'polish', mode: 'structure', originalText: 'old', displayText: '' } as const
const rewriting = {
  source: 'voice-edit',
  mode: 'note-polish',
  originalText: 'old',
  displayText: 'new',
} as const
const formatting = { source: 'polish', mode: 'note-format', originalText: 'old', displayText: 'new' } as const

test.each<[string, AiWork, 'wysiwyg' | 'source', string]>([
  ['nothing runs', { ...organizing, status: 'idle' }, 'wysiwyg', 'editor'],
  ['nothing runs', { ...organizing, status: 'idle' }, 'source', 'source'],
  ['the note is being organised', { ...organizing, status: 'loading' }, 'wysiwyg', 'editor'],
  ['its new text comes in', { ...organizing, status: 'loading', displayText: 'a' }, 'wysiwyg', 'streamed'],
  ['its new text is there', { ...organizing, status: 'done', displayText: 'a b' }, 'wysiwyg', 'difference'],
  ['its new text is empty', { ...organizing, status: 'done', displayText: ' \n' }, 'wysiwyg', 'editor'],
  ['its text stays as it was', { ...organizing, status: 'done', displayText: 'old\n' }, 'wysiwyg', 'editor'],
  ['organising failed', { ...organizing, status: 'error' }, 'wysiwyg', 'editor'],
  ['a selection is being formatted', { ...formatting, status: 'loading' }, 'wysiwyg', 'editor'],
  ['a selection was rewritten', { ...rewriting, status: 'done' }, 'wysiwyg', 'editor'],
])('what the page shows while %s', (_, work, mode, surface) => {
  expect(noteSurface(work, mode)).toBe(surface)
})
