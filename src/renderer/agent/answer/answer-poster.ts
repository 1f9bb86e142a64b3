/*
 * Turns the text of an answer into a portrait picture and downloads it. The Markdown is stripped
 * first; then the background, the card, the decorations and the text are painted, in this order
 * because later drawing covers what is below it. The finished canvas is encoded as PNG and handed
 * to a temporary link. The drawing functions share one context and set its font or fill colour
 * themselves before using it, so they don't depend on what another left there.
 */
import { stripMarkdownForPoster, wrapPosterLines } from './poster-text'

const WIDTH = 1080
const HEIGHT = 1920
const MARGIN = 104
const CARD_INSET = 56
const FIRST_BASELINE = 330
/**
 * With 18 lines, the last baseline is at 330 + 17 × 80 = 1690, above the bar at 1722. A 19th would
 * be at 1770, inside the footer.
 */
const LARGE = { size: 52, lineHeight: 80, mostLines: 18 }
/** Smaller text size for long answers. Even 24 lines, the most, end above the footer of the picture. */
const SMALL = { size: 38, lineHeight: 59 }

type Drawing = CanvasRenderingContext2D

/**
 * Saves an answer as a PNG picture that the user can share. Resolves to the name of the file, or to `null`
 * when nothing could be drawn, as for an answer without text.
 */
export async function saveAnswerPoster(answer: string): Promise<string | null> {
  const text = stripMarkdownForPoster(answer)
  const canvas = document.createElement('canvas')
  canvas.width = WIDTH
  canvas.height = HEIGHT
  const drawing = canvas.getContext('2d')
  if (!text || !drawing) return null
  drawPoster(drawing, text)
  const picture = await new Promise<Blob | null>(take => canvas.toBlob(take, 'image/png'))
  // `toBlob` passes `null` when the picture can't be encoded. Then nothing is downloaded and the
  // caller gets `null`.
  return picture && download(picture)
}

function drawPoster(drawing: Drawing, text: string): void {
  const { paper, surface, heading, muted, accent, line } = themeColours()
  drawing.fillStyle = paper
  drawing.fillRect(0, 0, WIDTH, HEIGHT)
  fillBox(drawing, surface, [CARD_INSET, CARD_INSET, WIDTH - 2 * CARD_INSET, HEIGHT - 2 * CARD_INSET], 48)

  drawing.globalAlpha = 0.16
  fillBox(drawing, accent, [84, 84, 180, 14], 999)
  // The transparency would otherwise apply to everything drawn after the bar.
  drawing.globalAlpha = 1
  drawing.strokeStyle = line
  drawing.lineWidth = 2
  drawing.beginPath()
  drawing.moveTo(MARGIN, 214)
  drawing.lineTo(WIDTH - MARGIN, 214)
  drawing.stroke()
  write(drawing, 'Nuvra', { weight: 500, size: 30, colour: muted, baseline: 166 })

  writeAnswer(drawing, text, heading)

  fillBox(drawing, accent, [MARGIN, HEIGHT - 198, 72, 10], 999)
  write(drawing, '来自本次回答', { weight: 400, size: 26, colour: muted, baseline: HEIGHT - 134 })
}

function writeAnswer(drawing: Drawing, text: string, colour: string): void {
  const wrap = ({ size }: { size: number }) => {
    // `measureText` uses the context's current font, so it must be set before wrapping, with the
    // weight that is drawn later.
    drawing.font = font(600, size)
    return wrapPosterLines(drawing, text, WIDTH - 2 * MARGIN)
  }
  const largeLines = wrap(LARGE)
  const isLong = largeLines.length > LARGE.mostLines
  // Line breaks depend on the text size, so a long text is wrapped again from the start.
  const lines = isLong ? wrap(SMALL) : largeLines
  const { size, lineHeight } = isLong ? SMALL : LARGE
  // Short answers are centred: 3 large lines begin at (1920 − 240) / 2 = 840. From 16 large lines
  // on, the first baseline stays at 330.
  const top = Math.max(FIRST_BASELINE, (HEIGHT - lineHeight * lines.length) / 2)
  for (const [index, line] of lines.entries()) {
    write(drawing, line, { weight: 600, size, colour, baseline: top + index * lineHeight })
  }
}

interface Writing {
  weight: number
  size: number
  colour: string
  baseline: number
}

function write(drawing: Drawing, text: string, { weight, size, colour, baseline }: Writing): void {
  drawing.font = font(weight, size)
  drawing.fillStyle = colour
  drawing.fillText(text, MARGIN, baseline)
}

function font(weight: number, size: number): string {
  return `${weight} ${size}px "Geist Variable", "PingFang SC", "Microsoft YaHei", system-ui, sans-serif`
}

function fillBox(
  drawing: Drawing,
  colour: string,
  place: [x: number, y: number, width: number, height: number],
  radius: number,
): void {
  // Without a new path, `fill` would also paint the earlier boxes again in this colour.
  drawing.beginPath()
  drawing.roundRect(...place, radius)
  drawing.fillStyle = colour
  drawing.fill()
}

function themeColours() {
  const theme = getComputedStyle(document.documentElement)
  const colour = (name: string, otherwise: string) => theme.getPropertyValue(name).trim() || otherwise
  return {
    paper: colour('--paper', '#f5f0e8'),
    surface: colour('--surface', '#faf7f1'),
    heading: colour('--heading', '#24221f'),
    muted: colour('--muted', '#8b8378'),
    accent: colour('--accent', '#b36a3c'),
    line: colour('--line', '#ddd5ca'),
  }
}

function download(picture: Blob): string {
  const address = URL.createObjectURL(picture)
  const fileName = `nuv-answer-${new Date().toISOString().slice(0, 10)}.png`
  Object.assign(document.createElement('a'), { href: address, download: fileName }).click()
  // The address keeps the picture in memory until it is revoked. The delay lets the download begin
  // first.
  setTimeout(() => URL.revokeObjectURL(address), 1000)
  return fileName
}
