/*
 * Renders a settings group that lists the questions of the desktop, then a status line and a
 * button that brings the questions up. Questions and status both come from the permissions of the
 * snapshot. A click runs `ask`, which requests access and then refreshes, so the answer reaches
 * the component through the snapshot and not as a return value.
 */
import { Check, Keyboard, type LucideIcon, TextCursorInput, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import type { DesktopQuestion } from '#shared/snapshot/records'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useRefresh, useSnapshot } from '../base/snapshots'
import { Button } from '../widgets/Button'
import { SettingsGroup } from '../widgets/SettingsGroup'
import './DesktopQuestions.css'

/**
 * For each question of the desktop: why the user should allow it, and how to recognise and answer it. GNOME's
 * questions don't name Nuvra. The texts are translation keys.
 */
const QUESTIONS: Record<DesktopQuestion, { Icon: LucideIcon; benefit: string; answer: string }> = {
  'add-shortcuts': {
    Icon: Keyboard,
    benefit: '快捷键在每个应用里都有效',
    answer: '「添加键盘快捷键」（Add Keyboard Shortcuts）会出现两次，请选择「添加」（Add）。',
  },
  'remote-desktop': {
    Icon: TextCursorInput,
    benefit: '文字出现在光标处',
    answer: '「远程桌面」：先打开「允许远程交互」，再选择「分享」。屏幕不会分享给任何人。',
  },
  'control-input': {
    Icon: TextCursorInput,
    benefit: '文字出现在光标处',
    answer: '「远程控制」：勾选「总是允许声称为 nuv-runtime 的应用」，再选择「允许」。',
  },
}

/** Explains what the desktop will ask so that hotkeys and text insertion work, with a button to ask now. */
export function DesktopQuestions({ title }: { title?: string }) {
  const { t } = useI18n()
  // When the snapshot has no `questions`, the list is empty and only the row with the status and
  // the button remains.
  const { questions = [], accessibility } = useSnapshot(({ permissions }) => permissions)
  const { isAsking, ask } = useAsking()
  return (
    <SettingsGroup title={title} description={title && t('允许之后：')}>
      {questions.map(question => {
        // `QUESTIONS` is a `Record` over all question names, so a name added to the type without
        // its texts fails to compile.
        const { Icon, benefit, answer } = QUESTIONS[question]
        return (
          <div key={question} className="setting-row desktop-question">
            <Icon size={17} aria-hidden />
            <div className="setting-row__info">
              <span className="setting-row__label">{t(benefit)}</span>
              <span className="setting-row__hint">{t(answer)}</span>
            </div>
          </div>
        )
      })}
      <div className="setting-row desktop-questions__answer">
        <p role="status" data-state={accessibility}>
          {accessibility === 'granted' && (
            <>
              <Check size={15} aria-hidden />
              {t('都已允许')}
            </>
          )}
          {accessibility === 'denied' && !isAsking && (
            <>
              <TriangleAlert size={15} aria-hidden />
              {t('没有全部允许：快捷键没有反应，或者文字只进剪贴板。')}
            </>
          )}
          {isAsking && t('请回答桌面的问题…')}
        </p>
        {accessibility !== 'granted' && !isAsking && (
          <Button variant="primary" onClick={() => void ask()}>
            {accessibility === 'denied' ? t('再问一次') : t('现在询问')}
          </Button>
        )}
      </div>
    </SettingsGroup>
  )
}

function useAsking(): { isAsking: boolean; ask: () => Promise<void> } {
  const api = useDesktopApi()
  const refresh = useRefresh()
  const [isAsking, setAsking] = useState(false)
  const ask = async () => {
    // Set before the request, so that the waiting text replaces the button and the warning while
    // the desktop asks.
    setAsking(true)
    try {
      await api.requestAccessibility()
      // Awaited before `isAsking` is reset. Otherwise the old status, for example the warning
      // after a denial, could come back for a moment before the new one.
      await refresh()
    } catch (error) {
      console.error('[nuv-renderer] permission request failed', error)
    } finally {
      // Also runs after a failure, which is only logged. The button then returns unless access is
      // granted, and the user can ask again.
      setAsking(false)
    }
  }
  return { isAsking, ask }
}
