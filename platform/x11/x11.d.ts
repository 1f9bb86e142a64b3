// The package `x11` has no types of its own. These are the requests, replies and events that Nuvra uses.
declare module 'x11' {
  import type { EventEmitter } from 'node:events'

  /** Callback that gets a request's reply or error. Returns true when it has handled the error. */
  export type Reply<T> = (error: Error | null | undefined, value: T) => boolean

  export interface XScreen {
    root: number
    root_depth: number
    pixel_width: number
    pixel_height: number
  }

  export interface XDisplay {
    client: XClient
    screen: XScreen[]
    /** The bits of an id that each client numbers itself. The other bits identify the client. */
    resource_mask: number
  }

  export interface XEvent {
    name: string
    [member: string]: unknown
  }

  export interface XColor {
    R: number
    G: number
    B: number
  }

  export interface XProperty {
    type: number
    format: number
    data: Buffer
  }

  export interface XClient extends EventEmitter {
    atoms: Record<string, number>
    AllocID(): number
    terminate(): void
    require(extension: string, done: (error: Error | null, extension: unknown) => void): void

    /** Internals of the package, for sending requests that don't belong to the core protocol. */
    seq_num: number
    replies: Record<
      number,
      [unpack: (reply: Buffer) => unknown, done: (error: null, value: never) => boolean]
    >
    pack_stream: { put(request: Buffer): void; submit(expectsReply: boolean): void }

    InternAtom(onlyIfExists: boolean, name: string, reply: Reply<number>): void
    GetAtomName(atom: number, reply: Reply<string>): void
    CreateWindow(
      id: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      borderWidth: number,
      depth: number,
      windowClass: number,
      visual: number,
      attributes: Record<string, number>,
    ): void
    ChangeWindowAttributes(window: number, attributes: Record<string, number>): void
    GetWindowAttributes(
      window: number,
      reply: Reply<{ mapState: number; visual: number; colormap: number; overrideRedirect: number }>,
    ): void
    DestroyWindow(window: number): void
    /** Fills an area of the window with its background. Width or height 0 extends it to the edge. */
    ClearArea(window: number, x: number, y: number, width: number, height: number, exposures: 0 | 1): void
    ReparentWindow(window: number, parent: number, x: number, y: number): void
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    RaiseWindow(window: number): void
    LowerWindow(window: number): void
    ConfigureWindow(window: number, values: Record<string, number>): void
    SetInputFocus(window: number, revertTo: 0 | 1 | 2): void
    GetGeometry(window: number, reply: Reply<{ width: number; height: number; depth: number }>): void
    OpenFont(id: number, name: string): void
    CloseFont(font: number): void
    CreateGlyphCursor(
      id: number,
      font: number,
      maskFont: number,
      glyph: number,
      maskGlyph: number,
      color: XColor,
      backgroundColor: XColor,
    ): void
    FreeCursor(cursor: number): void
    CreatePixmap(id: number, drawable: number, depth: number, width: number, height: number): void
    FreePixmap(pixmap: number): void
    CreateGC(id: number, drawable: number, values: Record<string, number>): void
    FreeGC(context: number): void
    PolyFillRectangle(drawable: number, context: number, rectangles: number[]): void
    CopyArea(
      source: number,
      destination: number,
      context: number,
      sourceX: number,
      sourceY: number,
      destinationX: number,
      destinationY: number,
      width: number,
      height: number,
    ): void
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      reply: Reply<{ destX: number; destY: number; child: number }>,
    ): void
    QueryTree(window: number, reply: Reply<{ parent: number; children: number[] }>): void
    SendClientMessage(
      destination: number,
      window: number,
      type: number,
      format: 8 | 16 | 32,
      data: number[],
      eventMask?: number,
    ): void
    ChangeProperty(
      mode: 0 | 1 | 2,
      window: number,
      property: number,
      type: number,
      format: 8 | 16 | 32,
      data: Buffer | number[] | string,
    ): void
    DeleteProperty(window: number, property: number): void
    GetProperty(
      remove: number,
      window: number,
      property: number,
      type: number,
      offset: number,
      length: number,
      reply: Reply<XProperty>,
    ): void
    SetSelectionOwner(owner: number, selection: number, time: number): void
    GetSelectionOwner(selection: number, reply: Reply<number>): void
    ConvertSelection(
      requestor: number,
      selection: number,
      target: number,
      property: number,
      time: number,
    ): void
    SendEvent(destination: number, propagate: number, eventMask: number, event: XEvent): void
    GrabPointer(
      window: number,
      ownerEvents: number,
      eventMask: number,
      pointerMode: number,
      keyboardMode: number,
      confinedTo: number,
      cursor: number,
      time: number,
      reply: Reply<number>,
    ): void
    UngrabPointer(time: number): void
    GrabKeyboard(
      window: number,
      ownerEvents: number,
      time: number,
      pointerMode: number,
      keyboardMode: number,
      reply: Reply<number>,
    ): void
    GrabKey(
      window: number,
      ownerEvents: number,
      modifiers: number,
      key: number,
      pointerMode: number,
      keyboardMode: number,
      reply: Reply<void>,
    ): void
    /** Ends the grab of the whole keyboard, also one that a grabbed key causes while it is held down. */
    UngrabKeyboard(time: number): void
    UngrabKey(window: number, key: number, modifiers: number): void
    GetImage(
      format: 2,
      drawable: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      reply: Reply<{ data: Buffer }>,
    ): void
    QueryPointer(
      window: number,
      reply: Reply<{ child: number; rootX: number; rootY: number; keyMask: number }>,
    ): void
    GetInputFocus(reply: Reply<{ focus: number }>): void
    /** Blocks the requests of all other programs until `UngrabServer`. */
    GrabServer(): void
    UngrabServer(): void
    QueryKeymap(reply: Reply<Buffer>): void
    GetModifierMapping(reply: Reply<number[][]>): void
  }

  interface X11 {
    createClient(
      options: { display?: string; shm?: false },
      ready: (error: Error | undefined, display: XDisplay) => void,
    ): XClient
    eventMask: Record<string, number>
  }

  const x11: X11
  export default x11
}
