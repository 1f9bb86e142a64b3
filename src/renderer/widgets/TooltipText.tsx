import type { DealerTooltipRequest } from '#shared/dealer/overlay'
import './bubbles.css'

/** The text and the keys of a tooltip, whichever window draws it. */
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
