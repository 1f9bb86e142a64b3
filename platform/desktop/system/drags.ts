import type { ClipboardContents } from '../../x11/clipboard'
import { HTML_FORMAT, toClipboardContents } from '../../x11/clipboard-formats'
import { Drag } from '../../x11/drag'
import { outlineOf, wholePixels } from '../../x11/outline'
import type { AppWindow, DraggedContent, Drags, Drop, DropPoint, DropReception, Screen } from '../contract'

export class SystemDrags implements Drags {
  readonly #display: string
  readonly #screen: Pick<Screen, 'displays'>
  /**
   * Resolves when the last drop is finished. The next drag waits for it: otherwise an application that is
   * still fetching the old content would get the new one.
   */
  #lastReception: Promise<unknown> = Promise.resolve()

  constructor(display: string, screen: Pick<Screen, 'displays'>) {
    this.#display = display
    this.#screen = screen
  }

  async startDrag(window: AppWindow, content: DraggedContent): Promise<Drop | null> {
    const { text, html, files } = content
    const drag = await Drag.begin(this.#display, Buffer.from(window.nativeHandle()).readUInt32LE())
    if (!drag) return null
    const asText = text ? toClipboardContents({ text }) : null
    if (html) asText?.set(HTML_FORMAT, toDraggedHtml(html))
    const asFiles = files.length > 0 ? toClipboardContents({ files }) : null
    let reception: Promise<DropReception> | undefined
    try {
      await this.#lastReception
      const { scaleFactor } = this.#screen.displays()[0]!
      const picture = wholePixels(outlineOf(content.picture, scaleFactor))
      const point = await drag.released(asText ?? asFiles ?? new Map(), picture)
      if (!point) return null
      reception = receive(drag, point, content, { asText, asFiles }).finally(() => drag.end())
      this.#lastReception = reception.catch(() => {})
      return { point, reception }
    } finally {
      if (!reception) drag.end()
    }
  }
}

/**
 * Encodes HTML for a drop. Some browsers read dropped HTML only as UTF-16, unlike pasted HTML. Others
 * recognise UTF-16 by the mark at the beginning.
 */
function toDraggedHtml(html: string): Uint8Array {
  return Buffer.from(`\ufeff${html}`, 'utf16le')
}

async function receive(
  drag: Drag,
  point: DropPoint,
  { mayDropText, mayDropFilesAlone }: DraggedContent,
  { asText, asFiles }: Record<'asText' | 'asFiles', ClipboardContents | null>,
): Promise<DropReception> {
  if (asText && asFiles) {
    if ((await drag.isAccepted(point)) !== false) return 'to-be-pasted'
    if (!(await mayDropFilesAlone(point))) return 'refused'
  } else if (asText && !(await mayDropText(point))) return 'to-be-pasted'
  const isTaken = await drag.drop(point, asFiles ?? asText ?? new Map())
  if (isTaken === null && asText) return 'to-be-pasted'
  return isTaken ? 'taken' : 'refused'
}
