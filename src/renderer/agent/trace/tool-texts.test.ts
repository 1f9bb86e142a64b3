/*
 * Checks the texts shown for the agent's steps: that labels have an English translation, and that
 * subject and detail are read correctly from recorded input and output, even when the JSON is cut
 * off.
 */
import { expect, test } from 'vitest'
import { AGENT_TOOL_NAMES, WORKSPACE_TOOL_NAMES } from '#shared/agent/tool-names'
import { translateUiText } from '#shared/i18n/translate'
import type { ToolItem } from '../chat/turns'
import { toolStep } from './tool-steps'
import { detailOf, subjectOf } from './tool-texts'

/**
 * The input is encoded as JSON here, but the output is taken as it is, so that cases can pass cut
 * or plain text.
 */
const step = (toolName: string, command: unknown, stdoutPreview = ''): ToolItem => ({
  ...{ id: '', createdAt: '', role: 'tool', status: 'success', summary: '' },
  ...{ toolName, command: JSON.stringify(command), stdoutPreview },
})

test('the texts for all tools of the agent are translated into English', () => {
  const texts = [...AGENT_TOOL_NAMES, ...WORKSPACE_TOOL_NAMES]
    .map(toolStep)
    .flatMap(({ doing, done }) => [doing, done])
  // A text that comes back unchanged counts as untranslated. Comparing the list with `[]` makes a
  // failure name the texts concerned.
  expect(texts.filter(text => translateUiText('en', text) === text)).toEqual([])
})

const found = { title: 'Tea', url: 'https://tea.example', snippet: 'Says "green"\nor black' }
const results = JSON.stringify({ query: 'tea', results: [found, { ...found, title: 'More' }] })

// Each case ends with the expected subject and a pattern for the detail. Cutting `results` at 90
// characters ends it inside the first snippet, yet title and url must stay readable. For
// `read_note`, `id` and `html` are internal, so the only member left, `Trip`, appears without its
// name. `run_shell` has no entry among the steps and therefore no subject.
test.each([
  [
    'web_search',
    { query: 'tea' },
    results,
    'tea',
    /^tea\n\nquery: tea\n\ntitle: Tea\n.*"green"\nor black\n\ntitle: More/s,
  ],
  [
    'web_search',
    { query: 'tea' },
    `${results.slice(0, 90)}...`,
    'tea',
    /title: Tea\nurl: https:\/\/tea\.example\n/,
  ],
  ['read_note', { id: '3f' }, '{"id":"3f","title":"Trip","html":"<p>"}', 'Trip', /^Trip$/],
  [
    'update_note',
    { id: '3f', content: '<p>pack</p><ul><li><p>tent</p></li></ul>', ifUnmodifiedSince: '2026' },
    '{"ok":true,"note":{"id":"3f","title":"Trip"}}',
    'Trip',
    /^pack\n- tent\n\nTrip$/,
  ],
  ['bash', { command: 'cat a.json' }, '{"id":1}', 'cat a.json', /^cat a\.json\n\n\{"id":1\}$/],
  ['read_memory', {}, 'No "x":"\n answer', undefined, /^No "x":"\n answer$/],
  ['run_shell', { command: 'ls' }, 'a', undefined, /^ls\n\na$/],
])('%s with the input %o and the output %j is about %j', (name, input, output, subject, detail) => {
  const item = step(name, input, output)
  expect(subjectOf(item)).toBe(subject)
  expect(detailOf(item)).toMatch(detail)
})
