import { Mutex } from 'async-mutex'
import { z } from 'zod'
import {
  type AgentMemory,
  type AgentMemoryUpdate,
  agentMemorySchema,
  type StyleProfile,
  type StyleProfileUpdate,
  styleProfileSchema,
} from '#shared/agent/records'
import { JsonFileStore } from '../../base/json-file-store'
import type { AgentMemoryApi } from '../tools/environment'

const personalizationSchema = z.object({
  version: z.literal(1).default(1),
  memory: agentMemorySchema.prefault({}),
  styleProfile: styleProfileSchema.prefault({}),
})
type Personalization = z.output<typeof personalizationSchema>

/**
 * Stores the memory and the style profile for the user's own model in a file on this computer. Only the
 * provider of that model gets them.
 */
export class ByokPersonalizationStore implements AgentMemoryApi {
  readonly #file: JsonFileStore<Personalization>
  readonly #now: () => string
  /** Changes the memory and the style profile one after another, so that no change overwrites another. */
  readonly #changes = new Mutex()

  constructor(filePath: string, now: () => string) {
    this.#file = new JsonFileStore(filePath, personalizationSchema, personalizationSchema.parse({}))
    this.#now = now
  }

  async read(): Promise<Pick<Personalization, 'memory' | 'styleProfile'>> {
    const { memory, styleProfile } = await this.#file.read()
    return { memory, styleProfile }
  }

  async get(): Promise<AgentMemory> {
    return (await this.read()).memory
  }

  put({ memory, isEnabled }: AgentMemoryUpdate): Promise<AgentMemory> {
    return this.#replace('memory', { memory, isEnabled, updatedAt: this.#now() })
  }

  delete(): Promise<AgentMemory> {
    return this.#replace('memory', agentMemorySchema.parse({}))
  }

  async getStyleProfile(): Promise<StyleProfile> {
    return (await this.read()).styleProfile
  }

  putStyleProfile(update: StyleProfileUpdate): Promise<StyleProfile> {
    // Clear the summary of the style, which describes the old profile.
    return this.#replace('styleProfile', { ...update, styleSummary: '', updatedAt: this.#now() })
  }

  #replace<Member extends 'memory' | 'styleProfile'>(
    member: Member,
    value: Personalization[Member],
  ): Promise<Personalization[Member]> {
    return this.#changes.runExclusive(async () => {
      await this.#file.write({ ...(await this.#file.read()), [member]: value })
      return value
    })
  }
}
