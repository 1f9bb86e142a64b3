const KIB = 1024

/** Formats a number of bytes, like "1.5 MB". The units are steps of 1024. */
export function formatByteSize(bytes: number): string {
  if (bytes < KIB) return `${Math.round(bytes)} B`
  if (bytes < KIB ** 2) return `${(bytes / KIB).toFixed(1)} KB`
  if (bytes < KIB ** 3) return `${(bytes / KIB ** 2).toFixed(1)} MB`
  return `${(bytes / KIB ** 3).toFixed(2)} GB`
}
