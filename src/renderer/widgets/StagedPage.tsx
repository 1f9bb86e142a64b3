import type { ReactNode } from 'react'
import './StagedPage.css'

interface StagedPageProps {
  /** A demonstration of the application. Screen readers skip it, because the page's text says the same. */
  stage: ReactNode
  /** Content for the upper right corner of the form's panel, across from the application's icon. */
  corner?: ReactNode
  children: ReactNode
}

/** The layout of sign-in and set-up in the compact window: a form, and a demonstration beside it. */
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
