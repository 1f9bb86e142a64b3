import path from 'node:path'
import { z } from 'zod'
import { withinTime } from '../../base/within-time'
import { defineTool } from '../tools/tool'
import { runProgram } from './run-program'
import { pathSchema, resolveWorkspacePath } from './workspace-path'

const SEARCH_MS = 30_000
const MAX_LINES = 500
const MAX_LINE_LENGTH = 500
const MAX_OUTPUT_LENGTH = MAX_LINES * MAX_LINE_LENGTH
/**
 * Folders with thousands of files that belong to programs. A search skips them, except the one in which it
 * begins.
 */
const LEFT_OUT = ['.git', 'node_modules', '.cache']
const leftOutOf = (place: string) => LEFT_OUT.filter(name => name !== path.basename(place))

// The searches run `find` and `grep` of the system, which are fast, don't block the main thread and can be
// ended.
export function searchTools(folder: string) {
  return {
    find: defineTool({
      description:
        'Find files and folders by name, in a folder and all below it. Letter case does not matter.',
      parameters: z.strictObject({
        name: z.string().min(1).describe('With wildcards, for example "*invoice*.pdf"'),
        path: pathSchema.optional(),
      }),
      executionMode: 'parallel',
      execute({ name, path: given }, { signal }) {
        const place = resolveWorkspacePath(folder, given)
        const leftOut = leftOutOf(place).flatMap(one => ['-name', one, '-prune', '-o'])
        const conditions = ['-mindepth', '1', ...leftOut, '-iname', name, '-print']
        return search('find', ['-H', place, ...conditions], folder, signal)
      },
    }),

    grep: defineTool({
      description:
        'Search the contents of text files in a folder and all below it. Gives path, line number and line.',
      parameters: z.strictObject({
        pattern: z.string().min(1).describe('Extended regular expression'),
        path: pathSchema.optional(),
        include: z.string().min(1).optional().describe('Only files of this name, for example "*.md"'),
        ignoreCase: z.boolean().optional(),
      }),
      executionMode: 'parallel',
      execute({ pattern, path: given, include, ignoreCase }, { signal }) {
        const place = resolveWorkspacePath(folder, given)
        const options = [
          '-rnIsHE',
          ...leftOutOf(place).map(one => `--exclude-dir=${one}`),
          ...(include ? [`--include=${include}`] : []),
          ...(ignoreCase ? ['-i'] : []),
        ]
        return search('grep', [...options, '-e', pattern, '--', place], folder, signal)
      },
    }),
  }
}

async function search(program: string, args: string[], cwd: string, signal: AbortSignal): Promise<string> {
  const enough = new AbortController()
  const text = { stdout: '', stderr: '' }
  const isOutOfTime = await withinTime(SEARCH_MS, signal, async end => {
    end.addEventListener('abort', () => enough.abort())
    await runProgram(program, args, {
      cwd,
      signal: enough.signal,
      onOutput(part, stream) {
        text[stream] += part
        if (text.stdout.length > MAX_OUTPUT_LENGTH) enough.abort()
      },
    })
    return end.aborted
  })
  signal.throwIfAborted()

  const lines = text.stdout.split('\n').filter(Boolean)
  if (lines.length === 0 && text.stderr) throw new Error(text.stderr.trim())
  const found = lines.slice(0, MAX_LINES).map(line => line.slice(0, MAX_LINE_LENGTH))
  const isCut = lines.length > found.length || enough.signal.aborted
  if (isOutOfTime) found.push('[It took too long, and not all was searched: search a smaller folder.]')
  else if (isCut) found.push('[There is more: search more narrowly.]')
  return found.join('\n') || '[Nothing found]'
}
