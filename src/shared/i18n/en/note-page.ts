/**
 * Holds no texts, so it adds nothing to the merged table, but index.ts imports it by name and
 * lists it, so the export has to stay.
 */
export const notePage: Record<string, string> = {}
