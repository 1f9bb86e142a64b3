/*
 * Picks the icon and message for an empty list: a search without matches takes precedence, and
 * otherwise the kind of the filter selects the text, which is the same for all and for ungrouped
 * phrases.
 */
import { MessageSquareQuote, SearchX } from 'lucide-react'
import { useI18n } from '../base/i18n'
import type { PhraseFilter } from './phrase-filter'

/** Says why the list shows no phrases. */
export function EmptyPhrases({ isSearch, filter }: { isSearch: boolean; filter: PhraseFilter }) {
  const { t } = useI18n()
  const texts = {
    all: t('还没有常用语'),
    ungrouped: t('还没有常用语'),
    pinned: t('还没有置顶的常用语'),
    group: t('该分组还没有常用语'),
  }
  return (
    <div className="list-screen__empty" role="status">
      {isSearch ? <SearchX aria-hidden /> : <MessageSquareQuote aria-hidden />}
      <p>{isSearch ? t('没有找到匹配的常用语') : texts[filter.kind]}</p>
    </div>
  )
}
