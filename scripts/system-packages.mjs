// What the application starts or asks on its user's system: Debian package -> the programs of which it brings one, or how else
// to know whether it is there.
import { existsSync } from 'node:fs'

export const TO_SHOW_WINDOWS = {
  chromium: ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'],
}
export const TO_START = {
  'pulseaudio-utils': ['parec'],
  'xdg-utils': ['xdg-open'],
  procps: ['ps'],
  // Speech models come packed with it.
  bzip2: ['bzip2'],
  zenity: ['zenity'],
  // By it programs tell which of them has the keys, where no X server can. Nearly every desktop has it.
  'at-spi2-core': () => existsSync('/usr/libexec/at-spi2-registryd'),
}
