// Notices in the overlay about sites that are loading, have failed or are being recovered.
import { isDeepStrictEqual } from 'node:util'
import type { Rectangle } from '#shared/geometry'
import type { Translate } from '#shared/i18n/translate'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import type { DealerPaneGroup } from '../panes/pane-group'
import { translator } from '../workspace/language'
import { relativeRect } from '../workspace/rects'
import type { DealerWindowManager } from '../workspace/window-manager'
import type { PaneNotice } from './content'
import { refreshOverlay } from './overlay'

const LARGEST_WIDTH = 240
const HEIGHT = 44
const HEIGHT_WITH_ACTION = 72
const GAP = 8

/** Updates a site's notice. Must be called whenever its pane is moved or closed, or has another status. */
export function syncPaneNoticeFor(manager: DealerWindowManager, sourceId: DealerSourceId): void {
  if (!manager.overlayView) return
  const { paneNotices } = manager.overlay
  const group = manager.findBySourceId(sourceId)
  const notice = group?.visible ? computePaneNotice(manager, group) : null
  if (isDeepStrictEqual(notice, paneNotices.get(sourceId) ?? null)) return
  if (notice) paneNotices.set(sourceId, notice)
  else paneNotices.delete(sourceId)
  refreshOverlay(manager)
}

export function computePaneNotice(manager: DealerWindowManager, group: DealerPaneGroup): PaneNotice | null {
  const frame = group.currentFrameBounds ?? group.layout?.frameBounds
  const t = translator(manager)
  const said = wordsAbout(group, t)
  const { layout } = manager
  if (!frame || !layout || !said) return null
  const action = said.tone === 'error' ? { id: 'reload', label: t('重试') } : null
  const place = relativeRect(frame, layout.bounds)
  const bubbleRect = computePaneNoticeBubbleRect(place, action !== null, layout.bounds)
  return { sourceId: group.sourceId, bubbleRect, ...said, action }
}

function wordsAbout(
  { status, debugEvent, title }: DealerPaneGroup,
  t: Translate,
): Pick<PaneNotice, 'message' | 'tone'> | null {
  if (status === 'loading') return { message: t('正在加载 {{title}}…', { title: t(title) }), tone: 'info' }
  if (status !== 'error') return null
  switch (debugEvent) {
    case 'render-process-gone':
      return { message: t('页面崩溃，正在恢复…'), tone: 'recovery' }
    case 'unresponsive':
      return { message: t('页面无响应，正在恢复…'), tone: 'recovery' }
    case 'ready-timeout':
      return { message: t('页面加载超时'), tone: 'error' }
    case 'recovery-exhausted':
      return { message: t('页面自动恢复失败'), tone: 'error' }
    default:
      return { message: t('页面加载失败'), tone: 'error' }
  }
}

/** Places a notice below the pane's frame if there is room, otherwise at the lower end of the frame. */
export function computePaneNoticeBubbleRect(
  frame: Rectangle,
  hasAction: boolean,
  room: Pick<Rectangle, 'width' | 'height'>,
): Rectangle {
  const height = hasAction ? HEIGHT_WITH_ACTION : HEIGHT
  // Fit the notice into the pane, which can be narrow: a small screen may show five panes side by side.
  const width = Math.max(0, Math.min(LARGEST_WIDTH, frame.width - 2 * GAP))
  const centred = Math.round(frame.x + frame.width / 2 - width / 2)
  const bottom = frame.y + frame.height
  const fitsBelow = bottom + GAP + height <= room.height
  return {
    x: Math.max(0, Math.min(centred, room.width - width)),
    y: fitsBelow ? bottom + GAP : Math.max(frame.y, bottom - height - GAP),
    width,
    height,
  }
}
