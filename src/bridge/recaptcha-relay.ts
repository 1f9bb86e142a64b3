/// <reference types="vite/client" />
// Runs in the window with the reCAPTCHA check, before the page's own scripts, and forwards the result that the page
// posts to the main process.

import { RECAPTCHA_SOURCE } from '#shared/account/recaptcha'
import { buildSettings } from '#shared/build-settings'
import { MESSAGE_CHANNELS } from '#shared/ipc/channels'
import icon from '../../build/icon.png?inline'

window.addEventListener('message', ({ origin, data }) => {
  if (origin === buildSettings.recaptchaOrigin && data?.source === RECAPTCHA_SOURCE) {
    __desktopBridge.send(MESSAGE_CHANNELS.recaptchaResult, [data])
  }
})

// A window shows the icon of its page, or Chromium's icon when the page has none. So give this page the
// application's icon.
window.addEventListener('DOMContentLoaded', () => {
  const link = document.createElement('link')
  link.rel = 'icon'
  link.href = icon
  document.head.append(link)
})
