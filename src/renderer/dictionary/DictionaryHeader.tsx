/*
 * Renders the title of the dictionary screen, a count of terms and the import buttons. It holds no
 * state: the counts come from `filters`, the progress of the imports from the view state. The
 * system imports start through `actions`, while the button for the import drawer only sends a
 * toggle to the store.
 */
import { BookDown, Contact, FileDown } from 'lucide-react'
import { MAX_DICTIONARY_ENTRIES } from '#shared/dictionary/import'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { IS_MAC } from '../widgets/platform'
import { Spinner } from '../widgets/Spinner'
import type { DictionaryActions } from './dictionary-actions'
import type { DictionaryFilters } from './dictionary-list'
import type { DictionaryViewState, DictionaryViewStore } from './dictionary-view-state'
import './DictionaryHeader.css'

interface DictionaryHeaderProps {
  /**
   * Only these parts of the view state are read: whether the drawer is open and whether either
   * system import is running.
   */
  state: Pick<DictionaryViewState, 'importDrawer' | 'systemImport' | 'contactsImport'>
  store: DictionaryViewStore
  actions: Pick<DictionaryActions, 'importSystemDictionary' | 'importContacts'>
  filters: DictionaryFilters
}

/** Shows how many terms the dictionary has, and the buttons that import more. */
export function DictionaryHeader({ state, store, actions, filters }: DictionaryHeaderProps) {
  const { t } = useI18n()
  // The two numbers on view change their meaning. If 3 of 10 terms are enabled, the text gives 3 /
  // 10; if all 10 are enabled, it gives 10 against the maximum size of the dictionary.
  const { enabledCount, total } = filters
  // Each import has its own flag, so one that is running disables only its own button and swaps
  // only that icon for a spinner.
  const isImportingWords = state.systemImport === 'importing'
  const isImportingContacts = state.contactsImport === 'importing'
  return (
    <>
      <header className="list-screen__header">
        <h1>{t('词典')}</h1>
        <p>{t('添加人名、产品名或专业术语，听写时优先准确识别。')}</p>
      </header>
      <div className="dictionary-header__terms">
        <h2>{t('自定义词典')}</h2>
        <p>
          {enabledCount < total
            ? t('已启用 {{enabled}} / {{total}}', { enabled: enabledCount, total })
            : `${total} / ${MAX_DICTIONARY_ENTRIES}`}
        </p>
        {/* Buttons for the system's dictionary and contacts, which applications can read only on a Mac. */}
        {IS_MAC && (
          <>
            <Button
              size="sm"
              variant="ghost"
              disabled={isImportingWords}
              onClick={actions.importSystemDictionary}
            >
              {isImportingWords ? <Spinner /> : <BookDown aria-hidden />}
              {t(isImportingWords ? '导入中...' : '导入系统词典')}
            </Button>
            <Button size="sm" variant="ghost" disabled={isImportingContacts} onClick={actions.importContacts}>
              {isImportingContacts ? <Spinner /> : <Contact aria-hidden />}
              {t(isImportingContacts ? '读取中...' : '导入通讯录')}
            </Button>
          </>
        )}
        <Button
          size="sm"
          variant="ghost"
          aria-pressed={state.importDrawer !== null}
          onClick={() => store.send({ type: 'importDrawer.toggle' })}
        >
          <FileDown aria-hidden />
          {t('导入词典')}
        </Button>
      </div>
    </>
  )
}
