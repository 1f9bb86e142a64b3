/*
 * Runs whole turns of `AgentRuntimeHost` against a scripted model instead of a real one. `host`
 * builds a runtime, a default request and a log of callback events. Each script sees only the
 * prompt of the current request, so it tells the main agent from sub-agents and the first round
 * from later ones by the last user text, the latest tool results or a counter outside it. Many
 * scripts return what they were sent as their answer, so a check of `finalText` also checks what
 * the model was given.
 */
import type { LanguageModelV3Prompt } from '@ai-sdk/provider'
import { afterEach, expect, test, vi } from 'vitest'
import { z } from 'zod'
import type { AgentTool, Delegate } from '../tools/tool'
import { AgentRuntimeHost } from './runtime-host'
import { type ScriptedAnswer, scriptedModel } from './testing/scripted-model'
import { type AgentTurnRequest, NuvVantuRuntimeError } from './turn'

// Runs even when a test fails halfway. Otherwise fake timers would stay on, and later tests that
// wait for a real `setTimeout` would hang.
afterEach(() => vi.useRealTimers())

type Script = (prompt: LanguageModelV3Prompt, signal: AbortSignal) => ScriptedAnswer | Promise<ScriptedAnswer>

/** A runtime whose model follows the script, and whose agents have these tools and `delegate_task`. */
function host(script: Script, tools: AgentTool[] = []) {
  const runtime = new AgentRuntimeHost({
    // One script serves the main agent and its sub-agents, so it has to recognise from the prompt
    // who is asking.
    createModel: () => scriptedModel(script),
    buildTools: ({ delegate }) => [...tools, delegateTool(delegate)],
    workspaceDir: '/',
  })
  // A single log for all callbacks, so that tests can check the order of events of different
  // kinds.
  const heard: string[] = []
  const controller = new AbortController()
  const request: AgentTurnRequest = {
    conversationId: 'c',
    userPrompt: 'Hello',
    priorMessages: [],
    isAttended: () => true,
    isAsking: () => false,
    signal: controller.signal,
    callbacks: {
      // Leaves out the source, so text of a sub-agent would appear here just like text of the main
      // agent. The test with 'unheard' depends on that.
      onTextDelta: text => heard.push(`says ${text}`),
      onReasoningDelta: text => heard.push(`thinks ${text}`),
      onToolRoundComplete: ({ name }) => heard.push(`${name} asks for tools`),
      onToolStart: ({ toolName, source }) => heard.push(`${source.name} starts ${toolName}`),
      onToolUpdate: ({ partialText }) => heard.push(`so far ${partialText}`),
      onToolEnd: ({ resultText, isError }) => heard.push(`${isError ? 'failed' : 'got'} ${resultText}`),
    },
    modelRoute: { kind: 'nuv' },
    promptVariables: {} as AgentTurnRequest['promptVariables'],
    tools: {} as AgentTurnRequest['tools'],
    guardTools: tools => [...tools],
  }
  // Without overrides, all runs of a host share conversation 'c' and one signal. A second run
  // during the first is therefore busy, and a run after `stop` needs a signal of its own.
  const run = (more: Partial<AgentTurnRequest> = {}) => runtime.runTurn({ ...request, ...more })
  return { runtime, run, heard, stop: () => controller.abort() }
}

/**
 * The loose schema accepts any object, so a test states a schema only where validation matters.
 * `more` comes last in order to replace it.
 */
function aTool(name: string, execute: AgentTool['execute'], more: Partial<AgentTool> = {}): AgentTool {
  return { name, description: name, parameters: z.looseObject({}), execute, ...more }
}

/**
 * Passes on the signal of the tool call, so that an abort reaches the sub-agent. The parallel mode
 * lets neighbouring delegations overlap, which the tests of time-outs and of the concurrency limit
 * need.
 */
const delegateTool = (delegate: Delegate) =>
  aTool('delegate_task', (input, { signal }) => delegate(input as Parameters<Delegate>[0], signal), {
    executionMode: 'parallel',
  })

/** Results of the latest tool calls, as the model gets them. */
function results(prompt: LanguageModelV3Prompt): unknown[] {
  // Only the last tool message counts. An empty array means that no tool has answered yet, which
  // scripts use to recognise the first round.
  const last = prompt.findLast(({ role }) => role === 'tool')
  return last?.role === 'tool' ? last.content.map(part => part.type === 'tool-result' && part.output) : []
}

const lastUserText = (prompt: LanguageModelV3Prompt) => {
  const last = prompt.findLast(({ role }) => role === 'user')
  return last?.role === 'user' && last.content[0]?.type === 'text' ? last.content[0].text : ''
}

const untilAborted = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => {
    // An already aborted signal fires no further event, hence the check after the listener. If
    // both reject, the second call has no effect.
    signal.addEventListener('abort', () => reject(signal.reason))
    if (signal.aborted) reject(signal.reason)
  })

test('null is removed from the input of a tool, except where the tool accepts it', async () => {
  const given: unknown[] = []
  const text = z.string().optional()
  // Both objects are strict and `title` accepts a string or nothing, so `title: null` would fail
  // validation if it weren't removed first. `folder` accepts nothing but null and must keep it.
  const parameters = z.strictObject({
    notes: z.array(z.strictObject({ id: text, title: text })),
    folder: z.null(),
  })
  const move = aTool('move', async input => given.push(input), { parameters })
  const wanted = { notes: [{ id: 'a', title: null }], folder: null }
  const { run } = host(() => (given.length > 0 ? { text: 'Moved.' } : { calls: [['move', wanted]] }), [move])
  await run()
  // `toEqual` treats a missing key and an undefined one alike, so this holds whether `title` is
  // dropped or set to undefined.
  expect(given).toEqual([{ notes: [{ id: 'a' }], folder: null }])
})

test('consecutive messages of the user reach the model as one, without repeated requests', async () => {
  const { run } = host(prompt => ({ text: `${prompt.length}: ${lastUserText(prompt)}` }))
  const request = { role: 'user', content: 'Write a note' } as const
  // The note becomes a message of the user as well. Four user texts in a row, one of them a
  // duplicate, thus end up as three paragraphs of a single message, which is the '1' in the
  // answer.
  const priorMessages = [request, request, { role: 'note', content: 'It is written' }] as const
  expect(await run({ priorMessages })).toEqual({ finalText: '1: Write a note\n\nIt is written\n\nHello' })
})

test('the model thinks, calls tools, reads their results, and answers', async () => {
  const prompts: LanguageModelV3Prompt[] = []
  const weather = aTool('weather', async (_, { onUpdate }) => {
    onUpdate?.('looking')
    return { sky: 'blue' }
  })
  // A rejected tool doesn't fail the turn: its message goes to the model as an error result.
  const broken = aTool('broken', () => Promise.reject(new Error('No such note')))
  const strict = aTool('strict', async () => 'never', { parameters: z.strictObject({ id: z.string() }) })
  const { run, heard } = host(
    prompt => {
      prompts.push(prompt)
      if (prompts.length > 1) return { text: 'Blue.' }
      // None of these tools is parallel, so each call is a round of its own and the events can't
      // interleave. 'strict' gets a number as its id and 'missing' doesn't exist, so neither call
      // executes anything.
      const calls: ScriptedAnswer['calls'] = [
        ['weather', { place: 'here' }],
        ['broken', {}],
        ['strict', { id: 5 }],
        ['missing', {}],
      ]
      return { reasoning: 'hm', text: 'Let me see.', calls }
    },
    [weather, broken, strict],
  )

  const priorMessages = [
    { role: 'user', content: 'Hi' },
    { role: 'assistant', content: 'Hi!' },
  ] as const
  expect(await run({ priorMessages })).toEqual({ finalText: 'Blue.' })
  // The two invalid calls report a start and an end too, but with longer error texts, which are
  // checked below only in part.
  expect(heard.slice(0, 8)).toEqual([
    'thinks hm',
    'says Let me see.',
    'Nuv asks for tools',
    'Nuv starts weather',
    'so far looking',
    'got {"sky":"blue"}',
    'Nuv starts broken',
    'failed No such note',
  ])
  expect(prompts[0]?.map(({ role }) => role)).toEqual(['user', 'assistant', 'user'])
  expect(prompts[1]?.map(({ role }) => role)).toEqual(['user', 'assistant', 'user', 'assistant', 'tool'])
  expect(results(prompts[1]!)).toEqual([
    { type: 'text', value: '<tool_data>\n{"sky":"blue"}\n</tool_data>' },
    { type: 'error-text', value: '<tool_data>\nNo such note\n</tool_data>' },
    { type: 'error-text', value: expect.stringContaining('Invalid input for tool strict') },
    { type: 'error-text', value: expect.stringContaining("unavailable tool 'missing'") },
  ])
})

test('only consecutive calls of parallel tools run at the same time', async () => {
  const order: string[] = []
  const slow = (name: string, executionMode?: AgentTool['executionMode']) =>
    aTool(
      name,
      async () => {
        order.push(`${name} begins`)
        // The pause gives a parallel neighbour time to begin. Without it, each tool would end
        // before the next one starts, whatever its mode.
        await new Promise(resolve => setTimeout(resolve, 5))
        order.push(`${name} ends`)
      },
      { executionMode },
    )
  // Grouped as [look, peek], [change], [look]. A call can join only the latest round, so the
  // second 'look' waits for 'change'.
  const calls: ScriptedAnswer['calls'] = [
    ['look', {}],
    ['peek', {}],
    ['change', {}],
    ['look', {}],
  ]
  const { run } = host(
    prompt => (results(prompt).length > 0 ? { text: 'Done' } : { calls }),
    [slow('look', 'parallel'), slow('peek', 'parallel'), slow('change')],
  )
  await run()
  expect(order).toEqual([
    'look begins',
    'peek begins',
    'look ends',
    'peek ends',
    'change begins',
    'change ends',
    'look begins',
    'look ends',
  ])
})

test('a message that the user adds is read before the turn ends, even if it arrives during the last answer', async () => {
  const asked: string[] = []
  const { runtime, run, heard } = host(async prompt => {
    asked.push(lastUserText(prompt))
    // Added while the model is still giving what would have been the last answer. The blanks
    // around the text are trimmed, as `asked` shows below.
    if (asked.length === 1) expect(await runtime.steer('c', ' In English, please ')).toBe(true)
    return { text: `Answer ${asked.length}` }
  })
  expect(await runtime.steer('c', 'too early')).toBe(false)
  const turn = run()
  // `run` registers the turn before its first await, so the turn is already found here and the
  // blank text alone is the reason for the refusal.
  expect(await runtime.steer('c', '  ')).toBe(false)
  expect(await turn).toEqual({ finalText: 'Answer 2' })
  expect(asked).toEqual(['Hello', 'In English, please'])
  // The round is reported as complete although no tool was called: the first answer isn't the
  // final one any more.
  expect(heard).toEqual(['says Answer 1', 'Nuv asks for tools', 'says Answer 2'])
  expect(await runtime.steer('c', 'too late')).toBe(false)
})

test('a stopped turn ends when its tools have ended, and the conversation is free again', async () => {
  let started = () => {}
  const isUnderWay = new Promise<void>(resolve => {
    started = resolve
  })
  const ended: string[] = []
  const slow = aTool('slow', async (_, { signal }) => {
    started()
    // The tool outlives the abort by 20 ms, far less than the 5 seconds after which it would no
    // longer be awaited.
    await untilAborted(signal).catch(() => new Promise(resolve => setTimeout(resolve, 20)))
    ended.push('tool')
  })
  const { run, stop } = host(
    prompt => (lastUserText(prompt) === 'Hello' ? { calls: [['slow', {}]] } : { text: 'Yes' }),
    [slow],
  )
  // Writes the error code into the same array as the tool, so the order shows that the turn waited
  // for its tool.
  const turn = run().catch((error: NuvVantuRuntimeError) => ended.push(error.code))
  await isUnderWay
  await expect(run()).rejects.toMatchObject({ code: 'conversation_busy' })
  expect(await run({ conversationId: 'another', userPrompt: 'Free?' })).toEqual({ finalText: 'Yes' })

  stop()
  await turn
  expect(ended).toEqual(['tool', 'aborted'])
  // The default signal stays aborted after `stop`, and a turn with it would be rejected at once.
  const { signal } = new AbortController()
  expect(await run({ userPrompt: 'Again?', signal })).toEqual({ finalText: 'Yes' })
})

test('a turn can be stopped although one of its tools never returns', async () => {
  // Fakes only the timer functions that the give-up delay uses; everything else stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { run, stop } = host(
    () => ({ calls: [['drive', {}]] }),
    [
      aTool('drive', () => {
        // The abort starts the give-up timer synchronously, so it exists before the clock moves.
        // The 5,000 ms equal `GIVEN_UP_AFTER_MS`; with a longer delay there, this test would hang.
        stop()
        void vi.advanceTimersByTimeAsync(5_000)
        return new Promise(() => {})
      }),
    ],
  )
  await expect(run()).rejects.toMatchObject({ code: 'aborted' })
})

test('closing the runtime aborts running turns and refuses new ones', async () => {
  const { runtime, run } = host((_, signal) => {
    // Not awaited, because `dispose` itself waits for the turn that this request belongs to.
    void runtime.dispose()
    return untilAborted(signal)
  })
  // Has to come first: this run is rejected before it reaches the model, so the script hasn't
  // closed the runtime yet. The next run closes it, and the last one finds it closed.
  await expect(run({ signal: AbortSignal.abort() })).rejects.toMatchObject({ code: 'aborted' })
  await expect(run()).rejects.toMatchObject({ code: 'aborted', message: '请求已取消' })
  await expect(run()).rejects.toMatchObject({ code: 'runtime_disposed' })
})

test('an error of the model reaches the caller, and an empty answer is an error', async () => {
  const failure = new NuvVantuRuntimeError('byok_unauthorized: Wrong key', 'byok_unauthorized')
  // `toBe` demands the same object, so the error may not be wrapped or copied on its way.
  await expect(host(() => Promise.reject(failure)).run()).rejects.toBe(failure)
  await expect(host(() => ({})).run()).rejects.toMatchObject({ code: 'empty_response' })
  const onlyThinks = { reasoning: 'On the one hand' }
  await expect(host(() => onlyThinks).run()).rejects.toMatchObject({ code: 'empty_response' })
})

test('reasoning is removed from the answer, also when only its end is marked', async () => {
  const { run } = host(() => ({ text: 'They greet me.\n</think>\n\nGood morning' }))
  expect(await run()).toEqual({ finalText: 'Good morning' })
})

const look = aTool('look', async () => 'nothing')
const askedFor = (name: string): ScriptedAnswer => ({ calls: [[name, {}]] })

test('a model that calls tools again and again is told to answer, and stopped if it doesn’t', async () => {
  let rounds = 0
  const obedient = host(
    prompt => {
      rounds++
      return lastUserText(prompt).includes('No tool can run any more')
        ? { text: 'Nothing yet' }
        : askedFor('look')
    },
    [look],
  )
  expect(await obedient.run()).toEqual({ finalText: 'Nothing yet' })
  expect(rounds).toBeLessThan(100)
  // This model ignores the instruction and keeps calling tools. The turn then resolves with a
  // reason instead of rejecting.
  expect(await host(() => askedFor('look'), [look]).run()).toEqual({ finalText: '', brokenOffBy: 'steps' })
})

test('a model whose tool call was cut off is told to work in several steps', async () => {
  // The final text repeats the last user message, which shows that the advice reached the model as
  // one.
  const { run } = host(
    prompt =>
      results(prompt).length > 0 ? { text: lastUserText(prompt) } : { ...askedFor('look'), isCutOff: true },
    [look],
  )
  expect((await run()).finalText).toContain('in several steps')
})

test('while no window shows the conversation, the agent only goes on as long as it changes something', async () => {
  const asked: string[] = []
  const write = aTool('create_note', async () => 'written')
  // The delegation counts as a change because its sub-agent creates a note. The first 'look'
  // changes nothing and ends the turn, so the fifth entry is never asked for.
  const plan = ['create_note', 'delegate_task', 'create_note', 'look', 'look']
  const { run } = host(
    prompt => {
      // Requests of the sub-agent are answered here and don't use up a step of the plan.
      if (lastUserText(prompt) === 'Part')
        return results(prompt).length > 0 ? { text: 'Done' } : askedFor('create_note')
      const name = plan[asked.length]!
      asked.push(name)
      return { calls: [[name, { task: 'Part' }]] }
    },
    [look, write],
  )
  expect(await run({ isAttended: () => false })).toEqual({ finalText: '', brokenOffBy: 'closed_window' })
  expect(asked).toEqual(plan.slice(0, 4))
})

test('a model with a smaller context gets the newest messages, and a cut-off answer is marked as such', async () => {
  const full = new NuvVantuRuntimeError('context_full: Too long', 'context_full')
  // Each question has about 1,500 characters, so the 40 pairs come to over 60,000, three times the
  // larger limit below.
  const earlier = Array.from({ length: 40 }, (_, index) => [
    { role: 'user', content: `Question ${index} ${'word '.repeat(300)}` } as const,
    { role: 'assistant', content: `Answer ${index}` } as const,
  ]).flat()
  const small = (length: number) =>
    host(prompt => {
      const question = JSON.stringify(prompt)
      if (question.length > length) throw full
      return { text: question.includes('Answer 39') ? 'I know' : 'I forgot', isCutOff: true }
    })
  expect(await small(20_000).run({ priorMessages: earlier })).toEqual({
    finalText: 'I know',
    brokenOffBy: 'length',
  })
  // No prompt fits into 10 characters, so leaving out messages can't help and the model's own
  // error comes out.
  await expect(small(10).run({ priorMessages: earlier })).rejects.toBe(full)
})

test('a very long tool result is cut off', async () => {
  const talkative = aTool('talk', async () => 'x'.repeat(1_000_000))
  const { run } = host(
    prompt =>
      results(prompt).length > 0 ? { text: JSON.stringify(results(prompt)) } : { calls: [['talk', {}]] },
    [talkative],
  )
  const { finalText } = await run()
  // 100,000 characters remain, plus the notice, the marks and the JSON around them.
  expect(finalText.length).toBeLessThan(101_000)
  expect(finalText).toContain('[Cut off after 100000 characters.]')
})

test('a sub-agent gets no tools that the delegating agent doesn’t have', async () => {
  const offered = new Map<string, string>()
  const { run, heard } = host(
    prompt => {
      const task = lastUserText(prompt)
      if (results(prompt).length > 0) return { text: JSON.stringify(results(prompt)) }
      if (task === 'Hello') {
        // 'fly' doesn't exist, and `guardTools` below removes 'bash'. The list lacks
        // 'delegate_task', so the sub-agent can't call that either.
        const delegated = { task: 'Count', context: 'Sheep', allowedTools: ['look', 'fly', 'bash'] }
        return { calls: [['delegate_task', delegated]] }
      }
      offered.set('task', task)
      return {
        text: 'unheard',
        calls: [
          ['look', {}],
          ['delegate_task', {}],
          ['bash', {}],
        ],
      }
    },
    [aTool('look', async () => 'three')],
  )
  const { finalText } = await run({ guardTools: tools => tools.filter(({ name }) => name !== 'bash') })
  expect(offered.get('task')).toBe('Count\n\n上下文：\nSheep')
  expect(finalText).toContain('three')
  expect(finalText).toContain("unavailable tool 'delegate_task'")
  expect(finalText).toContain("unavailable tool 'bash'")
  // Text of a sub-agent isn't reported to the callbacks, whereas its tool calls are, under its own
  // name.
  expect(heard.join()).not.toContain('unheard')
  expect(heard).toContain('子 Agent 1 starts look')
})

test('a sub-agent that hangs times out, and the result of the other one is used', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const { run } = host((prompt, signal) => {
    const task = lastUserText(prompt)
    if (results(prompt).length > 0) return { text: JSON.stringify(results(prompt)) }
    if (task === 'Hello') return { calls: ['hang', 'work'].map(task => ['delegate_task', { task }]) }
    if (task === 'work') return { text: 'found' }
    // Not awaited, since the script must first return the promise that the time-out is going to
    // abort.
    void vi.advanceTimersByTimeAsync(120_000)
    return untilAborted(signal)
  })
  const { finalText } = await run()
  expect(finalText).toContain('Sub-agent timed out')
  expect(finalText).toContain('found')
})

test('a sub-agent doesn’t time out while the user reads its question', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  let isAsking = false
  const ask = aTool('ask', async () => {
    isAsking = true
    // Five times the 120 seconds that end the hanging sub-agent above, all of it while `isAsking`
    // is true.
    await vi.advanceTimersByTimeAsync(600_000)
    isAsking = false
    return 'allowed'
  })
  const { run } = host(
    prompt => {
      if (results(prompt).length > 0) return { text: JSON.stringify(results(prompt)) }
      return { calls: [lastUserText(prompt) === 'Hello' ? ['delegate_task', { task: 'Go' }] : ['ask', {}]] }
    },
    [ask],
  )
  expect((await run({ isAsking: () => isAsking })).finalText).toContain('allowed')
})

test('agents delegate three levels deep, and six sub-agents can run at the same time', async () => {
  // Every agent delegates until it has a result, so only the depth limit ends the chain. The
  // refusal then travels up through the results of each level.
  const deep = host(prompt =>
    results(prompt).length > 0
      ? { text: JSON.stringify(results(prompt)) }
      : { calls: [['delegate_task', { task: 'Go on' }]] },
  )
  const { finalText } = await deep.run()
  expect(finalText).toContain('Maximum sub-agent nesting depth (3) reached')
  expect(deep.heard).toContain('子 Agent 3 starts delegate_task')
  expect(deep.heard.join()).not.toContain('子 Agent 4')

  const wide = host(prompt => {
    if (results(prompt).length > 0) return { text: JSON.stringify(results(prompt)) }
    if (lastUserText(prompt) !== 'Hello') return { text: 'found' }
    // Seven neighbouring parallel calls form one round: six sub-agents answer 'found' and one call
    // is refused.
    return { calls: Array.from({ length: 7 }, () => ['delegate_task', { task: 'Look' }]) }
  })
  const answer = await wide.run()
  expect(answer.finalText.match(/found/g)).toHaveLength(6)
  expect(answer.finalText).toContain('Too many concurrent sub-agents')
})
