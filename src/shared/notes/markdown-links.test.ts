import { expect, test } from 'vitest'
import { listRelativeLinkTargets, rewriteMarkdownLinkUrls } from './markdown-links'

const targets = new Map([
  ['a.png', 'new.png'],
  ['b c.pdf', 'two words(1).pdf'],
  ['img/a(1).png', 'new.png'],
])

test.each([
  ['![x](a.png "title") [y]( <b c.pdf> )', '![x](new.png "title") [y]( <two words(1).pdf> )'],
  ['(![](img/a(1).png))', '(![](new.png))'],
  ['[report\\[1\\].pdf](<a.png>)', '[report\\[1\\].pdf](new.png)'],
  ['[![badge](a.png)](https://x.test)', '[![badge](new.png)](https://x.test)'],
  ['![x][logo]\n\n[logo]: a.png "title"', '![x][logo]\n\n[logo]: new.png "title"'],
  [
    '<p align="center"><img width="180" src="a.png"></p>',
    '<p align="center"><img width="180" src="new.png"></p>',
  ],
  ['[x](d.png) a.png', '[x](d.png) a.png'],
])('the link targets in %s are replaced', (markdown, expected) =>
  expect(rewriteMarkdownLinkUrls(markdown, targets)).toBe(expected),
)

test('relative links are listed once each, in the order of the text', () => {
  const markdown = `<img src="img/logo.png"> [a](./b.pdf) ![c](<d e.png>) [f](b.pdf 'g') [a](./b.pdf) [h][i]
[1](https://x.test) [2](#part) [3](/etc/passwd) [4](C:\\a.txt) [5](mailto:a@x.test) [6](\\\\server\\a) [^7]

[i]: docs/i.pdf
[^7]: footnote`
  expect(listRelativeLinkTargets(markdown)).toEqual([
    'img/logo.png',
    './b.pdf',
    'd e.png',
    'b.pdf',
    'docs/i.pdf',
  ])
})
