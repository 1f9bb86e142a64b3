import type { DealerTooltipRequest } from '#shared/dealer/overlay'
import './bubbles.css'

/** What stands in a tooltip, in whichever window it is drawn. */
export function TooltipText({ content, shortcut }: Pick<DealerTooltipRequest, 'content' | 'shortcut'>) {
  return (
    <>
      <span className="nuv-tooltip__label">{content}</span>
      {shortcut.length > 0 && (
        <span className="nuv-tooltip__keys">
          {shortcut.map(key => (
            <kbd key={key} className="nuv-tooltip__kbd">
              {key}
            </kbd>
          ))}
        </span>
      )}
    </>
  )
}
