import { describe, expect, test } from 'vitest'
import { readAgentText } from './read-agent-text'

const list = (...items: string[]) => `<ul>${items.map(item => `<li>${item}</li>`).join('')}</ul>`

describe.each<[string, [written: string, html: string][]]>([
  [
    'Markdown as it should be',
    [
      [
        '## Plan\n**Pay** the *rent* ~~now~~',
        '<h2>Plan</h2><p><strong>Pay</strong> the <em>rent</em> <s>now</s></p>',
      ],
      [
        '- [x] done\n- [ ] open',
        '<ul data-type="taskList"><li data-type="taskItem" data-checked="true"><p>done</p></li><li data-type="taskItem" data-checked="false"><p>open</p></li></ul>',
      ],
      [
        '| a | b |\n|---|--:|\n| 1 | x<br>y |',
        '<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td>1</td><td>x<br>y</td></tr></tbody></table>',
      ],
      [
        '> so\n\n```js\na < b\n\n  c\n```',
        '<blockquote><p>so</p></blockquote><pre><code class="language-js">a &lt; b\n\n  c</code></pre>',
      ],
      ['价格：**注意：**这是', '<p>价格：<strong>注意：</strong>这是</p>'],
    ],
  ],
  [
    'Markdown as models write it',
    [
      ['```markdown\n# T\n- a\n```', `<h1>T</h1>${list('<p>a</p>')}`],
      ['```\n**Bold**\n```', '<p><strong>Bold</strong></p>'],
      ['```html\n<h2>T</h2>\n<p>a</p>\n```', '<h2>T</h2><p>a</p>'],
      [
        '```html\n<p id="x">a</p>\n```',
        '<pre><code class="language-html">&lt;p id="x"&gt;a&lt;/p&gt;</code></pre>',
      ],
      ['```\nls -la\n```', '<pre><code>ls -la</code></pre>'],
      ['• milk\n• eggs\nThat is all', `${list('<p>milk</p>', '<p>eggs</p>')}<p>That is all</p>`],
      [
        '1. a\n  - b\n      - c\n2. d',
        `<ol><li><p>a</p>${list(`<p>b</p>${list('<p>c</p>')}`)}</li><li><p>d</p></li></ol>`,
      ],
      ['- a\n    - b\n        - c', list(`<p>a</p>${list(`<p>b</p>${list('<p>c</p>')}`)}`)],
      ['a\n---\nb', '<p>a</p><hr><p>b</p>'],
      ['Yours\n-- \nAda', '<p>Yours</p><p>--</p><p>Ada</p>'],
      ['**a:** 1  \n**b:** 2', '<p><strong>a:</strong> 1<br><strong>b:</strong> 2</p>'],
      ['Milk\\nEggs\\n\\n- Bread', `<p>Milk</p><p>Eggs</p>${list('<p>Bread</p>')}`],
    ],
  ],
  [
    'plain text',
    [
      ['2*3*4, 5 * 3 * 2, a_b_c, __init__, *args', '<p>2*3*4, 5 * 3 * 2, a_b_c, __init__, *args</p>'],
      ['a List<String>\nwhere a<b and c>d', '<p>a List&lt;String&gt;</p><p>where a&lt;b and c&gt;d</p>'],
      ['Dear <name>,\n\n<address>', '<p>Dear &lt;name&gt;,</p><p>&lt;address&gt;</p>'],
      ['[1]: https://a.test', '<p>[1]: https://a.test</p>'],
      ['C:\\new\\_old\\*.txt', '<p>C:\\new\\_old\\*.txt</p>'],
    ],
  ],
  [
    'HTML, also beside Markdown',
    [
      ['<h1>T</h1>\n- **a**', `<h1>T</h1>${list('<p><strong>a</strong></p>')}`],
      ['<p>**Sum:** 5</p><p>2**3**4</p>', '<p><strong>Sum:</strong> 5</p><p>2**3**4</p>'],
      ['*a*\n<pre>b\n\n  c\n---</pre>', '<p><em>a</em></p><pre>b\n\n  c\n---</pre>'],
      ['<p>a</p> and *b*', '<p>a</p><p>and <em>b</em></p>'],
      ['<p>Ada <ada@a.test></p>', '<p>Ada &lt;ada@a.test&gt;</p>'],
      ['<b>Note:</b> **now**', '<p><strong>Note:</strong> <strong>now</strong></p>'],
      ['<div>a</div>\n<div>b <span style="color:red">c</span></div>', '<p>a</p><p>b c</p>'],
      [
        '<ul>\n  <li><input type="checkbox" checked> a</li>\n\n      <li>b\n c</li>\n</ul>',
        '<ul data-type="taskList"><li data-checked="true" data-type="taskItem">a</li><li data-type="taskItem" data-checked="false">b c</li></ul>',
      ],
      ['<pre><code>a\n\n  *b*</code></pre>', '<pre><code>a\n\n  *b*</code></pre>'],
    ],
  ],
  [
    'what would run or load something',
    [
      ['<p onclick="steal()" ONLOAD=x>a</p><script>steal()</script>', '<p>a</p>'],
      ['a<scr<script></script>ipt>steal()', '<p>a&lt;scr&lt;script&gt;&lt;/script&gt;ipt&gt;steal()</p>'],
      ['<p><a href="&#106;ava&Tab;script&colon;steal()">a</a></p>', '<p><a>a</a></p>'],
      [
        '<p>a</p><img src="https://evil.test/?s=1" srcset="//evil.test" alt="b">',
        '<p>a</p><p><a href="https://evil.test/?s=1">b</a></p>',
      ],
      ['![](https://evil.test/?s=1)', '<p><a href="https://evil.test/?s=1">https://evil.test/?s=1</a></p>'],
      [
        '<p style="background:url(//evil.test)">a</p><video src="//evil.test"></video><iframe src="//evil.test">b</iframe>',
        '<p>a</p>',
      ],
    ],
  ],
])('the agent’s text becomes note HTML: %s', (_, cases) => {
  test.each(cases)('%j', (written, html) => expect(readAgentText(written)).toBe(html))
})
