import type { ReactNode } from 'react'
import './StagedPage.css'

interface StagedPageProps {
  /** A demonstration, which says nothing that the page itself doesn't. */
  stage: ReactNode
  /** Stands at the top, across from the icon. */
  corner?: ReactNode
  children: ReactNode
}

/** For the compact window: what the user has to do, beside a demonstration of what it is good for. */
export function StagedPage({ stage, corner, children }: StagedPageProps) {
  return (
    <main className="staged-page">
      <section className="staged-page__panel">
        <header className="staged-page__header">
          <img src="/icon.png" alt="" width={44} height={44} />
          {corner}
        </header>
        {children}
      </section>
      <div className="staged-page__stage" aria-hidden>
        {stage}
      </div>
    </main>
  )
}
