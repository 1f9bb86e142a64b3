// The methods by which pages talk to the main process. They follow from the table of channels and its
// contract: a request's method has the name of the request, and `on…` subscribes to an event. Requests and
// events that begin with "dev" form a separate API for developer tools, without that prefix.

import type { PageTransport } from './ipc/bridge-host'
import { BLOCKING_CHANNELS, EVENT_CHANNELS, MESSAGE_CHANNELS, REQUEST_CHANNELS } from './ipc/channels'
import type { BlockingMessages, PageEvents, PageMessages, RequestContract } from './ipc/contract'
import type { DraftSavingApi } from './ipc/draft-saving'
import type { PhrasesSnapshot } from './phrases/records'
import type { OwnSearchProvider } from './settings/vocabulary'
import type { SnapshotMessage } from './snapshot/decoder'
import type { AppSnapshot, CapsuleWindowSnapshot } from './snapshot/records'

/** Turns the argument of a method into the payload that it sends, where the two differ. */
const PAYLOADS = {
  agentSearchTest: (provider: OwnSearchProvider) => ({ provider }),
  agentLoadConversation: (id: string) => ({ id }),
  agentDeleteConversation: (id: string) => ({ id }),
  agentStop: (conversationId: string) => ({ conversationId }),
  notifyRecordingSoundPlayed: (requestId: string) => ({ requestId }),
  phrasesImportSystem: (groupId?: string | null) => groupId ?? null,
}

/**
 * Channels for which pages get no method: `recaptchaResult` belongs to the reCAPTCHA window, and the other
 * two have been replaced by newer ones.
 */
const UNUSED_KEYS = ['recaptchaResult', 'softDeleteHistory', 'startNativeCapsuleDrag'] as const

type UnusedKey = (typeof UNUSED_KEYS)[number]
type DeveloperKey = `dev${Capitalize<string>}`

type ShortName<Key extends string> = Key extends `dev${infer Name extends Capitalize<string>}`
  ? Uncapitalize<Name>
  : Key

type MethodName<Key extends string> = Key extends keyof PageEvents
  ? `on${Capitalize<ShortName<Key>>}`
  : ShortName<Key>

type MethodArguments<Key, ContractArguments extends unknown[]> = Key extends keyof typeof PAYLOADS
  ? Parameters<(typeof PAYLOADS)[Key]>
  : ContractArguments

type Requests<Key extends keyof RequestContract> = {
  [K in Key as MethodName<K>]: (
    ...args: MethodArguments<K, Parameters<RequestContract[K]>>
  ) => Promise<ReturnType<RequestContract[K]>>
}

/**
 * Type of an answer on its way to the page: a snapshot in it is encoded as a message, which
 * `SnapshotEnvelopeReceiver` turns back into a whole snapshot.
 */
type EncodedAnswer<Answer> = Answer extends AppSnapshot | PhrasesSnapshot
  ? SnapshotMessage<Answer>
  : Answer extends { snapshot: infer Carried extends AppSnapshot | PhrasesSnapshot }
    ? Omit<Answer, 'snapshot'> & { snapshot: SnapshotMessage<Carried> }
    : Answer

type WithEncodedAnswers<Api> = {
  [Name in keyof Api]: Api[Name] extends (...args: infer Arguments) => Promise<infer Answer>
    ? (...args: Arguments) => Promise<EncodedAnswer<Answer>>
    : Api[Name]
}

// Messages that begin with "dealer" return a resolved promise: callers chain on it as on that of a request.
type Messages<Key extends keyof PageMessages> = {
  [K in Key as MethodName<K>]: (
    ...args: MethodArguments<K, Parameters<PageMessages[K]>>
  ) => MethodName<K> extends `dealer${string}` ? Promise<void> : void
}

type BlockingCalls = {
  [K in keyof BlockingMessages as K extends `${infer Name}Sync` ? Name : never]: (
    ...args: Parameters<BlockingMessages[K]>
  ) => Promise<void>
}

/** Methods that subscribe a listener to an event. Each call returns a function that ends its subscription. */
type Subscriptions<Key extends keyof PageEvents> = {
  [K in Key as MethodName<K>]: (listener: (payload: PageEvents[K]) => void) => () => void
}

type PageRequests = Requests<Exclude<keyof RequestContract, UnusedKey | DeveloperKey>>
type PageMethods = Messages<Exclude<keyof PageMessages, UnusedKey>> &
  BlockingCalls &
  Subscriptions<Exclude<keyof PageEvents, DeveloperKey>>

/**
 * All methods for pages but those for developer tools. Snapshots in their answers and events are still
 * encoded.
 */
export type EncodedDesktopApi = WithEncodedAnswers<PageRequests> & PageMethods

export type DesktopDevApi = Requests<Extract<keyof RequestContract, DeveloperKey>> &
  Subscriptions<Extract<keyof PageEvents, DeveloperKey>>

/**
 * The methods of the bridge that decode snapshots. Of long lists a snapshot may have only the first items:
 * listeners are called again as the rest arrives.
 */
interface WholeSnapshots {
  getSnapshot(): Promise<AppSnapshot>
  getCapsuleSnapshot(): Promise<CapsuleWindowSnapshot>
  updateNoteText: PageRequests['updateNoteText']
  onSnapshot(listener: (snapshot: AppSnapshot) => void): () => void
  onCapsuleSnapshot(listener: (snapshot: CapsuleWindowSnapshot) => void): () => void
}

/** The API for page code. All snapshots are decoded, and none is older than one that the page got before. */
export interface DesktopApi
  extends Omit<
      PageRequests & PageMethods,
      keyof WholeSnapshots | 'refresh' | 'phrasesGetState' | 'onPhrasesChanged'
    >,
    WholeSnapshots {
  refresh(): Promise<AppSnapshot>
  phrasesGetState(): Promise<PhrasesSnapshot>
  onPhrasesChanged(listener: (snapshot: PhrasesSnapshot) => void): () => void
}

/** The same methods as in `WholeSnapshots`, for pages that decode the snapshots themselves. */
export interface SnapshotTransportApi {
  getSnapshotTransport: EncodedDesktopApi['getSnapshot']
  getCapsuleSnapshotTransport: EncodedDesktopApi['getCapsuleSnapshot']
  updateNoteTextTransport: EncodedDesktopApi['updateNoteText']
  onSnapshotTransport: EncodedDesktopApi['onSnapshot']
  onCapsuleSnapshotTransport: EncodedDesktopApi['onCapsuleSnapshot']
}

/**
 * The API that the bridge script gives a page as `nuv`. Only the methods of `WholeSnapshots` and `__dev`
 * decode snapshots; all others return them as they were sent.
 */
export interface BridgeApi
  extends Omit<EncodedDesktopApi, keyof WholeSnapshots>,
    WholeSnapshots,
    SnapshotTransportApi,
    DraftSavingApi {
  /** Methods for developer tools; missing in production. */
  __dev?: DesktopDevApi
}

export function buildDesktopApi(transport: PageTransport): EncodedDesktopApi {
  return buildMethods(transport, key => !isDeveloperKey(key)) as EncodedDesktopApi
}

export function buildDesktopDevApi(transport: PageTransport): DesktopDevApi {
  return buildMethods(transport, isDeveloperKey) as DesktopDevApi
}

type Method = (...args: unknown[]) => unknown

function buildMethods(transport: PageTransport, isWanted: (key: string) => boolean): object {
  const methods: Record<string, Method> = {}
  const wanted = (channels: Record<string, string>) =>
    Object.entries(channels).filter(
      ([key]) => isWanted(key) && !(UNUSED_KEYS as readonly string[]).includes(key),
    )

  for (const [key, channel] of wanted(REQUEST_CHANNELS)) {
    methods[shortName(key)] = (...args) => transport.invoke(channel, payload(key, args))
  }
  for (const [key, channel] of wanted(MESSAGE_CHANNELS)) {
    methods[key] = (...args) => {
      transport.send(channel, payload(key, args))
      return key.startsWith('dealer') ? Promise.resolve() : undefined
    }
  }
  for (const [key, channel] of wanted(BLOCKING_CHANNELS)) {
    methods[key.replace(/Sync$/, '')] = async (...args) => {
      transport.sendSync(channel, args)
    }
  }
  for (const [key, channel] of wanted(EVENT_CHANNELS)) {
    // Wraps the listener in a new function, so that the same listener can be subscribed twice.
    const name = shortName(key)
    methods[`on${name.charAt(0).toUpperCase()}${name.slice(1)}`] = listener =>
      transport.on(channel, payload => (listener as Method)(payload))
  }
  return methods
}

function payload(key: string, args: unknown[]): unknown[] {
  const shape = (PAYLOADS as Record<string, Method | undefined>)[key]
  return shape ? [shape(args[0])] : args
}

function shortName(key: string): string {
  return key.replace(/^dev([A-Z])/, (_all, first: string) => first.toLowerCase())
}

function isDeveloperKey(key: string): boolean {
  return /^dev[A-Z]/.test(key)
}
