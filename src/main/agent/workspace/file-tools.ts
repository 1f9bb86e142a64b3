import { existsSync } from 'node:fs'
import { mkdir, readdir } from 'node:fs/promises'
import path from 'node:path'
import { Mutex } from 'async-mutex'
import { z } from 'zod'
import { mt } from '../../base/language'
import { defineTool } from '../tools/tool'
import { readTextFile, writeTextFile } from './text-file'
import { pathSchema, resolveWorkspacePath, shownPlace } from './workspace-path'

const MAX_LINES = 2000
const MAX_LENGTH = 50_000
const MAX_ENTRIES = 500

export function fileTools(folder: string) {
  // Changes files one after another, since several agents may change the same file.
  const changes = new Mutex()

  return {
    read: defineTool({
      description: `Read a text file of the user's computer, up to ${MAX_LINES} lines at a time.`,
      parameters: z.strictObject({
        path: pathSchema,
        offset: z.int().min(1).optional().describe('First line, from 1'),
        limit: z.int().min(1).max(MAX_LINES).optional().describe('Number of lines'),
      }),
      executionMode: 'parallel',
      async execute({ path: given, offset = 1, limit = MAX_LINES }) {
        const lines = (await readTextFile(resolveWorkspacePath(folder, given))).split(/\r?\n/)
        const end = offset - 1 + limit
        const text = lines.slice(offset - 1, end).join('\n')
        if (text.length > MAX_LENGTH) {
          return `${text.slice(0, MAX_LENGTH)}\n[Cut off after ${MAX_LENGTH} characters: read fewer lines.]`
        }
        const rest = lines.length - end
        return rest > 0 ? `${text}\n[${rest} more lines: go on with offset ${end + 1}.]` : text
      },
    }),

    ls: defineTool({
      description: "List a folder of the user's computer. Names of folders end with a slash.",
      parameters: z.strictObject({ path: pathSchema.optional() }),
      executionMode: 'parallel',
      async execute({ path: given }) {
        const entries = await readdir(resolveWorkspacePath(folder, given), { withFileTypes: true })
        const names = entries.map(entry => (entry.isDirectory() ? `${entry.name}/` : entry.name)).sort()
        const rest = names.length - MAX_ENTRIES
        if (rest > 0) names.splice(MAX_ENTRIES, rest, `[${rest} more]`)
        return names.join('\n') || '[The folder is empty.]'
      },
    }),

    edit: defineTool({
      description:
        'Replace text in a file. oldText must be exactly what stands there, and stand there once unless replaceAll is set.',
      parameters: z.strictObject({
        path: pathSchema,
        oldText: z.string().min(1),
        newText: z.string(),
        replaceAll: z.boolean().optional(),
      }),
      describe: async ({ path: given, oldText, newText, replaceAll }) => ({
        question: replaceAll ? mt('把文件里的每一处都这样改吗？') : mt('修改这个文件吗？'),
        about: await shownPlace(resolveWorkspacePath(folder, given)),
        details: [...linesOf('- ', oldText), ...linesOf('+ ', newText)].join('\n'),
        scope: mt('修改任何文件'),
      }),
      execute: ({ path: given, oldText, newText, replaceAll = false }) =>
        changes.runExclusive(async () => {
          const filePath = resolveWorkspacePath(folder, given)
          const text = await readTextFile(filePath)
          // Use "\r\n" if the file does, since the model sees and writes "\n".
          const asInFile = (part: string) => (text.includes('\r\n') ? part.replace(/\r?\n/g, '\r\n') : part)
          const parts = text.split(asInFile(oldText))
          const count = parts.length - 1
          if (count === 0) throw new Error('oldText does not stand in the file: read it again.')
          if (count > 1 && !replaceAll) {
            throw new Error(`oldText stands in the file ${count} times: take in more of what is around it.`)
          }
          await writeTextFile(filePath, parts.join(asInFile(newText)))
          return `Replaced ${count} in ${filePath}`
        }),
    }),

    write: defineTool({
      description:
        'Write a whole text file. It replaces the one that is there, and missing folders are made.',
      parameters: z.strictObject({ path: pathSchema, content: z.string() }),
      async describe({ path: given, content }) {
        const filePath = resolveWorkspacePath(folder, given)
        return {
          question: existsSync(filePath) ? mt('替换这个文件的全部内容吗？') : mt('新建这个文件吗？'),
          about: await shownPlace(filePath),
          details: content,
          scope: mt('写入任何文件'),
        }
      },
      execute: ({ path: given, content }) =>
        changes.runExclusive(async () => {
          const filePath = resolveWorkspacePath(folder, given)
          await mkdir(path.dirname(filePath), { recursive: true })
          await writeTextFile(filePath, content)
          return `Wrote ${filePath}`
        }),
    }),
  }
}

const linesOf = (sign: string, text: string) => text.split('\n').map(line => sign + line)
