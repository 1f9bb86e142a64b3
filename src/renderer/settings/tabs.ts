/*
 * Holds the settings' tabs as constant data, with each icon as a component and not as a rendered
 * element, so the list is built once, outside of React.
 */
import {
  CircleUserRound,
  Database,
  FileText,
  Info,
  type LucideIcon,
  Mic,
  Palette,
  Search,
  Settings,
  Smartphone,
} from 'lucide-react'

/**
 * The union makes a misspelt id in the list a type error. The reverse isn't checked: an id that is
 * added here but has no entry in `SETTINGS_TABS` still compiles.
 */
export type SettingsTabId =
  'general' | 'account' | 'speech' | 'phone' | 'appearance' | 'dealer' | 'storage' | 'ai-notes' | 'about'

export interface SettingsTab {
  id: SettingsTabId
  /** This and the subtitle are to be translated. */
  label: string
  subtitle: string
  icon: LucideIcon
}

/** In the order of the list. */
export const SETTINGS_TABS: readonly SettingsTab[] = [
  { id: 'general', label: '通用', subtitle: '管理快捷键、语言和启动偏好。', icon: Settings },
  { id: 'account', label: '账号', subtitle: '查看个人资料和登录设备。', icon: CircleUserRound },
  { id: 'speech', label: '语音识别', subtitle: '调整语言、标点和录音方式。', icon: Mic },
  { id: 'phone', label: '手机连接', subtitle: '将 iPhone 用作电脑的无线麦克风。', icon: Smartphone },
  { id: 'appearance', label: '外观', subtitle: '选择适合你的界面主题。', icon: Palette },
  { id: 'dealer', label: '并行搜索', subtitle: '管理搜索的打开方式与信息来源。', icon: Search },
  { id: 'storage', label: '存储', subtitle: '查看空间使用情况，管理本地录音。', icon: Database },
  { id: 'ai-notes', label: 'AI 笔记', subtitle: '管理笔记保留、附件与导出。', icon: FileText },
  { id: 'about', label: '关于', subtitle: '版本信息、相关链接与帮助。', icon: Info },
]
