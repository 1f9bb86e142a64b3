// Who may say what to whom: pages, the bridge and the handlers are written against these types alone.

import type { AccountRequests } from './requests/account'
import type { AgentRequests } from './requests/agent'
import type { AutomationRequests } from './requests/automation'
import type { CapsuleRequests } from './requests/capsule'
import type { DealerRequests } from './requests/dealer'
import type { DeveloperRequests } from './requests/developer'
import type { HistoryRequests } from './requests/history'
import type { NoteRequests } from './requests/notes'
import type { PhoneMicRequests } from './requests/phone-mic'
import type { PhraseRequests } from './requests/phrases'
import type { SessionRequests } from './requests/session'
import type { SettingsRequests } from './requests/settings'
import type { UpdateRequests } from './requests/updates'

export type { BlockingMessages, PageEvents, PageMessages } from './messages'

/** The to-do assistant is switched off: no handler answers its requests. */
interface TodoRequests {
  helpDoState(accountEmail: string): unknown
  helpDoCommand(accountEmail: string, command: unknown): unknown
}

/** What a page sends for each request, and what the process behind it answers. */
export interface RequestContract
  extends SessionRequests,
    SettingsRequests,
    NoteRequests,
    HistoryRequests,
    CapsuleRequests,
    DealerRequests,
    PhraseRequests,
    AccountRequests,
    PhoneMicRequests,
    UpdateRequests,
    AgentRequests,
    TodoRequests,
    DeveloperRequests,
    AutomationRequests {}

export type RequestKey = keyof RequestContract
export type RequestArguments<Key extends RequestKey> = Parameters<RequestContract[Key]>
export type RequestAnswer<Key extends RequestKey> = ReturnType<RequestContract[Key]>
