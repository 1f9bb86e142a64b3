export const correction: Record<string, string> = {}
