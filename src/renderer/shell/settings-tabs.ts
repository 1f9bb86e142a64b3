/*
 * Lists the tabs of the settings as data: what the list shows of a tab, and a function that
 * fetches its component. The texts are the Chinese originals, and the code of a tab is imported
 * only when its `load` is called.
 */
import {
  CircleUserRound,
  Database,
  FileText,
  Info,
  Mic,
  Palette,
  Search,
  Settings,
  Smartphone,
} from 'lucide-react'
import type { ComponentType } from 'react'
import type { SettingsTab } from '../settings/SettingsView'

/**
 * `default` is the property under which `React.lazy` expects a component too, so each `load` has
 * to promise an object of that shape.
 */
interface LoadedTab extends SettingsTab {
  /** Loads the tab's code, at the latest when the tab is first shown. */
  load: () => Promise<{ default: ComponentType }>
}

/** The tabs of the settings, in the order in which they are listed. To add a tab, add an entry here. */
export const SETTINGS_TABS: readonly LoadedTab[] = [
  {
    id: 'general',
    label: '通用',
    subtitle: '管理快捷键、语言和启动偏好。',
    icon: Settings,
    // The module exports its component by name, so it is wrapped as `default`. A second call gets
    // the same module from the module cache, but a new wrapper object. The path is written out in
    // full, since bundlers can't follow one that is put together at run time.
    load: async () => ({ default: (await import('../settings/general/GeneralTab')).GeneralTab }),
  },
  {
    id: 'account',
    label: '账号',
    subtitle: '查看个人资料和登录设备。',
    icon: CircleUserRound,
    // This tab's component comes from the account code rather than from the settings folder. An
    // entry can point to any module, as long as it yields a component without required props.
    load: async () => ({ default: (await import('../account/profile/AccountView')).AccountView }),
  },
  {
    id: 'speech',
    label: '语音识别',
    subtitle: '调整语言、标点和录音方式。',
    icon: Mic,
    load: async () => ({ default: (await import('../settings/speech/SpeechTab')).SpeechTab }),
  },
  {
    id: 'phone',
    label: '手机连接',
    subtitle: '将 iPhone 用作电脑的无线麦克风。',
    icon: Smartphone,
    load: async () => ({ default: (await import('../phone-mic/PhoneTab')).PhoneTab }),
  },
  {
    id: 'appearance',
    label: '外观',
    subtitle: '选择适合你的界面主题。',
    icon: Palette,
    load: async () => ({ default: (await import('../settings/appearance/AppearanceTab')).AppearanceTab }),
  },
  {
    id: 'dealer',
    label: '并行搜索',
    subtitle: '管理搜索的打开方式与信息来源。',
    icon: Search,
    load: async () => ({ default: (await import('../dealer/settings/DealerTab')).DealerTab }),
  },
  {
    id: 'storage',
    label: '存储',
    subtitle: '查看空间使用情况，管理本地录音。',
    icon: Database,
    load: async () => ({ default: (await import('../settings/storage/StorageTab')).StorageTab }),
  },
  {
    id: 'ai-notes',
    label: 'AI 笔记',
    subtitle: '管理笔记保留、附件与导出。',
    icon: FileText,
    load: async () => ({ default: (await import('../notes/settings/AiNotesTab')).AiNotesTab }),
  },
  {
    id: 'about',
    label: '关于',
    subtitle: '版本信息、相关链接与帮助。',
    icon: Info,
    load: async () => ({ default: (await import('../updates/about/AboutTab')).AboutTab }),
  },
]
