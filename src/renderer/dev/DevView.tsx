/*
 * Builds the debug window from a table of sections: a navigation with one button for each, and the
 * sections themselves inside a shared settings provider. All available sections are rendered at
 * once, and `Activity` hides those that aren't current, which keeps their state but cleans up
 * their effects. The current section's id is remembered in the local storage, so it survives a
 * reload.
 */
import {
  AudioLines,
  BookUser,
  Clapperboard,
  MessageSquareWarning,
  PanelRight,
  Rocket,
  Search,
  TextSearch,
  UserRound,
} from 'lucide-react'
import { Activity, type ComponentType, useEffect, useState } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { PlainButton } from '../widgets/Button'
import { DebugSettingsProvider } from './debug-settings'
import { AuthSection } from './sections/Auth'
import { CapsuleSection } from './sections/Capsule'
import { ContactsSection } from './sections/Contacts'
import { DealerSection } from './sections/Dealer'
import { DemoSection } from './sections/Demo'
import { HudNoticeSection } from './sections/HudNotice'
import { HudStateSection } from './sections/HudState'
import { PolishContextSection } from './sections/PolishContext'
import { SetupSection } from './sections/Setup'
import './DevView.css'

interface DevSection {
  /**
   * Also the value that is stored to remember the section. After a renaming, the stored id matches
   * nothing and the first section opens.
   */
  id: string
  /**
   * The Chinese text, which is the key for `t`. It is translated only when rendered.
   */
  label: string
  icon: ComponentType<{ size: number }>
  Section: ComponentType
}

/**
 * The order is that of the navigation, and the first entry is the fallback for an unknown id, so
 * the list can't be empty.
 */
const SECTIONS: DevSection[] = [
  { id: 'demo', label: '演示模式', icon: Clapperboard, Section: DemoSection },
  { id: 'contacts', label: '通讯录', icon: BookUser, Section: ContactsSection },
  { id: 'setup', label: '引导与更新', icon: Rocket, Section: SetupSection },
  { id: 'polish-context', label: '语气上下文', icon: TextSearch, Section: PolishContextSection },
  { id: 'dealer', label: '并行搜索', icon: Search, Section: DealerSection },
  { id: 'capsule', label: '胶囊（快速笔记）调试', icon: PanelRight, Section: CapsuleSection },
  { id: 'auth', label: '登录流程', icon: UserRound, Section: AuthSection },
]

/** These sections need the requests with which scripts control the application (`__dev`). */
const HUD_SECTIONS: DevSection[] = [
  { id: 'hud-state', label: 'HUD 状态', icon: AudioLines, Section: HudStateSection },
  { id: 'hud-notice', label: 'HUD 通知', icon: MessageSquareWarning, Section: HudNoticeSection },
]

/** The page of the debug window, which can put the application into many states. */
export function DevView() {
  const api = useDesktopApi()
  const { t } = useI18n()
  const sections = api.__dev ? [...SECTIONS, ...HUD_SECTIONS] : SECTIONS
  const [current, select] = useRememberedSection(sections)
  return (
    <div className="dev-view">
      <nav className="dev-nav" aria-label={t('调试分类')}>
        {sections.map(({ id, label, icon: Icon }) => (
          <PlainButton key={id} aria-current={id === current ? 'page' : undefined} onClick={() => select(id)}>
            <Icon size={16} aria-hidden />
            {t(label)}
          </PlainButton>
        ))}
      </nav>
      <DebugSettingsProvider>
        {sections.map(({ id, Section }) => (
          // A hidden section keeps what was entered in it.
          <Activity key={id} mode={id === current ? 'visible' : 'hidden'}>
            <div className="dev-section">
              <Section />
            </div>
          </Activity>
        ))}
      </DebugSettingsProvider>
    </div>
  )
}

const SECTION_KEY = 'nuv.dev.activeSection'

function useRememberedSection(sections: DevSection[]): [id: string, select: (id: string) => void] {
  const [selected, select] = useState(() => localStorage.getItem(SECTION_KEY))
  // The stored id may belong to a section that isn't offered now. For example, `hud-state` without
  // `__dev` leads to `demo`.
  const { id } = sections.find(section => section.id === selected) ?? sections[0]!
  // Stores the id in use, not the selected one, so a fallback overwrites an id that wasn't found.
  useEffect(() => localStorage.setItem(SECTION_KEY, id), [id])
  return [id, select]
}
