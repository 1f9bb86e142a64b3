import { setTimeout as delay } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { connectToBrowser } from '../platform/virtual-desktop/application'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from '../test/support/dictating-user'
import { bareBrowserFolder, launchBareBrowser } from './bare-browser'
import { type Measurement, takeTurns } from './measurement'

const CHARACTERS = 100_000
const TEXT = 'the quick brown fox jumps over the lazy dog '
const KEYS = 6 * TEXT.length
const BETWEEN_KEYS_MS = 50
const MOST_TIMES_BARE = 1.5

/**
 * Measures how long the page works for a key in the middle of a long note until the letter is drawn. Most of
 * that time is Chromium's own, which takes longer than a frame on a slow processor, so the same text in a
 * bare page serves as comparison.
 */
export async function measureTyping(): Promise<Measurement[]> {
  const user = await DictatingUser.start()
  try {
    await openLongNote(user)
    const barePage = await openBarePage(user)
    const times = await takeTurns(KEYS, await keyTimer(user.page), await keyTimer(barePage))
    const [note, bare] = times.map(all => all.toSorted((a, b) => a - b)[Math.floor(KEYS * 0.95)]!)
    const ratio = note! / bare!
    return [
      {
        name: `a key in a note of ${CHARACTERS} characters`,
        value: ratio,
        unit: `times the ${bare!.toFixed()} ms of a bare editable page (95th percentiles)`,
        aim: `within ${MOST_TIMES_BARE}`,
        met: ratio <= MOST_TIMES_BARE,
      },
    ]
  } finally {
    await user.leave()
  }
}

async function openLongNote(user: DictatingUser): Promise<void> {
  const { page } = user
  await page.bringToFront()
  await page.locator('button::-p-text(New note)').click()
  await page.waitForSelector('.tiptap')
  const { notes } = await user.snapshot()
  const request = { sessionId: notes[0]!.sessionId, finalText: longText() }
  await page.evaluate(note => nuv.updateNoteText(note), request)
  await waitUntil('the text is drawn', () =>
    page.evaluate(() => document.querySelector('[data-long]') !== null),
  )
  const middle = await page.waitForSelector('.tiptap > p:nth-of-type(200)')
  await middle!.click()
}

/** Opens the long text in a bare Chromium window. The window closes with the virtual desktop. */
async function openBarePage({ desktop }: DictatingUser): Promise<Page> {
  launchBareBrowser(desktop)
  const browser = await connectToBrowser(bareBrowserFolder(desktop))
  const page = await waitUntil('the bare window has a page', async () => (await browser.pages())[0])
  // Wait until the window has loaded its own text, which would otherwise replace the long one.
  await page.locator('::-p-text(All is well)').wait()
  await page.setContent(`<body contenteditable>${longText()}`)
  const middle = await page.waitForSelector('body > p:nth-of-type(200)')
  await middle!.click()
  return page
}

/** HTML with headings, lists, code and bold words, as in real notes. */
function longText(): string {
  const sentence =
    '今天和产品团队讨论了路线图。We also spoke about the <strong>risks</strong> and who takes them. '
  const paragraph = `<p>${sentence.repeat(3)}</p>`
  const part = [
    '<h2>A heading</h2>',
    paragraph.repeat(4),
    `<ul><li>${paragraph}</li><li><p>And another point.</p></li></ul>`,
    '<pre><code class="language-js">const answer = 42 // for now</code></pre>',
    paragraph.repeat(4),
  ].join('')
  return part.repeat(Math.ceil(CHARACTERS / part.replace(/<[^>]+>/g, '').length))
}

/**
 * Returns a function that types the next key of a text and resolves to the milliseconds that the page's main
 * thread worked for it.
 */
async function keyTimer(page: Page): Promise<() => Promise<number>> {
  const session = await page.createCDPSession()
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const readMainThread = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  let keys = 0
  return async () => {
    await delay(BETWEEN_KEYS_MS)
    const start = await readMainThread()
    await page.keyboard.type(TEXT[keys++ % TEXT.length]!)
    await page.evaluate(() => new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn))))
    return (await readMainThread()) - start
  }
}
