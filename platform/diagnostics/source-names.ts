import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/** Matches the file name that the build puts as a comment above each source file's code in a bundle. */
const SOURCE_NAME = /^\/\/ (\S+\.\w+)$/

/**
 * Makes the stack traces of errors name source files instead of the bundle that the build makes of them.
 * Source maps would also give the line, but take long to read: only developers have them.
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
  /** Line of the bundle at which the code of this source file begins. */
  line: number
}

/**
 * Finds the source file that a line of a bundle comes from. Each bundle is read only once, since an error can
 * repeat a hundred times a second.
 */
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
    // Name no source files if an update has replaced the bundle while the program was running.
    return []
  }
}
