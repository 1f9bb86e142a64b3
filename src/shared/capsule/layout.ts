/**
 * Corner radius of the capsule's panel, which fills its window. Where windows can't be transparent, the
 * desktop clips the window to these corners, and the page animates only the panel's content, not its
 * background.
 */
export const CAPSULE_CORNER_RADIUS = 14
