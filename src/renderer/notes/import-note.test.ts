import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/note-import.ts'))
})
afterAll(() => page?.close())

interface Outcome {
  answer: unknown
  /** Paths of the files that were added to the note. */
  added: string[]
  stored: string | null
}

const baseDir = '/home/a'
const importFrom = (markdown: string, assetPaths: string[] = [], isDiskFull = false) =>
  page.call('importFrom', { markdown, baseDir, assetPaths }, isDiskFull) as Promise<Outcome>

/** Shortens each attachment card to "(name)", and leaves out empty paragraphs. */
const withShortCards = (html: string | null) =>
  html
    ?.replaceAll('<p></p>', '')
    .replace(/<div class="note-att-card".*?data-file-name="(.*?)".*?<\/div>/g, '($1)')

test('pictures and files that an imported text links to are added to the note, each once', async () => {
  const files = ['img/map.png', 'docs/plan.pdf', 'docs/a list.csv', 'map.png'].map(
    file => `${baseDir}/${file}`,
  )
  const { answer, added, stored } = await importFrom(
    `The [plan](docs/plan.pdf) and [more](<docs/a list.csv>)

[plan](./docs/plan.pdf)

![map](img/map.png)

- see [**the list**](<docs/a list.csv>)

[site](https://x.test), [lost](docs/lost.pdf)`,
    files,
  )
  expect(answer).toEqual({ ok: true, sessionId: 'new', assetFailCount: 1 })
  expect(added).toEqual([files[1], files[2], files[0]])
  expect(withShortCards(stored)).toBe(
    [
      '<p>The plan and more</p>(plan.pdf)(a list.csv)',
      '(plan.pdf)',
      '<img class="note-att-image" src="nuv-note-attachment://new/3.png" alt="map">',
      '<ul><li><p>see <strong>the list</strong></p>(a list.csv)</li></ul>',
      '<p><a href="https://x.test">site</a>, <a href="docs/lost.pdf">lost</a></p>',
    ].join(''),
  )
})

test('a text with nothing but pictures becomes a note', async () => {
  const { stored } = await importFrom('![](a.png)', [`${baseDir}/a.png`])
  expect(stored).toBe('<img class="note-att-image" src="nuv-note-attachment://new/1.png">')
})

test('embedded pictures become files, and those that can’t be stored are counted', async () => {
  const embedded = (type: string, bytes: number) => `data:${type};base64,${btoa('a'.repeat(bytes))}`
  const [png, dot] = [embedded('image/png', 600), embedded('image/gif', 40)]
  const { answer, added, stored } = await importFrom(
    `![][1]\n\n<img src="${png}" alt="b">\n\n![dot](${dot}) ![broken](data:image/png;base64,!)\n\n[1]: <${png}>`,
  )
  expect(answer).toEqual({ ok: true, sessionId: 'new', assetFailCount: 1 })
  expect(added).toEqual(['image.png'])
  const address = 'nuv-note-attachment://new/1.png'
  expect(stored).toBe(
    `<img class="note-att-image" src="${address}"><img class="note-att-image" src="${address}" alt="b">`,
  )
})

test.each([
  [
    'fields above a text',
    '---\ntitle: A: b\ntags:\n- c\n  - d\n# e\n"f": |\n  g\n---\n\n# Title',
    '<h1>Title</h1>',
  ],
  ['text between two rules', '---\nSome words\n\n---\nMore', '<hr><p>Some words</p><hr><p>More</p>'],
  ['fields alone', '---\na: b\n---\n', '<hr><h2>a: b</h2>'],
])('importing %s', async (_, markdown, expected) =>
  expect(withShortCards((await importFrom(markdown)).stored)).toBe(expected),
)

test('a text that would become an empty note is not imported', async () =>
  expect(await importFrom('<!-- nothing -->')).toEqual({
    answer: { ok: false, reason: 'parse-failed' },
    added: [],
    stored: null,
    deleted: [],
  }))

test('when an imported text can’t be stored, its note is deleted with all files', async () =>
  expect(await importFrom('![](a.png)', [`${baseDir}/a.png`], true)).toMatchObject({
    answer: { ok: false, reason: 'store-failed' },
    deleted: ['new'],
  }))
