import type { DevToolsSession } from '../devtools-connection'

interface Frame {
  url: string
  parent: string | undefined
}

/**
 * Follows all frames of a page, and which document each of them shows. Frames of other sites have processes
 * of their own, each with its own DevTools session.
 */
export class PageFrames {
  readonly sessions = new Set<DevToolsSession>()
  readonly #frames = new Map<string, Frame>()
  readonly #prepare: (session: DevToolsSession) => Promise<unknown>
  /** Resolves when the page may load its first document. */
  readonly ready: Promise<unknown>

  /** `prepare` is called for each session, whose first document waits until it is done. */
  constructor(
    page: DevToolsSession,
    prepare: (session: DevToolsSession, frames: PageFrames) => Promise<unknown>,
  ) {
    this.#prepare = session => prepare(session, this)
    this.ready = this.#follow(page)
  }

  /** Returns the address of the document in a frame. */
  documentIn(frame: string): string {
    return this.#frames.get(frame)?.url ?? ''
  }

  /** Returns the frame around this one; `null` for the page itself. */
  parentOf(frame: string): string | null {
    return this.#frames.get(frame)?.parent ?? null
  }

  #follow(session: DevToolsSession): Promise<unknown> {
    this.sessions.add(session)
    session.ended.add(() => this.sessions.delete(session))
    session.on('Page.frameAttached', ({ frameId, parentFrameId }) =>
      this.#frames.set(frameId, { url: '', parent: parentFrameId }),
    )
    session.on('Page.frameNavigated', ({ frame }) => {
      const parent = frame.parentId ?? this.#frames.get(frame.id)?.parent
      // The page has loaded a new document: forget the frames of the old one.
      if (!parent) this.#frames.clear()
      this.#frames.set(frame.id, { url: frame.url, parent })
    })
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason === 'remove') this.#frames.delete(frameId)
    })
    session.on('Target.attachedToTarget', async ({ sessionId }) => {
      const frame = session.child(sessionId)
      await this.#follow(frame)
      frame.post('Runtime.runIfWaitingForDebugger')
    })
    session.post('Page.enable')
    session.post('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }],
    })
    return this.#prepare(session)
  }
}
