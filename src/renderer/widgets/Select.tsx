/*
 * Builds a drop-down from `<option>` children, which are read into entries for drawing, with their
 * groups, and a flat list of options for the keyboard. `highlight` is an index into that flat
 * list, moved by both keys and pointer, and is separate from the selected `value`, which the
 * parent owns. Opening sets the highlight and renders the menu into a floating layer; layout
 * effects then place it and scroll to the highlight before the first paint. Choosing reports the
 * value and closes the menu.
 */
import { Check, ChevronDown } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, use, useId, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { PlainButton } from './Button'
import { classNames } from './class-names'
import { ControlHint } from './control-hint'
import { useFloatingLayer } from './floating-layer'
import { ListKeys } from './list-keys'
import { placeSelectMenu } from './menu-placement'
import { readSelectOptions, type SelectOption } from './select-options'
import { useDismissal } from './useDismissal'
import './Select.css'

interface SelectProps {
  value: string
  onChange: (value: string) => void
  /** The options: `<option>` elements, also in `<optgroup>`s. */
  children: ReactNode
  className?: string
  icon?: ReactNode
  ariaLabel?: string
}

/** A drop-down list. The keyboard focus stays on the control, and the menu floats above the page. */
export function Select({ value, onChange, children, className, icon, ariaLabel }: SelectProps) {
  const { entries, options } = readSelectOptions(children)
  // Undefined when no option has this value. The control then shows a blank label, and the menu
  // opens with the first option highlighted.
  const current = options.find(option => option.value === value)
  const [isOpen, setIsOpen] = useState(false)
  const [highlight, setHighlight] = useState(-1)
  // Created once and kept across renders, so that any state it holds between key presses survives.
  const [listKeys] = useState(() => new ListKeys())
  const controlRef = useRef<HTMLDivElement>(null)
  const menuRef = useRef<HTMLDivElement>(null)
  const menuId = useId()
  const layer = useFloatingLayer()
  const close = () => setIsOpen(false)

  // Both elements are needed: the menu is rendered through a portal, so in the DOM it isn't inside
  // the control, and a press on an option would otherwise count as outside.
  useDismissal(isOpen, [controlRef, menuRef], { onPressOutside: close, onEscape: close })

  // The menu is placed once, when it opens: it doesn't follow when the page scrolls.
  useLayoutEffect(() => {
    const menu = menuRef.current
    if (!isOpen || !menu) return
    // The height is that of the whole content plus the borders, even if CSS limits the menu: a
    // scroll height of 400, an offset height of 202 and a client height of 200 give 402. If the
    // sum is 0, 260 is used.
    const { placement, ...position } = placeSelectMenu(
      controlRef.current!.getBoundingClientRect(),
      {
        width: menu.offsetWidth,
        height: menu.scrollHeight + menu.offsetHeight - menu.clientHeight || 260,
      },
      { width: window.innerWidth, height: window.innerHeight },
    )
    menu.dataset.placement = placement
    // Everything left after taking out `placement` is a style property with a number of pixels.
    for (const [name, pixels] of Object.entries(position)) {
      menu.style[name as keyof typeof position] = `${pixels}px`
    }
  }, [isOpen])

  // Declared after the placing effect and so run after it: on opening, the menu has its final size
  // before it scrolls to the highlighted option.
  useLayoutEffect(() => {
    if (isOpen)
      menuRef.current?.querySelector(`[data-idx="${highlight}"]`)?.scrollIntoView({ block: 'nearest' })
  }, [isOpen, highlight])

  const open = () => {
    // Starts from the selected option each time, not from where the highlight was when the menu
    // last closed.
    setHighlight(current?.index ?? 0)
    setIsOpen(true)
  }
  const choose = (option: SelectOption | undefined) => {
    // The highlight may point at no option, as when the list is empty. Enter then changes nothing
    // and leaves the menu open.
    if (!option) return
    // Also called when the chosen option is already the selected one.
    onChange(option.value)
    close()
  }

  const handleKey = (event: KeyboardEvent) => {
    // Doesn't return here: `isOpen` keeps this render's value for the rest of the handler. Unless
    // `listKeys` takes the key, Tab reaches the final `return` and the browser moves the focus on.
    if (event.key === 'Tab') close()
    const isChoice = event.key === 'Enter' || event.key === ' '
    const labels = options.map(({ label }) => label)
    // Asked before Enter and Space are treated as a choice, so a key that it answers with an index
    // only moves the highlight. A closed menu doesn't ask it.
    const next = isOpen ? listKeys.follow(event, labels, highlight) : undefined
    if (next !== undefined) setHighlight(next)
    else if (isOpen && isChoice) choose(options[highlight])
    else if (!isOpen && (isChoice || event.key === 'ArrowDown')) open()
    else return
    // Reached only for handled keys. Without it, Space and the arrow keys would also scroll the
    // page.
    event.preventDefault()
  }

  // Has to match between the option and `aria-activedescendant`, since the focus never enters the
  // menu.
  const optionId = (index: number) => `${menuId}-${index}`
  const renderOption = (option: SelectOption) => (
    <PlainButton
      key={option.index}
      id={optionId(option.index)}
      role="option"
      tabIndex={-1}
      aria-selected={option === current}
      data-idx={option.index}
      className={classNames(
        'nuv-select__item',
        option === current && 'nuv-select__item--selected',
        option.index === highlight && 'nuv-select__item--focused',
      )}
      onPointerMove={() => setHighlight(option.index)}
      onClick={() => choose(option)}
    >
      <span>{option.label}</span>
      {option === current && <Check size={16} aria-hidden />}
    </PlainButton>
  )

  return (
    <div
      ref={controlRef}
      className={classNames('nuv-select', isOpen && 'nuv-select--open', className)}
      role="combobox"
      tabIndex={0}
      aria-label={ariaLabel}
      aria-describedby={use(ControlHint)}
      aria-haspopup="listbox"
      aria-expanded={isOpen}
      aria-controls={isOpen ? menuId : undefined}
      aria-activedescendant={isOpen && highlight >= 0 ? optionId(highlight) : undefined}
      onKeyDown={handleKey}
    >
      <PlainButton
        className="nuv-select__trigger"
        tabIndex={-1}
        // Passes the focus on to the combobox around the button, which shows no focus ring after a click.
        onFocus={() => controlRef.current?.focus()}
        onClick={isOpen ? close : open}
      >
        {icon}
        <span className="nuv-select__value">{current?.label ?? '\u00a0'}</span>
        <ChevronDown className="nuv-select__chevron" size={14} aria-hidden />
      </PlainButton>
      {isOpen &&
        createPortal(
          <div
            ref={menuRef}
            id={menuId}
            className="floating-panel nuv-select__menu"
            role="listbox"
            aria-label={ariaLabel}
            onMouseDown={event => event.preventDefault()}
          >
            {entries.map(entry =>
              entry.kind === 'option' ? (
                renderOption(entry)
              ) : (
                // biome-ignore lint/a11y/useSemanticElements: a group of options, not of fields
                <div key={`group ${entry.items[0]!.index}`} role="group" aria-label={entry.label}>
                  <div className="nuv-select__group-label" aria-hidden>
                    {entry.label}
                  </div>
                  {entry.items.map(renderOption)}
                </div>
              ),
            )}
          </div>,
          layer,
        )}
    </div>
  )
}
