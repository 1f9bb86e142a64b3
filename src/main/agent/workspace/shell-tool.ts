import { z } from 'zod'
import { atMostEvery } from '../../base/at-most-every'
import { mt } from '../../base/language'
import { withinTime } from '../../base/within-time'
import { type AgentToolDefinition, defineTool } from '../tools/tool'
import { runProgram } from './run-program'

const DEFAULT_SECONDS = 120
const MAX_SECONDS = 600
/** If the application was killed, the `timeout` program ends a command this long after its time limit. */
const EXTRA_SECONDS = 10
const MAX_OUTPUT_LENGTH = 30_000
const UPDATE_MS = 500

export function shellTool(folder: string): AgentToolDefinition {
  return defineTool({
    description:
      'Run a command with bash in the home folder and return what it prints. Nobody can type into it. Of long output only the end is returned. Redirect the output of what is to go on running.',
    parameters: z.strictObject({
      command: z.string().min(1),
      timeout: z
        .int()
        .min(1)
        .max(MAX_SECONDS)
        .optional()
        .describe(`Seconds, ${DEFAULT_SECONDS} unless given`),
    }),
    describe: ({ command }) => ({
      question: mt('运行这条命令吗？'),
      details: command,
      scope: mt('任何命令'),
    }),
    async execute({ command, timeout = DEFAULT_SECONDS }, { signal, onUpdate }) {
      let output = ''
      let isCut = false
      const read = () => (isCut ? `[Earlier output was left out.]\n${output}` : output).trimEnd()
      const isTimeForUpdate = atMostEvery(UPDATE_MS)
      const onOutput = (text: string) => {
        output += text
        if (output.length > MAX_OUTPUT_LENGTH) {
          output = output.slice(-MAX_OUTPUT_LENGTH)
          isCut = true
        }
        if (isTimeForUpdate()) onUpdate?.(read())
      }

      const ending = await withinTime(timeout * 1000, signal, async end => {
        const limit = ['--kill-after=1', String(timeout + EXTRA_SECONDS)]
        const code = await runProgram('timeout', [...limit, 'bash', '-c', '--', command], {
          cwd: folder,
          signal: end,
          onOutput,
        })
        if (end.aborted) return `Ended after ${timeout} seconds`
        return code === 0 ? null : `Exit code ${code}`
      })
      signal.throwIfAborted()
      if (ending) throw new Error(`${read()}\n[${ending}]`.trimStart())
      return read() || '[No output]'
    },
  })
}
