import type { Dialogs } from '../../contract'

export type OpenOptions = Parameters<Dialogs['open']>[0]
export type SaveOptions = Parameters<Dialogs['save']>[0]
export type MessageOptions = Parameters<Dialogs['message']>[0]
export type PromptOptions = Parameters<Dialogs['prompt']>[0]

/** What a dialog program answered: 0 for "yes", and what it printed. */
export interface Outcome {
  code: number
  output: string
}

/** One of the desktops' dialog programs: how it is asked, and what its answers mean. */
export interface DialogProgram {
  command: string
  /** It prints a line for each chosen file. */
  open(options: OpenOptions): string[]
  save(options: SaveOptions): string[]
  message(options: MessageOptions): string[]
  /** It prints what was written. */
  prompt(options: PromptOptions): string[]
  /** The number of the button that was pressed. */
  readButton(options: MessageOptions, outcome: Outcome): number
  /** Keeps the dialog in front of a window. */
  attach(window: number): string[]
}

/**
 * Dialog programs know "yes" and "no", and take the latter when the user closes the dialog. Which of the
 * buttons are these?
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
