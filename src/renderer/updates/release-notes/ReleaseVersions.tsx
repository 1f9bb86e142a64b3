/*
 * Lists the releases as buttons and marks the selected one. The parent owns the selection: a click
 * only reports a version, and the new `selected` comes back as a prop.
 */
import type { ReleaseNoteSummary } from '#shared/updates/records'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import { classNames } from '../../widgets/class-names'
import { releaseSummaryOf, shortVersion } from '../release-title'
import { formatReleaseDate } from './release-date'

interface ReleaseVersionsProps {
  index: ReleaseNoteSummary[]
  selected: string
  onSelect: (version: string) => void
}

export function ReleaseVersions({ index, selected, onSelect }: ReleaseVersionsProps) {
  const { t, language, dateLocale } = useI18n()
  return (
    <nav className="release-notes__versions" aria-label={t('历史版本')}>
      {index.map(({ version, date, title, titleEn }) => {
        // Compares the full versions, because the label may be shortened: 9.1.0 reads "9.1".
        const isSelected = version === selected
        return (
          <PlainButton
            key={version}
            ref={isSelected ? bringIntoView : undefined}
            className={classNames('release-notes__version', isSelected && 'is-selected')}
            aria-current={isSelected || undefined}
            onClick={() => onSelect(version)}
          >
            <small>
              {formatReleaseDate(date, dateLocale, 'short')} · {shortVersion(version)}
            </small>
            {releaseSummaryOf(language === 'en' ? titleEn : title)}
          </PlainButton>
        )
      })}
    </nav>
  )
}

/**
 * Defined outside the component so that it stays the same function in each render. React then
 * calls it only when a button gains or loses the ref, not on each render, which would undo the
 * user's scrolling.
 */
const bringIntoView = (element: Element | null) => element?.scrollIntoView({ block: 'nearest' })
