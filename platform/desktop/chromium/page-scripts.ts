/// <reference path="./raw-text.d.ts" />
import bridgeHost from './page/bridge-host.js?raw'
import frameHost from './page/frame-host.js?raw'
import messageText from './page/message-text.js?raw'
import pageWorld from './page/page-world.js?raw'

/** The host that pages are loaded from. No server listens there: this shell answers each request itself. */
export const PAGE_HOST = 'http://nuv.localhost'
const ANSWER_PATH = '/.shell/answer'
/**
 * Matches the requests by which pages wait for the answer to a synchronous call. Each page sends them to its
 * own host, which most security policies allow.
 */
export const ANSWERS_TO_ANY_PAGE = `*${ANSWER_PATH}?*`
export const MEDIA_ADDRESS = `${PAGE_HOST}/.shell/media/`
/** A page without content, for windows that the shell itself fills, such as a pop-up menu. */
export const EMPTY_ADDRESS = `${PAGE_HOST}/.shell/empty`
/**
 * The first address of a window in a profile, followed by a number. The browser names no opener for such a
 * window: it is recognised by this address.
 */
export const PROFILE_START_ADDRESS = 'data:text/html,profile'

/** Removes imports and exports: injected scripts can't import, so all modules are joined into one. */
const asPlainScript = (module: string) => module.replace(/^import .*$/gm, '').replace(/^export /gm, '')

const onlyInMainFrame = (script: string) => `if (window === window.top) {\n${script}\n}`

export interface BridgeHostOptions {
  environment: Record<string, string>
  watchesKeys: boolean
  hasTitleBar: boolean
  hasSearch?: boolean | undefined
  title: string
}

export function bridgeWorldScript(options: BridgeHostOptions, bridge: string): string {
  const installation = { ...options, answerAddress: PAGE_HOST + ANSWER_PATH }
  return onlyInMainFrame(
    `{\n${asPlainScript(messageText)}\n${asPlainScript(bridgeHost)}\n` +
      `installBridgeHost(${JSON.stringify(installation)})\n}\n${bridge}`,
  )
}

/** Returns the script by which all frames of an outside site report what the user does there. */
export function outsideWorldScript(watchesKeys: boolean, isPopUp = false): string {
  const installation = JSON.stringify({ watchesKeys, isOutside: true, isPopUp })
  return `{
    ${asPlainScript(messageText)}
    ${asPlainScript(bridgeHost)}
    installBridgeHost({ ...${installation}, answerAddress: self.origin + '${ANSWER_PATH}' })
  }`
}

/** `channel` names the binding by which the script asks the application. */
export const frameWorldScript = (channel: string, script: string) =>
  `{\n${asPlainScript(frameHost)}\ninstallFrameHost('${channel}')\n}\n${script}`

export const outsidePageScript = (isPopUp = false) =>
  `{\n${asPlainScript(pageWorld)}\ninstallWindowWishes({ mayOpenPopUps: true, mayClose: ${isPopUp} })\n` +
  `${isPopUp ? '' : 'announceQuestions()'}\n}`

export const isAnswerAddress = (url: string) => url.includes(`${ANSWER_PATH}?`)

export function pageWorldScript(schemes: string[]): string {
  return onlyInMainFrame(
    `{\n${asPlainScript(pageWorld)}\ninstallPublishedFunctions()\ninstallWindowWishes()\n` +
      `installMediaAddresses(${JSON.stringify({ schemes, mediaAddress: MEDIA_ADDRESS })})\n}`,
  )
}
