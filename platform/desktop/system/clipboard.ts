import {
  decodeCopiedText,
  HTML_FORMAT,
  PNG_FORMAT,
  TEXT_FORMATS,
  toClipboardContents,
} from '../../x11/clipboard-formats'
import type { Clipboard, ClipboardContents } from '../contract'

/** A clipboard that reads and writes the bytes of each format as they are. */
export interface ClipboardStore {
  formats(): Promise<string[]>
  read(format: string): Promise<Uint8Array | null>
  readAll(): Promise<ClipboardContents>
  /** Replaces the clipboard's content. Resolves to false when another program copies at the same moment. */
  write(contents: ClipboardContents): Promise<boolean>
  takeOver(pid: number): Promise<void>
}

/** Reads and writes text, HTML and pictures. The clipboard is only opened when it is first used. */
export class SystemClipboard implements Clipboard {
  readonly #open: () => Promise<ClipboardStore>

  constructor(open: () => Promise<ClipboardStore>) {
    this.#open = open
  }

  async formats(): Promise<string[]> {
    return (await this.#open()).formats()
  }

  readText(): Promise<string> {
    return this.#readFirst(TEXT_FORMATS)
  }

  readHtml(): Promise<string> {
    return this.#readFirst([HTML_FORMAT])
  }

  async readPng(): Promise<Uint8Array | null> {
    return (await this.#open()).read(PNG_FORMAT)
  }

  async readAll(): Promise<ClipboardContents> {
    return (await this.#open()).readAll()
  }

  writeText(text: string): Promise<void> {
    return this.write({ text })
  }

  write(content: { text?: string; html?: string; png?: Uint8Array }): Promise<void> {
    return this.writeAll(toClipboardContents(content))
  }

  async writeAll(contents: ClipboardContents): Promise<void> {
    const isWritten = await (await this.#open()).write(contents)
    if (!isWritten) throw new Error('Another program took the clipboard at the same moment')
  }

  async takeOver(pid: number): Promise<void> {
    await (await this.#open()).takeOver(pid)
  }

  async #readFirst(formats: string[]): Promise<string> {
    const store = await this.#open()
    for (const format of formats) {
      const bytes = await store.read(format)
      if (bytes) return decodeCopiedText(format, bytes)
    }
    return ''
  }
}

/** The clipboard when there is no display: copying and pasting still works within the application. */
export class PrivateClipboard implements ClipboardStore {
  #contents: ClipboardContents = new Map()

  async formats(): Promise<string[]> {
    return [...this.#contents.keys()]
  }

  async read(format: string): Promise<Uint8Array | null> {
    return this.#contents.get(format) ?? null
  }

  async readAll(): Promise<ClipboardContents> {
    return new Map(this.#contents)
  }

  async write(contents: ClipboardContents): Promise<boolean> {
    this.#contents = new Map(contents)
    return true
  }

  async takeOver(): Promise<void> {}
}
