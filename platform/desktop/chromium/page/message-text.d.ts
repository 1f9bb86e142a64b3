export function toMessageText(value: unknown): string
export function fromMessageText(text: string): unknown
