import type { CancellableEvent, KeyInput } from '#desktop/contract'
import type { DealerPaneAction } from '#shared/dealer/records'
import type { SessionPlatform } from '#shared/dictation/records'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { platformName } from '../../main/base/platform'
import { restoreClosedPane } from '../panes/closing'
import { cycleFocusedPane, performPaneAction, toggleExpanded } from '../panes/pane-actions'
import { focusActivePane, focusWorkspacePage, markActivePane } from '../panes/pane-focus'
import type { DealerWindowManager } from '../workspace/window-manager'

const ZOOM_KEYS = ['+', '=', '-', '0']

/** Shortcuts that act on one site, pressed together with Control, or with Command on macOS. */
const PANE_SHORTCUTS: Record<string, DealerPaneAction> = {
  r: 'reload',
  'shift+c': 'copy-url',
  arrowleft: 'go-back',
  arrowright: 'go-forward',
}

/**
 * Handles a key pressed in a site, or in the workspace's own page when `sourceId` is `null`. The page doesn't
 * get keys that are shortcuts of the workspace.
 */
export function handleDealerKeyboardShortcut(
  manager: DealerWindowManager,
  sourceId: DealerSourceId | null,
  event: CancellableEvent,
  input: KeyInput,
  platform: SessionPlatform = platformName(),
): void {
  const run = findShortcut(manager, sourceId, input, platform)
  if (!run) return
  event.preventDefault()
  run()
}

function findShortcut(
  manager: DealerWindowManager,
  sourceId: DealerSourceId | null,
  { type, key, control, meta, alt, shift, isInText }: KeyInput,
  platform: SessionPlatform,
): (() => void) | null {
  if (type !== 'keyDown') return null
  const name = key.toLowerCase()
  if (name === 'tab' && control && !meta && !alt) return () => cycleFocusedPane(manager, shift ? -1 : 1)
  const isCommand = platform === 'macos' ? meta : control
  if (!isCommand || alt) return null
  // Leave the arrow keys to a text field: going back to another page would lose the user's text.
  if (isInText && name.startsWith('arrow')) return null
  // Zoom keys do nothing: pages in the workspace have a fixed size.
  if (ZOOM_KEYS.includes(name)) return () => {}
  if (name === 'f6') return () => (sourceId ? focusWorkspacePage(manager) : focusActivePane(manager))
  const keys = shift ? `shift+${name}` : name
  if (keys === 'shift+t') return () => restoreClosedPane(manager)

  const group = manager.findBySourceId(sourceId ?? manager.activeSourceId) ?? manager.groups[0]
  if (!group) return null
  if (sourceId) markActivePane(manager, group.sourceId)
  if (keys === 'shift+d') return () => toggleExpanded(manager, group.sourceId)
  // Control+W closes the pane only on Windows. On macOS, the application menu has the shortcut for that.
  const action = keys === 'w' && platform === 'windows' ? 'close' : PANE_SHORTCUTS[keys]
  return action ? () => performPaneAction(manager, group.sourceId, action) : null
}
