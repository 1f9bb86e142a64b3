// Turns the input and output of a tool into text that users can read. Records contain most of them as JSON,
// cut off when it is long, so that `JSON.parse` would fail.
import { WORKSPACE_TOOL_NAMES } from '#shared/agent/tool-names'
import { htmlToText } from '#shared/text/html-to-text'
import type { ToolItem } from '../chat/turns'
import { toolStep } from './tool-steps'

/** Matches a part of a JSON text: a member with a text, number or boolean, or the beginning of an object. */
const PART = /"([^"\\]+)":(?:"((?:[^"\\\p{Cc}]|\\["\\/bfnrt]|\\u[\da-f]{4})*)|([^",{}[\]]+))|\{/giu
/** Names of JSON members that the user doesn't see, since they mean something only to the agent. */
const IS_INTERNAL = /^(id|ok|html|version|ifUnmodifiedSince|hint|isEnabled|noteCount|\w+(Id|At))$/

interface Member {
  name: string
  text: string
}

/** The members in a JSON text, in their order. `null` stands for the beginning of an object. */
function membersOf(json: string): (Member | null)[] {
  return [...json.matchAll(PART)].map(([, name, text, other = '']) => {
    if (name === undefined) return null
    return { name, text: text === undefined ? other : (JSON.parse(`"${text}"`) as string) }
  })
}

/** What a step was about, such as the words that the agent searched for. */
export function subjectOf({ toolName, command = '', stdoutPreview = '' }: ToolItem): string | undefined {
  const members = [...membersOf(command), ...membersOf(stdoutPreview)]
  return toolStep(toolName)
    .about?.map(wanted => members.find(member => member?.name === wanted)?.text.trim())
    .find(Boolean)
}

/** The input and the output of a step, as text for the user. */
export function detailOf(item: ToolItem): string {
  const { toolName, status, command = '', stdoutPreview = '', stderrPreview } = item
  const isOfFiles = (WORKSPACE_TOOL_NAMES as readonly string[]).includes(toolName)
  const output = isOfFiles || status === 'failed' ? stdoutPreview : readableJson(stdoutPreview)
  // Contents of files are shown as they are. Notes are HTML, which is converted to plain text.
  const input = readableJson(command, isOfFiles ? undefined : htmlToText)
  return [input, output, stderrPreview].filter(Boolean).join('\n\n')
}

function readableJson(json: string, read = (text: string) => text): string {
  const members = membersOf(json).filter(member => !member || (member.text && !IS_INTERNAL.test(member.name)))
  const [only, ...others] = members.filter(member => member !== null)
  if (!only) return json.startsWith('{') ? '' : json
  if (others.length === 0) return read(only.text)
  return members
    .map(member => (member ? `${member.name}: ${read(member.text)}` : ''))
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
