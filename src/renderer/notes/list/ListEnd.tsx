import { useEffect, useEffectEvent, useRef } from 'react'
import { useI18n } from '../../base/i18n'

/** Stands below the rows that are drawn, and tells when the user has scrolled to it. */
export function ListEnd({ onReached }: { onReached: () => void }) {
  const { t } = useI18n()
  const element = useRef<HTMLParagraphElement>(null)
  const reach = useEffectEvent(onReached)
  useEffect(() => {
    const observer = new IntersectionObserver(
      entries => {
        if (entries.at(-1)!.isIntersecting) reach()
      },
      { threshold: 0.1 },
    )
    observer.observe(element.current!)
    return () => observer.disconnect()
  }, [])
  return (
    <p ref={element} className="notes-list__end">
      {t('加载更多…')}
    </p>
  )
}
