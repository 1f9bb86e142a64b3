import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, 'sanitize.ts'))
})
afterAll(() => page?.close())

const card = (attributes: string, content = '') => `<div class="note-att-card"${attributes}>${content}</div>`
const longName = 'x'.repeat(513)

test.each([
  ['', ''],
  ['<p onclick="x()" class="a" style="color:red">a<script>b</script></p>', '<p>a</p>'],
  ['<a href="#a">1</a><a href="a/b">2</a><a href="mailto:a@x.test">3</a>', null],
  [
    '<a class="a" href="//x.test">1</a><a href="java\tscript:x()">2</a><a href="javascript%253Ax()">3</a>',
    '<a>1</a><a>2</a><a>3</a>',
  ],
  [
    '<img class="big note-att-image" src="nuv-note-attachment://s/a.png" alt="a">',
    '<img alt="a" src="nuv-note-attachment://s/a.png" class="note-att-image">',
  ],
  [
    '<p>a<img src="a.png"><img src="/a.png"><img src="file:///a.png"><img src="x" onerror="x()">b</p>',
    '<p>ab</p>',
  ],
  [
    '<table><tbody><tr><td colspan="2" rowspan="02">a</td></tr></tbody></table>',
    '<table><tbody><tr><td colspan="2">a</td></tr></tbody></table>',
  ],
  ['<pre><code class="hljs language-js">a</code></pre>', '<pre><code class="language-js">a</code></pre>'],
  [
    '<ul data-type="taskList"><li data-checked="true" data-type="taskItem"><label><input type="checkbox"><span></span></label><div><p>a</p></div></li></ul>',
    '<ul data-type="taskList"><li data-type="taskItem" data-checked="true"><p>a</p></li></ul>',
  ],
  ['<div><span>a</span><div>b<em>c</em></div></div>', 'ab<em>c</em>'],
  [
    `<div class="x note-att-card" data-file-name="Report: final.pdf" data-size="12a"><div><span class="note-att-card__name y">n</span></div></div>`,
    card(' data-file-name="Report: final.pdf"', '<span class="note-att-card__name">n</span>'),
  ],
  [card(` data-file-name="${longName}" data-size=""`), card(' data-size=""')],
  [
    card(` data-file-name="John's \`new\` &quot;report&quot;.pdf" data-mime="a'b"`),
    card(` data-file-name="John's \`new\` &quot;report&quot;.pdf"`),
  ],
])('%j is reduced to note HTML', async (html, expected) => {
  // Sorts the attributes, since their order makes no difference.
  const sorted = (text: unknown) =>
    String(text).replace(/<\w+ [^>]*/g, tag =>
      tag
        .match(/\S+="[^"]*"|\S+/g)!
        .sort()
        .join(' '),
    )
  expect(sorted(await page.call('sanitizeNoteHtml', html))).toBe(sorted(expected ?? html))
})

test('Markdown from outside becomes safe note HTML', async () => {
  const markdown = '- [x] done\n\n<img src=x onerror=alert(1)> [a](javascript:alert(1))'
  expect(await page.call('renderSanitizedMarkdown', markdown)).toBe(
    '<ul data-type="taskList">\n<li data-type="taskItem" data-checked="true">\n<p>done</p>\n</li>\n</ul>\n' +
      '<p>&lt;img src=x onerror=alert(1)&gt; [a](javascript:alert(1))</p>\n',
  )
})
