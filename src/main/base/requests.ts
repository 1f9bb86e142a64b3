// How the main process answers its pages and speaks to them, typed by the channel table.
import type { AppWindow, Messages, Page, Unsubscribe } from '#desktop/contract'
import { BLOCKING_CHANNELS, EVENT_CHANNELS, MESSAGE_CHANNELS, REQUEST_CHANNELS } from '#shared/ipc/channels'
import type {
  BlockingMessages,
  PageEvents,
  PageMessages,
  RequestAnswer,
  RequestArguments,
  RequestKey,
} from '#shared/ipc/contract'
import { sendToWebContents, sendToWindow } from './send-to-page'
import { encodeAnswerFor } from './snapshot-encoders'

/** What a handler throws rejects the page's request with its message. */
export type RequestHandlers = {
  [Key in RequestKey]?: (
    page: Page,
    ...args: RequestArguments<Key>
  ) => RequestAnswer<Key> | Promise<RequestAnswer<Key>>
}

export type MessageListeners = {
  [Key in keyof PageMessages]?: (page: Page, ...args: Parameters<PageMessages[Key]>) => void
}

export type BlockingHandlers = {
  [Key in keyof BlockingMessages]?: (page: Page, ...args: Parameters<BlockingMessages[Key]>) => unknown
}

/** Everything that one feature answers or hears. */
export interface PageHandlers {
  requests?: RequestHandlers
  messages?: MessageListeners
  blocking?: BlockingHandlers
}

type Handler = (page: Page, ...args: unknown[]) => unknown

export function answerPages(messages: Messages, handlers: PageHandlers): Unsubscribe {
  const undo = [
    ...register(REQUEST_CHANNELS, handlers.requests, (channel, handler) =>
      messages.handle(channel, async (page, ...args) => encodeAnswerFor(page, await handler(page, ...args))),
    ),
    ...register(MESSAGE_CHANNELS, handlers.messages, (channel, listener) => messages.on(channel, listener)),
    ...register(BLOCKING_CHANNELS, handlers.blocking, (channel, handler) =>
      messages.handleSync(channel, handler),
    ),
  ]
  return () => {
    for (const remove of undo) remove()
  }
}

function register<Key extends string>(
  channels: Record<Key, string>,
  handlers: { [K in Key]?: unknown } = {},
  add: (channel: string, handler: Handler) => Unsubscribe,
): Unsubscribe[] {
  const keys = Object.keys(handlers) as Key[]
  return keys.map(key => add(channels[key], handlers[key] as Handler))
}

type EventPayload<Key extends keyof PageEvents> = undefined extends PageEvents[Key]
  ? [payload?: PageEvents[Key]]
  : [payload: PageEvents[Key]]

/** False when there is no such page to tell. */
export function sendEvent<Key extends keyof PageEvents>(
  window: AppWindow | null,
  event: Key,
  ...payload: EventPayload<Key>
): boolean {
  return sendToWindow(window, EVENT_CHANNELS[event], ...payload)
}

/** For the page that asked. */
export function sendEventToPage<Key extends keyof PageEvents>(
  page: Page,
  event: Key,
  ...payload: EventPayload<Key>
): boolean {
  return sendToWebContents(page, EVENT_CHANNELS[event], ...payload)
}
