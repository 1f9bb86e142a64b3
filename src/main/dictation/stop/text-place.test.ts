import { beforeEach, expect, test } from 'vitest'
import { insertTargetStateSchema, type SessionPurpose } from '#shared/dictation/records'
import { mainState } from '../../base/state'
import { installFakeDesktop } from '../../base/testing/fake-desktop'
import { sampleSession } from '../../base/testing/sample-snapshot'
import type { StopMoment } from '../stopped-dictation'
import { findTextPlace } from './text-place'

let desktop: ReturnType<typeof installFakeDesktop>
beforeEach(() => {
  desktop = installFakeDesktop()
})

const windowOf = (focusToken: string) => insertTargetStateSchema.parse({ focusToken })

interface Way {
  began: string
  stops: string
  hasField?: boolean
  purpose?: SessionPurpose
  isAutomatic?: boolean
  expected: string
}

/** The editor is the last window outside Nuvra that had the focus. */
test.each<Way>([
  { began: 'browser', stops: 'editor', expected: 'editor' },
  { began: 'Nuvra', stops: 'editor', expected: 'editor' },
  { began: 'browser', stops: 'Nuvra', expected: 'editor' },
  { began: 'browser', stops: 'Nuvra', hasField: true, expected: 'Nuvra' },
  { began: 'Nuvra', stops: 'Nuvra', expected: 'a note' },
  { began: 'browser', stops: 'editor', purpose: 'edit-selection', expected: 'browser' },
  { began: 'browser', stops: 'editor', isAutomatic: true, expected: 'browser' },
])(
  'the text goes to the window that the user means, or becomes a note: %j',
  async ({ began, stops, hasField = false, purpose, isAutomatic, expected }) => {
    const main = desktop.windows.create({ width: 1, height: 1, page: {} })
    main.page.takesText = async () => hasField
    if (stops === 'Nuvra') main.focus()
    else main.hide()
    Object.assign(mainState, { mainWindow: main, areNotesShown: true, activeTarget: windowOf(began) })
    const runtime = {
      getActiveTarget: async () => windowOf(stops),
      getOutsideTarget: async () => windowOf('editor'),
    }
    const dictation = { hasSwitchedWindow: began !== stops }
    const session = sampleSession(purpose && { purpose })
    const moment = {
      dictation,
      session,
      destination: null,
      options: { isAutomatic },
    } as StopMoment
    const { target, becomesNote } = await findTextPlace(runtime, moment)
    expect(becomesNote ? 'a note' : target?.focusToken).toBe(expected)
  },
)
