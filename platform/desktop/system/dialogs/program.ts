import type { Dialogs } from '../../contract'

export type OpenOptions = Parameters<Dialogs['open']>[0]
export type SaveOptions = Parameters<Dialogs['save']>[0]
export type MessageOptions = Parameters<Dialogs['message']>[0]
export type PromptOptions = Parameters<Dialogs['prompt']>[0]

/** How a dialog program has ended: its exit code, which is 0 for "yes", and the text that it has printed. */
export interface Outcome {
  code: number
  output: string
}

/** Exit code of a dialog that has closed without an answer. */
export const CLOSED = 2

/** A dialog program: its arguments for each kind of dialog, and how to read its answer. */
export interface DialogProgram {
  command: string
  /** Arguments for choosing files to open. The program prints a line for each chosen file. */
  open(options: OpenOptions): string[]
  save(options: SaveOptions): string[]
  message(options: MessageOptions): string[]
  /** Arguments for asking the user for a text, which the program prints. */
  prompt(options: PromptOptions): string[]
  /** The index of the button that the user has pressed. */
  readButton(options: MessageOptions, outcome: Outcome): number
  /** Arguments that keep the dialog above a window. */
  attach(window: number): string[]
}

/**
 * Finds the buttons that dialog programs get as "yes" and "no". When the user closes the dialog, the programs
 * return "no".
 */
export function answerButtons({ buttons, defaultId = 0, cancelId = buttons.length - 1 }: MessageOptions): {
  yes: number
  no: number
  others: number[]
} {
  const rest = buttons.map((_, index) => index).filter(index => index !== cancelId)
  const yes = rest.includes(defaultId) ? defaultId : (rest[0] ?? cancelId)
  return { yes, no: cancelId, others: rest.filter(index => index !== yes) }
}

export function messageText({ message, detail }: MessageOptions): string {
  return detail ? `${message}\n\n${detail}` : message
}
