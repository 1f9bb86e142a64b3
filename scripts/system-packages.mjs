// System programs that the application uses. Each Debian package has a list of programs, of which one must be
// installed, or a function that tells whether the package is there.
import { existsSync } from 'node:fs'

export const TO_SHOW_WINDOWS = {
  chromium: ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'],
}
export const TO_START = {
  'pulseaudio-utils': ['parec'],
  'xdg-utils': ['xdg-open'],
  procps: ['ps'],
  // `bzip2` unpacks the speech models that the user downloads.
  bzip2: ['bzip2'],
  zenity: ['zenity'],
  // On Wayland, where the X server can't tell which program has the keyboard focus, the accessibility service
  // does. Nearly every desktop has it.
  'at-spi2-core': () => existsSync('/usr/libexec/at-spi2-registryd'),
}
