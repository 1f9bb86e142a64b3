/*
 * Lets the model read the agent's memory and append single entries to it. The memory is one text
 * with a bullet line per addition, so an entry is first flattened to one line, then compared with
 * the stored lines and written back with the whole text.
 */
import { Mutex } from 'async-mutex'
import { z } from 'zod'
import { type AgentMemory, agentMemoryUpdateSchema } from '#shared/agent/records'
import { mt } from '../../base/language'
import type { AgentMemoryApi, AgentToolEnvironment } from './environment'
import { defineTool } from './tool'
import { withToolTimeout } from './tool-time'

const LONGEST_ENTRY = 500

/** Adding to the agent's memory rewrites all of it, so additions run one after another and none is lost. */
const additions = new Mutex()

export function memoryTools({ memoryApi }: AgentToolEnvironment) {
  return {
    read_memory: defineTool({
      description: 'Read durable Nuvra Agent memory about stable preferences and long-running context.',
      parameters: z.strictObject({}),
      execute: (_, { signal }) => withToolTimeout('read_memory', signal, signal => memoryApi.get({ signal })),
    }),
    remember_context: defineTool({
      description:
        'Append one durable memory. Store stable preferences/project facts, never secrets, credentials, or one-off tasks.',
      parameters: z.strictObject({ memory: z.string().max(LONGEST_ENTRY) }),
      async describe({ memory }) {
        // Nothing aborts this controller; it only supplies the signal that withToolTimeout takes.
        const { signal } = new AbortController()
        const stored = await withToolTimeout('remember_context', signal, signal => memoryApi.get({ signal }))
        // No question is needed if memory is off or already holds the entry.
        if (reasonToForget(stored, asEntry(memory))) return null
        return {
          question: mt('记住这句话吗？'),
          about: mt('以后的每次对话都会用到。'),
          details: memory,
          scope: mt('记住任何内容'),
        }
      },
      async execute({ memory }, { signal }) {
        const entry = asEntry(memory)
        if (!entry) throw new Error('remember_context requires a memory entry')
        // The timeout starts inside the lock, so waiting for earlier additions doesn't use it up.
        return additions.runExclusive(() =>
          withToolTimeout('remember_context', signal, signal => remember(memoryApi, entry, signal)),
        )
      },
    }),
  }
}

async function remember(memoryApi: AgentMemoryApi, entry: string, signal: AbortSignal) {
  const before = await memoryApi.get({ signal })
  signal.throwIfAborted()
  // Checked again under the lock, since the memory may have changed after describe read it.
  const reason = reasonToForget(before, entry)
  if (reason === 'memory_disabled') return { ok: false, reason }
  if (reason) return { ok: true, stored: false, reason }
  const { memory, isEnabled } = before
  // The outer trim drops the line break when memory is empty: "" and "Likes tea" give "- Likes
  // tea".
  const extended = { memory: `${memory.trim()}\n- ${entry}`.trim(), isEnabled }
  // Checked before put, so a rejected text leaves the stored memory as it was.
  if (!agentMemoryUpdateSchema.safeParse(extended).success) {
    throw new Error('Memory is full; prune older memories first')
  }
  const stored = await memoryApi.put(extended, { signal })
  return { ok: true, stored: true, memory: stored.memory }
}

const asEntry = (text: string) => text.replace(/\s+/g, ' ').trim()

/**
 * Ignores case and the bullet: "* likes TEA" matches "Likes tea", but a line that merely contains
 * the entry doesn't.
 */
function reasonToForget({ memory, isEnabled }: AgentMemory, entry: string) {
  if (!isEnabled) return 'memory_disabled'
  const isPresent = memory.split('\n').some(line => withoutBullet(line).toLowerCase() === entry.toLowerCase())
  return isPresent ? 'already_present' : null
}

const withoutBullet = (line: string) => line.trim().replace(/^[-*]\s*/, '')
