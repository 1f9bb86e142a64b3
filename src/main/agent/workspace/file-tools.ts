import { mkdir, readdir } from 'node:fs/promises'
import path from 'node:path'
import { Mutex } from 'async-mutex'
import { z } from 'zod'
import type { AgentTool } from '../tools/tool'
import { readTextFile, writeTextFile } from './text-file'
import { pathSchema, resolveWorkspacePath } from './workspace-path'

const MAX_LINES = 2000
const MAX_LENGTH = 50_000
const MAX_ENTRIES = 500

const readSchema = z.strictObject({
  path: pathSchema,
  offset: z.int().min(1).optional().describe('First line, from 1'),
  limit: z.int().min(1).max(MAX_LINES).optional().describe('Number of lines'),
})
const lsSchema = z.strictObject({ path: pathSchema.optional() })
const editSchema = z.strictObject({
  path: pathSchema,
  oldText: z.string().min(1),
  newText: z.string(),
  replaceAll: z.boolean().optional(),
})
const writeSchema = z.strictObject({ path: pathSchema, content: z.string() })

export function createFileTools(folder: string) {
  // Agents may change one file at the same time.
  const changes = new Mutex()

  const read: AgentTool<z.infer<typeof readSchema>> = {
    name: 'read',
    label: '读取文件',
    description: `Read a text file of the user's computer, up to ${MAX_LINES} lines at a time.`,
    parameters: readSchema,
    executionMode: 'parallel',
    async execute({ path: given, offset = 1, limit = MAX_LINES }) {
      const text = await readTextFile(resolveWorkspacePath(folder, given))
      const lines = text.split(/\r?\n/)
      const end = offset - 1 + limit
      const part = lines.slice(offset - 1, end).join('\n')
      if (part.length > MAX_LENGTH) {
        return `${part.slice(0, MAX_LENGTH)}\n[Cut off after ${MAX_LENGTH} characters: read fewer lines.]`
      }
      return end < lines.length
        ? `${part}\n[${lines.length - end} more lines: go on with offset ${end + 1}.]`
        : part
    },
  }

  const ls: AgentTool<z.infer<typeof lsSchema>> = {
    name: 'ls',
    label: '列出文件',
    description: "List a folder of the user's computer. Names of folders end with a slash.",
    parameters: lsSchema,
    executionMode: 'parallel',
    async execute({ path: given }) {
      const entries = await readdir(resolveWorkspacePath(folder, given), { withFileTypes: true })
      const names = entries.map(entry => (entry.isDirectory() ? `${entry.name}/` : entry.name)).sort()
      const rest = names.length - MAX_ENTRIES
      if (rest > 0) names.splice(MAX_ENTRIES, rest, `[${rest} more]`)
      return names.join('\n') || '[The folder is empty.]'
    },
  }

  const edit: AgentTool<z.infer<typeof editSchema>> = {
    name: 'edit',
    label: '编辑文件',
    description:
      'Replace text in a file. oldText must be exactly what stands there, and stand there once unless replaceAll is set.',
    parameters: editSchema,
    execute: ({ path: given, oldText, newText, replaceAll = false }) =>
      changes.runExclusive(async () => {
        const filePath = resolveWorkspacePath(folder, given)
        const text = await readTextFile(filePath)
        // The model sees and writes plain line ends.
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
  }

  const write: AgentTool<z.infer<typeof writeSchema>> = {
    name: 'write',
    label: '写入文件',
    description: 'Write a whole text file. It replaces the one that is there, and missing folders are made.',
    parameters: writeSchema,
    execute: ({ path: given, content }) =>
      changes.runExclusive(async () => {
        const filePath = resolveWorkspacePath(folder, given)
        await mkdir(path.dirname(filePath), { recursive: true })
        await writeTextFile(filePath, content)
        return `Wrote ${filePath}`
      }),
  }

  return { read, ls, edit, write }
}
