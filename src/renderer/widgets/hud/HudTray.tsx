import { type ReactNode, useEffect, useState } from 'react'
import { hudTextNeedsWide } from '#shared/hud/layout'
import './HudTray.css'

const RETRACTION_MS = 380

interface HudTrayProps {
  isActive: boolean
  /** The tray's content. With `null`, the tray slides back under the pill with its last content. */
  children: ReactNode
}

export function HudTray({ isActive, children }: HudTrayProps) {
  const isVisible = isActive && children !== null
  const [content, setContent] = useState<ReactNode>(null)
  if (isVisible && content !== children) setContent(children)

  useEffect(() => {
    if (isVisible) return
    const timer = setTimeout(() => setContent(null), RETRACTION_MS)
    return () => clearTimeout(timer)
  }, [isVisible])

  if (!isVisible && content === null) return null
  return (
    <div className="hud-tray" data-phase={isVisible ? 'visible' : 'retracting'}>
      {isVisible ? children : content}
    </div>
  )
}

export function HudTrayText({ role, children }: { role?: 'status' | 'timer'; children: string }) {
  return (
    <p
      className="hud-tray__text"
      role={role}
      title={children}
      data-long={hudTextNeedsWide(children, false) || undefined}
    >
      {children}
    </p>
  )
}
