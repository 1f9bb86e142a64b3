import type { MenuTarget } from '../contract'
import type { DevToolsSession } from './devtools-connection'
import { BRIDGE_WORLD, fulfil } from './page'
import { type PageMessageHandler, PageMessages } from './page-messages'
import { ANSWERS_TO_ANY_PAGE, outsidePageScript, outsideWorldScript } from './page-scripts'

type Point = MenuTarget['point']

/**
 * Follows what the user does in a site's frames of other sites, such as clicks, keys and menus. Such frames
 * have processes of their own, each with its own DevTools session.
 */
export function followFrames(
  page: DevToolsSession,
  handler: PageMessageHandler,
  watchesKeys: boolean,
  onFrame: (frame: DevToolsSession) => void,
): void {
  page.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const frame = page.child(sessionId)
    const frameHandler: PageMessageHandler = {
      ...handler,
      async onMenuWanted({ point, ...target }) {
        const { x, y } = await placeOf(targetInfo.targetId, page)
        handler.onMenuWanted({ point: { x: x + point.x, y: y + point.y }, ...target })
      },
    }
    hear(frame, frameHandler, watchesKeys)
    onFrame(frame)
    followFrames(frame, frameHandler, watchesKeys, onFrame)
    frame.post('Runtime.runIfWaitingForDebugger')
  })
  page.post('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'iframe' }],
  })
}

function hear(frame: DevToolsSession, handler: PageMessageHandler, watchesKeys: boolean): void {
  const messages = new PageMessages(frame, handler)
  frame.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    if (name === 'shellPost') messages.receive(executionContextId, payload)
  })
  frame.on('Fetch.requestPaused', async ({ requestId, request }) => {
    const text = await messages.blockingAnswer(Number(new URL(request.url).search.slice(1)))
    fulfil(frame, requestId, new Response(text), '*')
  })
  frame.post('Page.enable')
  frame.post('Runtime.enable')
  frame.post('Runtime.addBinding', { name: 'shellPost', executionContextName: BRIDGE_WORLD })
  frame.post('Page.addScriptToEvaluateOnNewDocument', { source: outsidePageScript() })
  frame.post('Page.addScriptToEvaluateOnNewDocument', {
    source: outsideWorldScript(watchesKeys),
    worldName: BRIDGE_WORLD,
  })
  frame.post('Fetch.enable', { patterns: [{ urlPattern: ANSWERS_TO_ANY_PAGE }] })
}

/** Returns the position of a frame in the page around it. */
async function placeOf(frameId: string, page: DevToolsSession): Promise<Point> {
  await page.send('DOM.enable', {})
  const { backendNodeId } = await page.send('DOM.getFrameOwner', { frameId })
  const { model } = await page.send('DOM.getBoxModel', { backendNodeId })
  page.post('DOM.disable')
  const [x = 0, y = 0] = model.content
  return { x, y }
}
