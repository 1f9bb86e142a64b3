/*
 * Checks how the agent's text or HTML becomes the body of a note, and what is left of HTML after
 * sanitizing. Each row pairs an input with the exact output.
 */
import { expect, test } from 'vitest'
import { agentNoteHtml, sanitizeAgentHtml } from './agent-note-html'

// Several line breaks in a row count as one, and lines are trimmed. A heading in the content wins
// over the title, and a body without any text becomes one empty paragraph.
test.each([
  [
    { title: 'Trip', content: 'pack & go\r\n\n see <Anna>' },
    '<h1>Trip</h1><p>pack &amp; go</p><p>see &lt;Anna&gt;</p>',
  ],
  [{ title: 'R&D' }, '<h1>R&amp;D</h1><p></p>'],
  [{ content: ' ' }, '<p></p>'],
  [{ title: 'Trip', content: ' <h1 class="x">Travel</h1><p>a</p>' }, '<h1 class="x">Travel</h1><p>a</p>'],
  // What the agent read of a note begins with its title.
  [{ title: 'Trip', content: 'Trip\npack' }, '<h1>Trip</h1><p>pack</p>'],
  // A plain text may look like markup in places.
  [
    { content: 'a List<String>\nwhere a<b and c>d' },
    '<p>a List&lt;String&gt;</p><p>where a&lt;b and c&gt;d</p>',
  ],
])('%j becomes %j', (written, html) => expect(agentNoteHtml(written)).toBe(html))

// Removing a tag must not join the text around it into a new one, so the leftover ">" comes out as
// "&gt;". Character references are decoded before an address is judged, which is how the disguised
// script link becomes "#".
test.each([
  ['<p onclick="steal()" ONLOAD=x>a</p><script>steal()</script>', '<p>a</p>'],
  ['a<scr<script></script>ipt>steal()</script>', 'aipt&gt;steal()'],
  ['<ifr<iframe></iframe>ame src="//evil.test"></iframe>a', 'ame src="//evil.test"&gt;a'],
  ['<object data="x"><b>fallback</b></object><embed src="x"><meta><base href="//evil.test"><link>a', 'a'],
  ['<a href="&#106;ava&Tab;script&colon;steal()">a</a>', '<a href="#">a</a>'],
  ['<svg><textarea><img src=x onerror=steal()></textarea></svg>', '&lt;img src=x onerror=steal()&gt;'],
  ['<img src="data:text/html,x" alt="">', '<img src="#" alt="" />'],
  [
    '<ul data-type="taskList"><li data-checked="true"><b>a</b>&nbsp;&lt;b&gt;</li></ul>',
    '<ul data-type="taskList"><li data-checked="true"><b>a</b>\u00a0&lt;b&gt;</li></ul>',
  ],
  [
    '<div class="note-att-card" data-att-id="1"><img class="note-att-image" src="nuv-note-attachment://n/1" /></div>',
    '<div class="note-att-card" data-att-id="1"><img class="note-att-image" src="nuv-note-attachment://n/1" /></div>',
  ],
])('of %j a note keeps %j', (html, kept) => expect(sanitizeAgentHtml(html)).toBe(kept))
