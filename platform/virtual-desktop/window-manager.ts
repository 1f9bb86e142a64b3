/**
 * Commands of the window managers on which scenarios can run. Mutter and muffin are also compositors, which
 * draw the screen themselves. Newer versions of mutter only run on Wayland.
 */
const COMMANDS = {
  openbox: ['openbox', '--sm-disable'],
  mutter: ['mutter', '--x11', '--sm-disable'],
  muffin: ['muffin', '--x11', '--sm-disable'],
  xfwm4: ['xfwm4', '--compositor=off'],
} as const

export type WindowManager = keyof typeof COMMANDS

export function usualWindowManager(): WindowManager {
  const { NUV_TEST_WINDOW_MANAGER: wanted = 'openbox' } = process.env
  if (Object.hasOwn(COMMANDS, wanted)) return wanted as WindowManager
  throw new Error(`NUV_TEST_WINDOW_MANAGER can be ${Object.keys(COMMANDS).join(', ')}`)
}

export const windowManagerCommand = (name: WindowManager) => COMMANDS[name]
