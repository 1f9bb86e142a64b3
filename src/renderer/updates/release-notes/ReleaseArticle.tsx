/*
 * Renders one release note as an article, in English or in the note's default language. The
 * Markdown body becomes an HTML string, converted again only when the body changes, so React has
 * no handlers on the links inside it. One click handler on the container catches clicks on them
 * instead. The article keeps no state: a cover that fails to load is reported to the parent.
 */
import { type MouseEvent, useMemo } from 'react'
import type { ReleaseNote } from '#shared/updates/records'
import { useI18n } from '../../base/i18n'
import { renderSanitizedMarkdown } from '../../note-text/sanitize'
import { formatReleaseDate } from './release-date'

interface ReleaseArticleProps {
  note: ReleaseNote
  onCoverMissing: () => void
}

export function ReleaseArticle({ note, onCoverMissing }: ReleaseArticleProps) {
  const { t, language, dateLocale } = useI18n()
  const { version, date, coverUrl } = note
  // Only `en` takes the English pair; every other language gets `title` and `body`.
  const [title, body] = language === 'en' ? [note.titleEn, note.bodyEn] : [note.title, note.body]
  const html = useMemo(() => renderSanitizedMarkdown(body), [body])
  return (
    <article className="release-notes__article selectable">
      <p className="release-notes__facts">
        <time dateTime={date}>{formatReleaseDate(date, dateLocale, 'long')}</time>
        <span>{t('版本 {{version}}', { version })}</span>
      </p>
      <h3>{title}</h3>
      {coverUrl && (
        <img
          className="release-notes__cover"
          src={coverUrl}
          alt=""
          width={664}
          height={168}
          onError={onCoverMissing}
        />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: handles clicks on its links */}
      <div
        className="release-notes__body"
        onClick={openOutside}
        // biome-ignore lint/security/noDangerouslySetInnerHtml: renderSanitizedMarkdown has cleaned it
        dangerouslySetInnerHTML={{ __html: html }}
      />
    </article>
  )
}

/** Opens links in the user's browser, not in the application's window. */
function openOutside(event: MouseEvent): void {
  // The click may land on an element inside a link, such as bold text, so the search goes upwards
  // from there.
  const link = (event.target as Element).closest('a[href]')
  if (!link) return
  event.preventDefault()
  window.open(link.getAttribute('href')!)
}
