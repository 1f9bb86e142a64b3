import {
  autoUpdate,
  computePosition,
  flip,
  inline,
  offset,
  shift,
  type VirtualElement,
} from '@floating-ui/dom'
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { ChevronDown, Ellipsis, Mic, WandSparkles } from 'lucide-react'
import {
  type MouseEvent,
  type KeyboardEvent as ReactKeyboardEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { ContextMenu } from '../../widgets/ContextMenu'
import { FloatingLayer } from '../../widgets/floating-layer'
import { IconButton } from '../../widgets/IconButton'
import { type ContextMenuItem, useContextMenu } from '../../widgets/useContextMenu'
import {
  BLOCK_TYPES,
  currentBlockType,
  INLINE_MARKS,
  INSERT_TABLE,
  LINK_MARK,
  TABLE_COMMANDS,
  turnInto,
} from './bubble-menu-items'
import { LinkEditorRow } from './LinkEditorRow'
import { selectedEnds } from './selected-range'
import { type SelectionAction, selectionAction } from './selection-action'
import { useSettledSelection } from './useSettledSelection'
import './NoteBubbleMenu.css'

export interface SelectionHandlers {
  /** The menu has a button for each of these handlers that is given. */
  onFormatSelection?: (action: SelectionAction) => void
  onVoiceEditSelection?: (action: SelectionAction) => void
}

interface NoteBubbleMenuProps extends SelectionHandlers {
  editor: Editor
  /** Element around the editor. While the pointer is pressed in it, the menu is hidden. */
  shell: RefObject<HTMLElement | null>
  isHidden: boolean
}

/** Menu that floats above the selection, or above the table that holds the cursor. */
export function NoteBubbleMenu({ editor, shell, isHidden, ...handlers }: NoteBubbleMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  const [layer, setLayer] = useState<HTMLElement | null>(null)
  const settled = useSettledSelection(editor, shell, menu)
  const isShown = settled !== null && !isHidden
  useLayoutEffect(() => {
    return settled && isShown ? keepAbove(menu.current!, selectedPlace(editor)) : undefined
  }, [isShown, settled, editor])

  // Tab moves the focus from the text into the menu, unless the text uses the key, as in a list or table.
  // Escape moves it back.
  useEffect(() => {
    if (!isShown) return
    const enter = (event: KeyboardEvent) => {
      if (event.key !== 'Tab' || event.shiftKey || event.defaultPrevented) return
      event.preventDefault()
      menu.current?.querySelector('button')?.focus()
    }
    const { dom } = editor.view
    dom.addEventListener('keydown', enter)
    return () => dom.removeEventListener('keydown', enter)
  }, [isShown, editor])
  const leave = (event: ReactKeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    editor.commands.focus()
  }

  const keepFocusInText = (event: MouseEvent) => {
    if (!(event.target instanceof HTMLInputElement)) event.preventDefault()
  }
  if (!isShown) return null
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the handlers only manage the focus
    <div ref={menu} className="note-bubble" onMouseDown={keepFocusInText} onKeyDown={leave}>
      {/* Menus opened from this menu are inside it: if the focus went elsewhere, this menu would close. */}
      <FloatingLayer value={layer}>
        <BubbleContent editor={editor} {...handlers} />
      </FloatingLayer>
      <div ref={setLayer} />
    </div>,
    document.body,
  )
}

function BubbleContent({
  editor,
  onFormatSelection,
  onVoiceEditSelection,
}: SelectionHandlers & { editor: Editor }) {
  const { t } = useI18n()
  const [isLinking, setLinking] = useState(false)
  const menu = useContextMenu()
  const { blockType, activeMarks, isInTable } = useEditorState({
    editor,
    selector: () => ({
      blockType: currentBlockType(editor),
      activeMarks: [...INLINE_MARKS, LINK_MARK].map(({ key }) => key).filter(key => editor.isActive(key)),
      isInTable: editor.isActive('table'),
    }),
  })
  if (isLinking) return <LinkEditorRow editor={editor} onClose={() => setLinking(false)} />

  const BlockIcon = blockType.icon
  const blockItems: ContextMenuItem[] = BLOCK_TYPES.map(type => ({
    label: t(type.label),
    icon: <type.icon />,
    checked: type === blockType,
    onClick: () => turnInto(editor, type),
  }))
  const moreItems: ContextMenuItem[] = (isInTable ? TABLE_COMMANDS : [INSERT_TABLE]).map(command => ({
    label: t(command.label),
    danger: command.danger,
    onClick: () => command.run(editor.chain().focus()).run(),
  }))

  return (
    <div className="note-bubble__bar" role="toolbar">
      {(onFormatSelection || onVoiceEditSelection) && (
        <div className="note-bubble__group">
          {onFormatSelection && (
            <Button
              variant="ghost"
              size="sm"
              aria-label={t('AI 格式化')}
              onClick={() => onFormatSelection(selectionAction(editor))}
            >
              <WandSparkles />
              {t('格式化')}
            </Button>
          )}
          {onVoiceEditSelection && (
            <Button variant="ghost" size="sm" onClick={() => onVoiceEditSelection(selectionAction(editor))}>
              <Mic />
              {t('语音改写')}
            </Button>
          )}
        </div>
      )}
      {!isInTable && (
        <div className="note-bubble__group">
          <Button
            variant="ghost"
            size="sm"
            aria-label={t('转换为')}
            aria-haspopup="menu"
            onClick={event => menu.openBelow(event.currentTarget, blockItems)}
          >
            <BlockIcon />
            {t(blockType.label)}
            <ChevronDown className="note-bubble__chevron" />
          </Button>
        </div>
      )}
      <div className="note-bubble__group">
        {INLINE_MARKS.map(({ key, label, icon: Icon, run }) => (
          <IconButton
            key={key}
            label={t(label)}
            side="top"
            isPressed={activeMarks.includes(key)}
            onClick={() => run(editor.chain().focus()).run()}
          >
            <Icon />
          </IconButton>
        ))}
        <IconButton
          label={t(LINK_MARK.label)}
          side="top"
          isPressed={activeMarks.includes(LINK_MARK.key)}
          onClick={() => setLinking(true)}
        >
          <LINK_MARK.icon />
        </IconButton>
      </div>
      <div className="note-bubble__group">
        <IconButton
          label={t('更多')}
          side="top"
          aria-haspopup="menu"
          onClick={event => menu.openBelow(event.currentTarget, moreItems)}
        >
          <Ellipsis />
        </IconButton>
      </div>
      <ContextMenu state={menu.state} onClose={menu.close} />
    </div>
  )
}

/**
 * Returns the position of the selection, which is measured anew each time, line by line. In a table it is the
 * position of the whole table, or the menu would hide the row above.
 */
function selectedPlace(editor: Editor): VirtualElement {
  const { view, state } = editor
  const contextElement = view.dom
  const { node } = view.domAtPos(state.selection.from)
  const table = (node instanceof Element ? node : node.parentElement!).closest('table')
  if (table) return { getBoundingClientRect: () => table.getBoundingClientRect(), contextElement }
  const ends = selectedEnds(editor)
  return {
    getBoundingClientRect: () => around(ends.map(end => end.getBoundingClientRect())),
    getClientRects: () => ends.flatMap(end => [...end.getClientRects()]),
    contextElement,
  }
}

function around(places: DOMRect[]): DOMRect {
  const [left, top] = [
    Math.min(...places.map(place => place.left)),
    Math.min(...places.map(place => place.top)),
  ]
  const right = Math.max(...places.map(place => place.right))
  const bottom = Math.max(...places.map(place => place.bottom))
  return new DOMRect(left, top, right - left, bottom - top)
}

const EDGE = 12

/** Keeps the menu above or, without room there, below the selection until the returned function is called. */
function keepAbove(menu: HTMLElement, place: VirtualElement): () => void {
  return autoUpdate(place, menu, async () => {
    const { x, y } = await computePosition(place, menu, {
      strategy: 'fixed',
      placement: 'top',
      middleware: [inline(), offset(8), flip({ padding: EDGE }), shift({ padding: EDGE, crossAxis: true })],
    })
    // Sets `left` and `top`: with `translate`, menus inside this one would be positioned relative to it.
    Object.assign(menu.style, { left: `${Math.round(x)}px`, top: `${Math.round(y)}px` })
    menu.dataset.placed = ''
  })
}
