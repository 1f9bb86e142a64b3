// The global names that the scripts of this folder find in their page, or in Node.
declare var Buffer:
  | undefined
  | { from(value: unknown, ...rest: unknown[]): Uint8Array & { toString(encoding: string): string } }
declare var shellPost: undefined | ((text: string) => void)
declare var shellReceive: (text: string) => void
declare var askShell: (message: unknown) => Promise<unknown>
declare var shellAnswers: (question: number, answer: unknown) => void
declare var __desktopBridge: object
declare const navigation: EventTarget
