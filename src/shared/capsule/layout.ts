/**
 * The panel fills its window, and its corners are round. Where windows can't be clear, the desktop cuts this one along
 * them: the page then moves what stands in the panel, never the panel itself.
 */
export const CAPSULE_CORNER_RADIUS = 14
