/**
 * Removes the Markdown syntax from an answer, but not the characters in "10-12", "C#" or "a_b", which are
 * part of the text.
 */
export function stripMarkdownForPoster(markdown: string): string {
  return markdown
    .replace(/```[a-z]*([\s\S]*?)```/gi, '$1')
    .replace(/!\[[^\]]*\]\([^)]*\)/g, '')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/^[ \t]*[*_~`>#|:-][*_~`>#|: -]*$/gm, '')
    .replace(/^[ \t]*\|[ \t]*|[ \t]*\|[ \t]*$/gm, '')
    .replace(/^[ \t]*(?:[*>#-]+[ \t]+)+/gm, '')
    .replace(/\*{2,}|_{2,}|~{2,}|`+/g, '')
    .replace(/(?<!\w)([*_])(?=\S)([^*_\n]*\S)\1(?!\w)/g, '$2')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

const MOST_LINES = 24

/**
 * Breaks a text into lines of at most `width` pixels, and shortens it after MOST_LINES. A Latin word after a
 * space or a Chinese character is broken only when it is longer than a line.
 */
export function wrapPosterLines(
  drawing: Pick<CanvasRenderingContext2D, 'measureText'>,
  text: string,
  width: number,
): string[] {
  const lines: string[] = []
  for (const paragraph of text.split(/\n+/)) {
    let line = ''
    for (const character of paragraph.trim()) {
      if (line && drawing.measureText(line + character).width > width) {
        const begunWord = /[\p{Script=Latin}\p{N}]/u.test(character) ? wordAtEnd(line) : ''
        lines.push(line.slice(0, line.length - begunWord.length).trimEnd())
        line = begunWord
        if (lines.length === MOST_LINES) return shortened(lines)
      }
      line = line ? line + character : character.trim()
    }
    if (line) lines.push(line)
    if (lines.length === MOST_LINES) return shortened(lines)
  }
  return lines
}

/** The Latin word or number that a line break would cut. Empty when it fills the whole line. */
function wordAtEnd(line: string): string {
  return line.match(/(?<=[\s\p{Ideographic}，。、；：！？）])[\p{Script=Latin}\p{N}\p{Pd}'’.]+$/u)?.[0] ?? ''
}

function shortened(lines: string[]): string[] {
  return lines.with(-1, `${lines.at(-1)!.replace(/[，。,.!?！？、；;：:]+$/, '')}…`)
}
