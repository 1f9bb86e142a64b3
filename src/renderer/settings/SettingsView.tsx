/*
 * Shows a vertical list of tabs and the panel of the selected one. Clicks, keys and requests from
 * elsewhere in the program all go through `select`, which changes the tab and scrolls the content
 * to its top. The panels are all rendered, and `RetainedView` gets told which one is active, so
 * that text typed in a tab is there on return. The selection is a panel object compared by
 * identity, so the caller must pass the same objects at each render.
 */
import type { LucideIcon } from 'lucide-react'
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '../base/i18n'
import { LoadedView, type ViewCode } from '../base/LoadedView'
import { useSnapshot } from '../base/snapshots'
import { useIsViewShown, useRequestedTab, ViewShownProvider } from '../base/view-state'
import { PlainButton } from '../widgets/Button'
import { classNames } from '../widgets/class-names'
import { KEYBOARD_FOCUS_RING } from '../widgets/keyboard-focus-ring'
import { PageSidebar, PageSidebarHeader, PageSidebarList } from '../widgets/PageSidebar'
import { RetainedView } from '../widgets/RetainedView'
import './SettingsView.css'

export interface SettingsTab {
  id: string
  /** The tab's name as a translation key. The subtitle is one, too. */
  label: string
  subtitle: string
  icon: LucideIcon
}

interface SettingsPanel extends SettingsTab {
  /**
   * Used to load the panel's component, and to fetch it early when its tab is pointed at or
   * focused.
   */
  code: ViewCode
}

/** A list of tabs, and beside it the panel of the selected one. Each panel keeps its state while another is shown. */
export function SettingsView({ panels }: { panels: readonly SettingsPanel[] }) {
  const { t } = useI18n()
  const isShown = useIsViewShown()
  // Becomes the key of the account panel below. As a plain string, it stays equal until the email
  // or the demo revision changes.
  const account = useSnapshot(({ auth, demoMode }) => `${auth.email ?? ''}:${demoMode.revision}`)
  const tabsRef = useRef<HTMLDivElement>(null)
  const contentRef = useRef<HTMLDivElement>(null)
  const request = useRequestedTab()
  // A missing or unknown id leads to the first panel, so `panels` must not be empty.
  const find = (id: string | undefined) => panels.find(panel => panel.id === id) ?? panels[0]!
  // Starts with the requested tab, so the first render already shows it.
  const [selected, setSelected] = useState(() => find(request.settingsTab))

  const select = (panel: SettingsPanel) => {
    setSelected(panel)
    // All panels share this scrolling element; without the reset, a tab would open at the position
    // of the one before.
    contentRef.current?.scrollTo(0, 0)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once for each request
  useLayoutEffect(() => {
    // A request without a tab keeps the current one. The effect depends on the request object, not
    // on the id in it, so the same tab can be requested twice in a row.
    if (request.settingsTab) select(find(request.settingsTab))
  }, [request])

  // If no visible element has the focus, as after a shortcut, the selected tab gets it, for the arrow keys.
  useEffect(() => {
    const { activeElement, body } = document
    // An element that has the focus but is hidden doesn't count. A visible one, such as a field in
    // use, keeps the focus.
    if (activeElement !== body && activeElement?.checkVisibility()) return
    tabsRef.current!.querySelector<HTMLElement>('[aria-selected="true"]')!.focus()
  }, [])

  const handleKey = (event: KeyboardEvent<HTMLElement>) => {
    const at = panels.indexOf(selected)
    // May be one step outside the list, which the remainder below corrects. With 4 tabs, ArrowUp
    // on the first gives -1, then (-1 + 4) % 4 = 3, the last; ArrowDown on the last gives 4, then
    // 8 % 4 = 0. End uses the same -1.
    const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[event.key]
    // Compares with `undefined`, since Home gives 0, which is a valid place.
    if (next === undefined) return
    // Keeps the arrow keys, Home and End from scrolling as well.
    event.preventDefault()
    const place = (next + panels.length) % panels.length
    select(panels[place]!)
    // The tabs are rendered in the order of `panels`, so the same index finds the button.
    event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')[place]!.focus()
  }

  return (
    <div className="settings">
      <PageSidebar kind="navigation" className="settings-nav">
        <PageSidebarHeader>
          <h1>{t('设置')}</h1>
        </PageSidebarHeader>
        <PageSidebarList
          ref={tabsRef}
          role="tablist"
          aria-label={t('设置')}
          aria-orientation="vertical"
          onKeyDown={handleKey}
        >
          {panels.map(panel => {
            const { id, label, icon: Icon, code } = panel
            const isSelected = panel === selected
            // Only the selected tab has `tabIndex` 0, so the list is a single stop for the Tab key
            // and the arrow keys move within it.
            return (
              <PlainButton
                key={id}
                id={`settings-tab-${id}`}
                className={classNames('nav-button', isSelected && 'nav-button--active')}
                role="tab"
                aria-selected={isSelected}
                aria-controls={`settings-panel-${id}`}
                tabIndex={isSelected ? 0 : -1}
                onClick={() => select(panel)}
                onPointerEnter={code.prefetch}
                onFocus={code.prefetch}
              >
                <Icon size={16} aria-hidden />
                {t(label)}
              </PlainButton>
            )
          })}
        </PageSidebarList>
      </PageSidebar>
      <div ref={contentRef} className="settings__content">
        <div
          id={`settings-panel-${selected.id}`}
          className="tab-panel"
          role="tabpanel"
          aria-labelledby={`settings-tab-${selected.id}`}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the panel takes the focus, so that the keyboard scrolls it
          tabIndex={0}
          {...KEYBOARD_FOCUS_RING}
        >
          <header className="settings__header">
            <h2>{t(selected.label)}</h2>
            <p>{t(selected.subtitle)}</p>
          </header>
          {panels.map(({ id, code }) => (
            <RetainedView key={id} active={id === selected.id}>
              <ViewShownProvider value={isShown && id === selected.id}>
                {/* Each account gets a new account panel, without data loaded or typed for another. */}
                <LoadedView key={id === 'account' ? account : undefined} code={code} />
              </ViewShownProvider>
            </RetainedView>
          ))}
        </div>
      </div>
    </div>
  )
}
