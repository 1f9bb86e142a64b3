export const attachments: Record<string, string> = {}
