export const noteEditor: Record<string, string> = {}
