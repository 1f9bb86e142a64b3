import type { AppWindow } from '#desktop/contract'
import { getDesktop } from '../desktop'
import { logWarning } from '../log'
import { currentAddress } from '../service-origin'
import { urlWithoutHashAndQuery } from './address'

const EXTERNAL_LINK_PROTOCOLS = ['http:', 'https:', 'mailto:']

export function openExternalIfAllowed(address: string): void {
  if (!URL.canParse(address) || !EXTERNAL_LINK_PROTOCOLS.includes(new URL(address).protocol)) return
  getDesktop()
    .outside.openUrl(currentAddress(address))
    .catch(error => logWarning('[nuv] could not open a link outside', error))
}

/**
 * Keeps a window on its own page. Links to web sites and mail addresses open in the user's browser or mail
 * program.
 */
export function guardWindowNavigation({ page }: AppWindow, entryUrl: string): void {
  const entry = urlWithoutHashAndQuery(entryUrl)
  page.onWindowWanted(openExternalIfAllowed)
  page.onNavigation((event, url) => {
    if (entry !== null && urlWithoutHashAndQuery(url) === entry) return
    event.preventDefault()
    openExternalIfAllowed(url)
  })
}
