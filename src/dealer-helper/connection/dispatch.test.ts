import { expect, test, vi } from 'vitest'
import type { DealerCommand, DealerEvent } from '#shared/dealer/protocol'
import { sampleSnapshot } from '../../main/base/testing/sample-snapshot'
import { openSampleWorkspace } from '../testing/sample-workspace'
import type { DealerWindowManager } from '../workspace/window-manager'
import { dispatchDealerCommand } from './dispatch'

const PASTE: DealerCommand = { kind: 'paste-into-pane', sourceId: 'google', pageX: 1, pageY: 1, text: 'bees' }
const DRAG: DealerCommand = {
  kind: 'debug-simulate-drag',
  requestId: 'simulate-1',
  sourceId: 'google',
  points: [{ x: 0, y: 0 }],
  paneSize: { width: 1, height: 1 },
  commit: true,
}

async function answersTo(
  manager: DealerWindowManager | null,
  command: DealerCommand,
  id?: string,
  created = manager,
) {
  const answers: [DealerEvent, string?][] = []
  dispatchDealerCommand(command, id, {
    sendDealerEvent: (...answer) => void answers.push(answer),
    manager: () => manager,
    getDealerWindowManager: () => created!,
    quit() {},
  })
  await new Promise(resolve => setImmediate(resolve))
  return answers
}

test.each<[string, DealerCommand, string | undefined, unknown[]]>([
  [
    'a paste that waits for its answer',
    PASTE,
    'req-1',
    [[{ kind: 'paste-into-pane-result', success: false }, 'req-1']],
  ],
  ['a paste that nobody waits for', PASTE, undefined, []],
  [
    'a simulated drag',
    DRAG,
    undefined,
    [[{ kind: 'debug-simulate-drag-result', requestId: 'simulate-1', ok: false, appliedMoves: 0 }]],
  ],
  ['anything else', { kind: 'expand', sourceId: 'google' }, undefined, []],
])(
  'without an open workspace, a command gets an answer only if one is expected: %s',
  async (_, command, id, answers) => expect(await answersTo(null, command, id)).toEqual(answers),
)

test('a snapshot that arrives before the first window is stored for it', async () => {
  const { manager } = openSampleWorkspace()
  const snapshot = sampleSnapshot()
  await answersTo(null, { kind: 'snapshot', snapshot }, undefined, manager)
  expect(manager.latestSnapshot).toBe(snapshot)
})

test('a paste that fails is answered as a failure', async () => {
  const { manager, view } = openSampleWorkspace('google')
  vi.spyOn(view('google').page, 'focus').mockImplementation(() => {
    throw new Error('gone')
  })
  vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  expect(await answersTo(manager, PASTE, 'req-2')).toEqual([
    [{ kind: 'paste-into-pane-result', success: false }, 'req-2'],
  ])
})

test('commands reach the workspace together with their parameters', async () => {
  const { manager } = openSampleWorkspace('google', 'baidu')
  await answersTo(manager, { kind: 'cycle-focus', delta: 1 })
  await answersTo(manager, { kind: 'toggle-expanded' })
  expect(manager.expandedSourceId).toBe('baidu')
  await answersTo(manager, { kind: 'perform-pane-action', sourceId: 'google', action: 'close' })
  expect(manager.groups).toHaveLength(1)
  const [[report] = []] = await answersTo(manager, { kind: 'debug-perf-report-request', requestId: 'perf-1' })
  expect(report).toMatchObject({ kind: 'debug-perf-report-result', requestId: 'perf-1' })
})
