import { expect, test } from 'vitest'
import { readHtmlPage } from './html-page'

const markdownOf = (html: string) => readHtmlPage(html, 'https://site.example/a/b').markdown
const long = 'A sentence of the article. '.repeat(10).trim()

test('only the article of a page is read, without menus and the like', () => {
  const html = `<body><nav>Menu</nav><main><p>Before</p><article><header>By me</header><h2>Title</h2>
    <p>${long}<script>alert(1)</script></p><article><p>A comment</p></article><p>End</p></article></main></body>`
  expect(markdownOf(html)).toBe(`## Title\n\n${long}\n\nA comment\n\nEnd`)
})

test('a list of articles is read as a whole, including the text between them', () => {
  const html = `<body><p>Before</p><div><article>${long}</article><h2>Older</h2></div><article>Last</article><p>After</p>`
  expect(markdownOf(html)).toBe(`${long}\n\n## Older\n\nLast`)
})

test('a short article is read together with the rest of the page', () => {
  expect(markdownOf('<p>Before</p><main>Some</main><article>Short</article>')).toBe('Before\n\nSome\n\nShort')
})

test('a page with broken tags is still read', () => {
  expect(markdownOf('<p>One <b<i>two</i></p><p class="x"y>three</div>')).toBe('One two\n\nthree')
})

test('lists, code, tables, pictures and links are converted to Markdown', () => {
  const html = `<ul><li>one<li>two</ul><pre><code class="language-js">let x  = 1</code></pre>
    <table><tr><th>A<th>B<tr><td>1<td>2</table><p><img src=x alt=" A cat "><img src=y>
    <a href="?q=1&amp;r=2">q</a> <a href="#end">end</a> <a href="mailto:a@b.de">mail</a></p>`
  expect(markdownOf(html)).toBe(
    [
      '-   one\n-   two',
      '```js\nlet x  = 1\n```',
      '| A   | B   |\n| --- | --- |\n| 1   | 2   |',
      '[图片: A cat] [q](https://site.example/a/b?q=1&r=2) [end](#end) [mail](mailto:a@b.de)',
    ].join('\n\n'),
  )
})
