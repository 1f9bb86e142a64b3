import { useState } from 'react'

/** The application's icon, or the first letter of its name. */
export function InstalledAppIcon({ name, url }: { name: string; url?: string }) {
  const [failedUrl, setFailedUrl] = useState<string>()
  if (url && url !== failedUrl) {
    return <img className="app-icon" src={url} alt="" onError={() => setFailedUrl(url)} />
  }
  const [letter = 'A'] = name.trim()
  return (
    <span className="app-icon app-icon--letter" aria-hidden>
      {letter.toUpperCase()}
    </span>
  )
}
