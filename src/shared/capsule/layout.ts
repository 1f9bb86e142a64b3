/**
 * Corner radius of the capsule's panel, which fills its window. Where windows can't be transparent, the
 * desktop clips the window to these corners. So the page animates only the content of the panel, never the
 * panel itself.
 */
export const CAPSULE_CORNER_RADIUS = 14
