/// <reference types="vite/client" />
// Runs in the window of the safety check, before its page, and hands the page's answer to the process behind it.

import { RECAPTCHA_SOURCE } from '#shared/account/recaptcha'
import { buildSettings } from '#shared/build-settings'
import { MESSAGE_CHANNELS } from '#shared/ipc/channels'
import icon from '../../build/icon.png?inline'

window.addEventListener('message', ({ origin, data }) => {
  if (origin === buildSettings.recaptchaOrigin && data?.source === RECAPTCHA_SOURCE) {
    __desktopBridge.send(MESSAGE_CHANNELS.recaptchaResult, [data])
  }
})

// The window has the icon of its page, or that of the browser where the page has none.
window.addEventListener('DOMContentLoaded', () => {
  const link = document.createElement('link')
  link.rel = 'icon'
  link.href = icon
  document.head.append(link)
})
