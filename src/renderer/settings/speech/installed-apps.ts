import { useCallback, useEffect, useRef, useState } from 'react'
import type { InstalledApp } from '#shared/settings/schema'
import { useDesktopApi } from '../../base/BridgeGate'

export interface InstalledAppList {
  apps: readonly InstalledApp[]
  loading: boolean
  loadFailed: boolean
  /** Loads the installed applications, unless some are already known. */
  load: () => Promise<void>
}

/** The installed applications. While none are known, showing the tab or focusing the search loads them. */
export function useInstalledApps(): InstalledAppList {
  const api = useDesktopApi()
  const [list, setList] = useState({ apps: [] as InstalledApp[], loading: true, loadFailed: false })
  const isDue = useRef(true)
  const load = useCallback(async () => {
    if (!isDue.current) return
    isDue.current = false
    try {
      const apps = await api.listInstalledApps()
      isDue.current = apps.length === 0
      setList({ apps, loading: false, loadFailed: false })
    } catch (error) {
      console.error('[nuv-renderer] list installed apps failed', error)
      isDue.current = true
      setList({ apps: [], loading: false, loadFailed: true })
    }
  }, [api])
  useEffect(() => void load(), [load])
  return { ...list, load }
}

export interface InstalledAppIcons {
  /** URLs of the icons, by the application's identifier. */
  urls: ReadonlyMap<string, string>
  /** Loads the icons that are neither loaded nor being loaded yet. */
  load: (identifiers: string[]) => void
}

export function useInstalledAppIcons(): InstalledAppIcons {
  const api = useDesktopApi()
  const [urls, setUrls] = useState<ReadonlyMap<string, string>>(new Map())
  const asked = useRef(new Set<string>())
  const load = useCallback(
    async (identifier: string) => {
      if (asked.current.has(identifier)) return
      asked.current.add(identifier)
      const url = await api.getInstalledAppIcon(identifier).catch(error => {
        console.error('[nuv-renderer] load installed app icon failed', error)
        return null
      })
      if (url) setUrls(known => new Map(known).set(identifier, url))
      else asked.current.delete(identifier)
    },
    [api],
  )
  return { urls, load: useCallback(identifiers => identifiers.forEach(load), [load]) }
}
