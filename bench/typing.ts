import { setTimeout as delay } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from '../test/support/dictating-user'
import type { Measurement } from './measurement'

const CHARACTERS = 100_000
const TEXT = 'the quick brown fox jumps over the lazy dog '
const KEYS = 6 * TEXT.length
const BETWEEN_KEYS_MS = 100
const FRAME = 16

/** What a key costs in the middle of a long note, until it is drawn: longer than a frame, and the typing is felt. */
export async function measureTyping(): Promise<Measurement[]> {
  const user = await DictatingUser.start()
  try {
    await openLongNote(user)
    const times = await timeKeys(user.page)
    const slowest = times.toSorted((a, b) => a - b)[Math.floor(KEYS * 0.95)]!
    return [
      {
        name: `a key in a note of ${CHARACTERS} characters`,
        value: slowest,
        unit: "ms of the page's main thread (95th percentile)",
        aim: `under ${FRAME}`,
        met: slowest < FRAME,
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

/** Headings, lists, code and bold words, as notes have them. */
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

async function timeKeys(page: Page): Promise<number[]> {
  const session = await page.createCDPSession()
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const readMainThread = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const times: number[] = []
  for (let index = 0; index < KEYS; index++) {
    const start = await readMainThread()
    await page.keyboard.type(TEXT[index % TEXT.length]!)
    await page.evaluate(() => new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn))))
    times.push((await readMainThread()) - start)
    await delay(BETWEEN_KEYS_MS)
  }
  return times
}
