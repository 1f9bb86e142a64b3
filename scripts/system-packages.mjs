// What the application starts on its user's system: Debian package -> the programs of which it brings one.

export const TO_SHOW_WINDOWS = {
  chromium: ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'],
}
export const TO_START = {
  'pulseaudio-utils': ['parec'],
  'xdg-utils': ['xdg-open'],
  procps: ['ps'],
  zenity: ['zenity'],
}
