import type Protocol from 'devtools-protocol'
import type { CancellableEvent, KeyInput, Page, PageGoneReason, Unsubscribe } from '../contract'
import { Listeners } from '../listeners'
import type { DevToolsSession } from './devtools-connection'

type ConsoleMessage = Parameters<Parameters<Page['onConsoleMessage']>[0]>[0]
type FailedLoad = Parameters<Parameters<Page['onLoadFailed']>[0]>[0]
type Gone = { reason: PageGoneReason; exitCode: number }

/** The events of a page that the application can listen to. */
export class PageEvents {
  protected readonly loadStarted = new Listeners()
  protected readonly loadFinished = new Listeners()
  protected readonly loadFailed = new Listeners<[FailedLoad]>()
  protected readonly gone = new Listeners<[Gone]>()
  protected readonly unresponsive = new Listeners()
  protected readonly consoleMessage = new Listeners<[ConsoleMessage]>()
  protected readonly key = new Listeners<[CancellableEvent, KeyInput]>()
  protected readonly navigation = new Listeners<[CancellableEvent, string]>()
  protected readonly windowWanted = new Listeners<[string]>()
  protected readonly firstPaint = new Listeners()

  onLoadStarted = (listener: () => void): Unsubscribe => this.loadStarted.add(listener)
  onLoadFinished = (listener: () => void): Unsubscribe => this.loadFinished.add(listener)
  onLoadFailed = (listener: (failure: FailedLoad) => void): Unsubscribe => this.loadFailed.add(listener)
  onGone = (listener: (details: Gone) => void): Unsubscribe => this.gone.add(listener)
  onUnresponsive = (listener: () => void): Unsubscribe => this.unresponsive.add(listener)
  onConsoleMessage = (listener: (message: ConsoleMessage) => void): Unsubscribe =>
    this.consoleMessage.add(listener)
  onKey = (listener: (event: CancellableEvent, input: KeyInput) => void): Unsubscribe =>
    this.key.add(listener)
  onNavigation = (listener: (event: CancellableEvent, url: string) => void): Unsubscribe =>
    this.navigation.add(listener)
  onWindowWanted = (listener: (url: string) => void): Unsubscribe => this.windowWanted.add(listener)
  onFirstPaint = (listener: () => void): Unsubscribe => this.firstPaint.add(listener)

  /** Reports what the page's scripts log, and their uncaught errors. */
  protected listenToConsole(session: DevToolsSession): void {
    session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
      const [frame] = stackTrace?.callFrames ?? []
      this.consoleMessage.emit({
        level: consoleLevel(type),
        text: args.map(({ value, description }) => String(value ?? description)).join(' '),
        line: frame ? frame.lineNumber + 1 : 0,
        source: frame?.url ?? '',
      })
    })
    session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
      const { text, exception, stackTrace, url = '', lineNumber } = exceptionDetails
      // Errors in scripts of another origin have no exception: describe them by their text and stack trace.
      const description =
        exception?.description ?? text + (stackTrace?.callFrames ?? []).map(describeFrame).join('')
      this.consoleMessage.emit({ level: 'error', text: description, line: lineNumber + 1, source: url })
    })
  }
}

function describeFrame({ functionName, url, lineNumber, columnNumber }: Protocol.Runtime.CallFrame): string {
  return `\n    at ${functionName || '<anonymous>'} (${url}:${lineNumber + 1}:${columnNumber + 1})`
}

function consoleLevel(type: Protocol.Runtime.ConsoleAPICalledEvent['type']): ConsoleMessage['level'] {
  if (type === 'error' || type === 'assert') return 'error'
  if (type === 'warning' || type === 'debug') return type
  return 'info'
}
