import { type ReactNode, useState } from 'react'
import { BootErrorPanel } from '../shell/ErrorPanel'
import { getDesktopApi, type PageApi } from './bridge/desktop-api'
import { useI18n } from './i18n'

const NO_BRIDGE = '桌面桥接不可用，page-bridge 与 IPC 回退均未加载。'

/** Nothing can be shown without the process behind the page. */
export function BridgeGate({ children }: { children: (api: PageApi) => ReactNode }) {
  const { language } = useI18n()
  const [api] = useState(getDesktopApi)
  return api ? children(api) : <BootErrorPanel error={NO_BRIDGE} language={language} />
}
