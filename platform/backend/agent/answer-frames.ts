// Servers differ in where they put a model's thoughts and in how they number its tool calls. This file
// converts their answers into the one form that the application reads.
import { randomUUID } from 'node:crypto'
import { z } from 'zod'

const text = z.string().nullish()
const callSchema = z.looseObject({ index: z.number().default(0), id: text })
const choiceSchema = z.looseObject({
  finish_reason: text,
  delta: z.looseObject({ content: text, reasoning: text, tool_calls: z.array(callSchema).nullish() }),
})
const frameSchema = z.looseObject({ choices: z.tuple([choiceSchema]) })

/** Converts the frames of one model answer for the application. They have to be passed in their order. */
export class AnswerFrames {
  private readonly words = new ThoughtsAndText()
  private readonly callIds: string[] = []
  /**
   * Position of the latest tool call under each number that the model's server gives. Later pieces of a tool
   * call may have only this number and no id.
   */
  private readonly callUnder = new Map<number, number>()

  take(data: string): string | object {
    const { success, data: frame } = frameSchema.safeParse(parseJson(data))
    if (!success) return data
    const [choice] = frame.choices
    const { delta, finish_reason } = choice
    const { content, reasoning, tool_calls, ...rest } = delta
    const words = this.words.split(content ?? '', Boolean(finish_reason))
    const thoughts = (reasoning ?? '') + words.thoughts
    const ours = {
      ...rest,
      ...(thoughts && { reasoning_content: thoughts }),
      ...(words.text && { content: words.text }),
      ...(tool_calls && { tool_calls: tool_calls.map(call => this.count(call)) }),
    }
    return { ...frame, choices: [{ ...choice, delta: ours }] }
  }

  private count({ index, id, ...call }: z.infer<typeof callSchema>): object {
    const known = id ? this.callIds.indexOf(id) : (this.callUnder.get(index) ?? -1)
    if (known >= 0) return { index: known, ...call }
    const newId = id || randomUUID()
    const place = this.callIds.push(newId) - 1
    this.callUnder.set(index, place)
    return { index: place, id: newId, ...call }
  }
}

/** Parses a frame of the model's answer. `null` for the last frame, which isn't JSON. */
function parseJson(data: string): unknown {
  try {
    return JSON.parse(data)
  } catch {
    return null
  }
}

const BEGIN = '<think>'
const END = '</think>'

/** Separates an answer's text from the thoughts in `<think>` tags at its beginning. */
class ThoughtsAndText {
  private place: 'beginning' | 'thoughts' | 'text' = 'beginning'
  /** The end of the answer so far. It is held back, because a `<think>` or `</think>` tag may begin in it. */
  private held = ''

  split(words: string, isLast: boolean): { thoughts: string; text: string } {
    const all = this.held + words
    this.held = ''
    if (this.place === 'text') return { thoughts: '', text: all }
    if (this.place === 'thoughts') {
      const end = all.indexOf(END)
      if (end >= 0) {
        this.place = 'beginning'
        const { thoughts, text } = this.split(all.slice(end + END.length), isLast)
        return { thoughts: all.slice(0, end) + thoughts, text }
      }
      if (!isLast) this.held = all.slice(1 - END.length)
      return { thoughts: all.slice(0, all.length - this.held.length), text: '' }
    }
    const begun = all.trimStart()
    if (begun.startsWith(BEGIN)) {
      this.place = 'thoughts'
      return this.split(begun.slice(BEGIN.length), isLast)
    }
    if (!isLast && BEGIN.startsWith(begun)) {
      this.held = begun
      return { thoughts: '', text: '' }
    }
    this.place = 'text'
    return { thoughts: '', text: begun }
  }
}
