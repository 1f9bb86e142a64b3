import { expect, test } from 'vitest'
import { renderDictatedText } from './dictated-text'

test.each([
  ['3. June', '<p>3. June</p>\n'],
  ['1. Mai ist **frei**', '<p>1. Mai ist <strong>frei</strong></p>\n'],
  ['1.', '<p>1.</p>\n'],
  ['#', '<p>#</p>\n'],
  ['> 5 people', '<p>&gt; 5 people</p>\n'],
  ['+ tax', '<p>+ tax</p>\n'],
  ['# 2 is free', '<p># 2 is free</p>\n'],
  ['## Plan', '<h2>Plan</h2>\n'],
  ['- milk\n- eggs', '<ul>\n<li>milk</li>\n<li>eggs</li>\n</ul>\n'],
])('the dictated text %j becomes %j', (text, html) => expect(renderDictatedText(text)).toBe(html))
