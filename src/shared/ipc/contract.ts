// The types of the requests, messages and events between pages and the main process.

import type { AccountRequests } from '../account/requests'
import type { AgentRequests } from '../agent/requests'
import type { CapsuleRequests } from '../capsule/requests'
import type { DealerRequests } from '../dealer/requests'
import type { AutomationRequests } from '../dev/automation-requests'
import type { DeveloperRequests } from '../dev/requests'
import type { SessionRequests } from '../dictation/requests'
import type { HistoryRequests } from '../history/requests'
import type { NoteRequests } from '../notes/requests'
import type { PhoneMicRequests } from '../phone-mic/requests'
import type { PhraseRequests } from '../phrases/requests'
import type { SettingsRequests } from '../settings/requests'
import type { SpeechModelRequests } from '../speech-models/requests'
import type { StatisticsRequests } from '../statistics/requests'
import type { TodoRequests } from '../todo/requests'
import type { UpdateRequests } from '../updates/requests'

export type { BlockingMessages, PageEvents, PageMessages } from './messages'

/** All requests: the parameters are what a page sends, the result is what the main process answers. */
export interface RequestContract
  extends SessionRequests,
    SettingsRequests,
    SpeechModelRequests,
    NoteRequests,
    HistoryRequests,
    CapsuleRequests,
    DealerRequests,
    PhraseRequests,
    AccountRequests,
    StatisticsRequests,
    PhoneMicRequests,
    UpdateRequests,
    AgentRequests,
    TodoRequests,
    DeveloperRequests,
    AutomationRequests {}

/**
 * Derived from the contract, so a request added to one of the interfaces it extends is included
 * here by itself.
 */
export type RequestKey = keyof RequestContract
/**
 * The parameters as a tuple, so that code generic over `Key` still has its arguments checked
 * against the request. `Parameters` accepts only function types, so each member of the contract
 * has to be a function.
 */
export type RequestArguments<Key extends RequestKey> = Parameters<RequestContract[Key]>
/**
 * The result just as the contract declares it: where a request declares a promise, this is the
 * promise and not the value inside, for which `Awaited` is needed.
 */
export type RequestAnswer<Key extends RequestKey> = ReturnType<RequestContract[Key]>
