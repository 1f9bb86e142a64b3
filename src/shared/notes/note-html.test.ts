import { describe, expect, test } from 'vitest'
import { unwrapSingleParagraph } from './markup-text'
import {
  codeLanguageClass,
  isPositiveIntegerText,
  isSafeExternalLink,
  isSafeNoteImageSrc,
  isSafeNoteLinkHref,
  isUnsafeUrl,
} from './note-html'

describe('addresses in notes', () => {
  test.each([
    // The columns: address, allowed as a link, opens outside the application, allowed as an image.
    ['https://x.test/a:b', true, true, true],
    ['MAILTO:a@x.test', true, true, false],
    ['nuv-note-attachment://s/a.png', false, false, true],
    ['#top', true, false, false],
    ['?q=a:b', true, false, false],
    ['notes/a.html', true, false, false],
    ['', false, false, false],
    [' \n', false, false, false],
    ['//x.test', false, false, false],
    ['/\\x.test', false, false, false],
    ['%2F%2Fx.test', false, false, false],
    ['file:///etc/passwd', false, false, false],
    ['data:image/png;base64,AA', false, false, false],
    ['javascript:alert(1)', false, false, false],
    ['java\tscr\nipt:alert(1)', false, false, false],
    ['\u0001 javascript:alert(1)', false, false, false],
    ['javascript%25253Aalert(1)', false, false, false],
    ['%6Aava%0Ascript:alert(1)', false, false, false],
    ['100%:', true, false, false],
  ])('are checked as links, as outside links and as images: %j', (address, asLink, asExternalLink, asImage) =>
    expect([isSafeNoteLinkHref(address), isSafeExternalLink(address), isSafeNoteImageSrc(address)]).toEqual([
      asLink,
      asExternalLink,
      asImage,
    ]),
  )

  test.each([
    ['java\tscript&#58;alert(1)', true],
    ['&#x6A;avascript&colon;alert(1)', true],
    ['vb&NewLine;script:x', true],
    ['DATA:text/html,<b>', true],
    ['&#x110000;javascript:', false],
    ['data:image/png;base64,AA', false],
    ['#', false],
  ])('the attribute value %j runs script: %j', (value, unsafe) => expect(isUnsafeUrl(value)).toBe(unsafe))
})

test.each([
  ['hljs Language-C++ language-js', 'language-C++'],
  ['language-a.b', null],
  [`language-${'x'.repeat(33)}`, null],
  [null, null],
])('a code block with the classes %j keeps %j', (classes, kept) =>
  expect(codeLanguageClass(classes)).toBe(kept),
)

test('table cells span only positive whole numbers of cells', () =>
  expect(['2', '10', '0', '02', '1.5', '+1', null].filter(isPositiveIntegerText)).toEqual(['2', '10']))

test.each([
  [' <p class="x">a <em>b</em></p>\n', 'a <em>b</em>'],
  ['<p>a</p><p>b</p>', null],
  ['<pre>a</pre>', null],
])('%j loses its paragraph tags only when they enclose a single paragraph', (markup, inside) =>
  expect(unwrapSingleParagraph(markup)).toBe(inside ?? markup),
)
