/// <reference path="./raw-text.d.ts" />
import bridgeHost from './page/bridge-host.js?raw'
import frameHost from './page/frame-host.js?raw'
import messageText from './page/message-text.js?raw'
import pageWorld from './page/page-world.js?raw'

/** The host that pages are loaded from. Nothing listens there: the layer answers each request itself. */
export const PAGE_HOST = 'http://nuv.localhost'
const ANSWER_PATH = '/.shell/answer'
/** A page may always ask its own host. */
export const ANSWERS_TO_ANY_PAGE = `*${ANSWER_PATH}?*`
export const MEDIA_ADDRESS = `${PAGE_HOST}/.shell/media/`
/** A page without content, for what the layer itself draws. */
export const EMPTY_ADDRESS = `${PAGE_HOST}/.shell/empty`
/** What the window of a profile shows first, with a number. It comes without an opener, and is known by that. */
export const PROFILE_START_ADDRESS = 'data:text/html,profile'

/** Scripts of an injected page can't import: the few modules are put one after the other. */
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

/** For all frames of a page of the web. */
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
