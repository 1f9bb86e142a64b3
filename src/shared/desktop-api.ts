// What a page can ask of the process behind it. A request has one name, by which pages call it and a feature answers it;
// all methods follow from the table of channels and their contract. What begins with "dev" makes the API of the developer
// tools and goes without that word there.

import type { PageTransport } from './ipc/bridge-host'
import { BLOCKING_CHANNELS, EVENT_CHANNELS, MESSAGE_CHANNELS, REQUEST_CHANNELS } from './ipc/channels'
import type { BlockingMessages, PageEvents, PageMessages, RequestContract } from './ipc/contract'
import type { DraftSavingApi } from './ipc/draft-saving'
import type { PhrasesSnapshot } from './phrases/records'
import type { OwnSearchProvider } from './settings/vocabulary'
import type { SnapshotMessage } from './snapshot/decoder'
import type { AppSnapshot, CapsuleWindowSnapshot } from './snapshot/records'

/** Methods that take one value and send a record, or the other way round. */
const PAYLOADS = {
  agentSearchTest: (provider: OwnSearchProvider) => ({ provider }),
  agentLoadConversation: (id: string) => ({ id }),
  agentDeleteConversation: (id: string) => ({ id }),
  agentStop: (conversationId: string) => ({ conversationId }),
  notifyRecordingSoundPlayed: (requestId: string) => ({ requestId }),
  phrasesImportSystem: (groupId?: string | null) => groupId ?? null,
}

/** No page uses these: one belongs to the reCAPTCHA page, the others have successors. */
const UNUSED_KEYS = ['recaptchaResult', 'softDeleteHistory', 'startNativeCapsuleDrag'] as const

type UnusedKey = (typeof UNUSED_KEYS)[number]
type DeveloperKey = `dev${Capitalize<string>}`

type ShortName<Key extends string> = Key extends `dev${infer Name extends Capitalize<string>}`
  ? Uncapitalize<Name>
  : Key

type MethodName<Key extends string> = Key extends keyof PageEvents
  ? `on${Capitalize<ShortName<Key>>}`
  : ShortName<Key>

type MethodArguments<Key, Sent extends unknown[]> = Key extends keyof typeof PAYLOADS
  ? Parameters<(typeof PAYLOADS)[Key]>
  : Sent

type Requests<Key extends keyof RequestContract> = {
  [K in Key as MethodName<K>]: (
    ...args: MethodArguments<K, Parameters<RequestContract[K]>>
  ) => Promise<ReturnType<RequestContract[K]>>
}

/** Snapshots travel as messages, which `SnapshotEnvelopeReceiver` makes whole again. */
type Sent<Answer> = Answer extends AppSnapshot | PhrasesSnapshot
  ? SnapshotMessage<Answer>
  : Answer extends { snapshot: infer Carried extends AppSnapshot | PhrasesSnapshot }
    ? Omit<Answer, 'snapshot'> & { snapshot: SnapshotMessage<Carried> }
    : Answer

type SentAnswers<Api> = {
  [Name in keyof Api]: Api[Name] extends (...args: infer Arguments) => Promise<infer Answer>
    ? (...args: Arguments) => Promise<Sent<Answer>>
    : Api[Name]
}

// Callers chain on the messages of a drag as if they were requests.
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

/** Each call registers anew, and gives back the function that ends just that registration. */
type Subscriptions<Key extends keyof PageEvents> = {
  [K in Key as MethodName<K>]: (listener: (payload: PageEvents[K]) => void) => () => void
}

type PageRequests = Requests<Exclude<keyof RequestContract, UnusedKey | DeveloperKey>>
type PageMethods = Messages<Exclude<keyof PageMessages, UnusedKey>> &
  BlockingCalls &
  Subscriptions<Exclude<keyof PageEvents, DeveloperKey>>

/** Every method, with snapshots as they were sent. */
export type PlainDesktopApi = SentAnswers<PageRequests> & PageMethods

export type DesktopDevApi = Requests<Extract<keyof RequestContract, DeveloperKey>> &
  Subscriptions<Extract<keyof PageEvents, DeveloperKey>>

/** Of long lists the first items come at once. Who follows the snapshots hears of the rest as it arrives. */
interface WholeSnapshots {
  getSnapshot(): Promise<AppSnapshot>
  getCapsuleSnapshot(): Promise<CapsuleWindowSnapshot>
  updateNoteText: PageRequests['updateNoteText']
  onSnapshot(listener: (snapshot: AppSnapshot) => void): () => void
  onCapsuleSnapshot(listener: (snapshot: CapsuleWindowSnapshot) => void): () => void
}

/** What pages work with: every snapshot is whole and never older than one handed out before. */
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

/** The snapshot traffic as it was sent, for a page that decodes it itself. */
export interface SnapshotTransportApi {
  getSnapshotTransport: PlainDesktopApi['getSnapshot']
  getCapsuleSnapshotTransport: PlainDesktopApi['getCapsuleSnapshot']
  updateNoteTextTransport: PlainDesktopApi['updateNoteText']
  onSnapshotTransport: PlainDesktopApi['onSnapshot']
  onCapsuleSnapshotTransport: PlainDesktopApi['onCapsuleSnapshot']
}

/** The record that pages find under `nuv`. Other answers than those of `WholeSnapshots` it hands on as they were sent. */
export interface BridgeApi
  extends Omit<PlainDesktopApi, keyof WholeSnapshots>,
    WholeSnapshots,
    SnapshotTransportApi,
    DraftSavingApi {
  /** Only while developing. */
  __dev?: DesktopDevApi
}

export function buildDesktopApi(transport: PageTransport): PlainDesktopApi {
  return buildMethods(transport, key => !isDeveloperKey(key)) as PlainDesktopApi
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
    // A function of its own for each call, so that one listener can be registered more than once.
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
