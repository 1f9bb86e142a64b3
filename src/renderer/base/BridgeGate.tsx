import { createContext, type ReactNode, useContext, useState } from 'react'
import { getDesktopApi, type PageApi } from './bridge/desktop-api'
import { BootErrorPanel } from './ErrorPanel'
import { useI18n } from './i18n'

const NO_BRIDGE = '桌面桥接不可用，page-bridge 与 IPC 回退均未加载。'

const DesktopApiContext = createContext<PageApi | null>(null)

/** Renders the page only if it can reach its main process. Otherwise it shows an error. */
export function BridgeGate({ children }: { children: ReactNode }) {
  const { language } = useI18n()
  const [api] = useState(getDesktopApi)
  if (!api) return <BootErrorPanel error={NO_BRIDGE} language={language} />
  return <DesktopApiContext value={api}>{children}</DesktopApiContext>
}

/** The API by which components send requests to the main process and listen to its events. */
export function useDesktopApi(): PageApi {
  const api = useContext(DesktopApiContext)
  if (!api) throw new Error('There is no BridgeGate above')
  return api
}
