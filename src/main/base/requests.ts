// How the main process answers requests of its pages and sends them events, typed by the table of channels.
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

/**
 * Handlers for the requests of pages. When one throws, the page's request is rejected with the message of the
 * error.
 */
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

/** The requests and other messages of pages that one feature handles. */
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

/**
 * Sends an event to the page of a window. Returns false when the window is closed or the event couldn't be
 * sent.
 */
export function sendEvent<Key extends keyof PageEvents>(
  window: AppWindow | null,
  event: Key,
  ...payload: EventPayload<Key>
): boolean {
  return sendToWindow(window, EVENT_CHANNELS[event], ...payload)
}

/** Sends an event to one page, such as the one that has made a request. */
export function sendEventToPage<Key extends keyof PageEvents>(
  page: Page,
  event: Key,
  ...payload: EventPayload<Key>
): boolean {
  return sendToWebContents(page, EVENT_CHANNELS[event], ...payload)
}
