import type { Windows } from '#desktop/contract'
import { escapeHtml } from '#shared/escape-html'
import { endsWithin } from '../../base/ends-within'
import { PDF_STYLE } from './pdf-style'

/** Time until a note is printed without the pictures that haven't loaded from the web. */
const PICTURES_PATIENCE_MS = 20_000

/** Allows a note's pictures and inline styles. Scripts and everything else that it could load are blocked. */
const POLICY = `default-src 'none'; style-src 'unsafe-inline'; img-src http: https: nuv-note-attachment:; base-uri 'none'; form-action 'none'`

export interface PrintedNote {
  /** Title of the note, which PDF readers show in their title bar. */
  title: string
  html: string
}

/** Prints a note to a PDF in a hidden window that doesn't take the focus. */
export async function printPdf(windows: Pick<Windows, 'create'>, note: PrintedNote): Promise<Uint8Array> {
  const window = windows.create({ width: 800, height: 600, show: false, page: {} })
  window.page.onNavigation(event => event.preventDefault())
  try {
    await endsWithin(PICTURES_PATIENCE_MS, window.page.setContent(pdfPage(note)))
    return await window.page.printToPdf()
  } finally {
    window.destroy()
  }
}

function pdfPage({ title, html }: PrintedNote): string {
  return `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${POLICY}">
<title>${escapeHtml(title)}</title>
<style>${PDF_STYLE}</style>
</head>
<body>
${html}
</body>
</html>`
}
