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
  Error.prepareStackTrace = (error, frames) => {
    const programs = new Map<string, string[]>()
    const places = frames.map(frame => {
      const file = frame.getFileName() ?? ''
      const line = frame.getLineNumber() ?? 0
      const position = `${file}:${line}:${frame.getColumnNumber()}`
      return `\n    at ${String(frame).replace(position, sourceOf(programs, file, line) ?? position)}`
    })
    return error + places.join('')
  }
}

function sourceOf(programs: Map<string, string[]>, file: string, line: number): string | undefined {
  if (!file.startsWith('file:')) return undefined
  try {
    const lines = programs.get(file) ?? readFileSync(fileURLToPath(file), 'utf8').split('\n')
    programs.set(file, lines)
    return lines
      .slice(0, line)
      .findLast(text => SOURCE_NAME.test(text))
      ?.slice(3)
  } catch {
    // The system has replaced the program meanwhile.
    return undefined
  }
}
