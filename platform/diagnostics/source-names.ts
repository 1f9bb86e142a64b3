import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/** The build puts it above the code of each file that goes into a program. */
const SOURCE_NAME = /^\/\/ (\S+\.\w+)$/

/**
 * Has errors name the files that we write instead of the program that the build makes of them. Maps would tell the line as
 * well, but take long to read: only developers have them.
 */
export function nameSources(): void {
  if (process.sourceMapsEnabled) return
  const programs = new Map<string, Source[]>()
  Error.prepareStackTrace = (error, frames) => {
    const places = frames.map(frame => {
      const file = frame.getFileName() ?? ''
      const line = frame.getLineNumber() ?? 0
      const position = `${file}:${line}:${frame.getColumnNumber()}`
      return `\n    at ${String(frame).replace(position, sourceOf(programs, file, line) ?? position)}`
    })
    return error + places.join('')
  }
}

interface Source {
  name: string
  /** In the program. */
  line: number
}

/** Each program is read once: an error can come a hundred times a second. */
function sourceOf(programs: Map<string, Source[]>, file: string, line: number): string | undefined {
  if (!file.startsWith('file:')) return undefined
  const sources = programs.get(file) ?? sourcesIn(file)
  programs.set(file, sources)
  return sources.findLast(source => source.line < line)?.name
}

function sourcesIn(file: string): Source[] {
  try {
    const lines = readFileSync(fileURLToPath(file), 'utf8').split('\n')
    return lines.flatMap((text, index) => {
      const [, name] = SOURCE_NAME.exec(text) ?? []
      return name ? [{ name, line: index + 1 }] : []
    })
  } catch {
    // The system has replaced the program meanwhile.
    return []
  }
}
