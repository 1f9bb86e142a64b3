import { type ComponentType, useEffect, useState } from 'react'
import type { PermissionReport } from '#shared/snapshot/records'
import { useI18n } from '../base/i18n'
import { useRefresh, useSnapshot } from '../base/snapshots'
import { lacksDesktopPermission } from '../hotkeys/lacks-desktop-permission'
import { Button } from '../widgets/Button'
import { IS_MAC } from '../widgets/platform'
import { StagedPage } from '../widgets/StagedPage'
import { ActionsStage } from './steps/ActionsStage'
import { ActionsStep } from './steps/ActionsStep'
import { DesktopStage } from './steps/DesktopStage'
import { DesktopStep } from './steps/DesktopStep'
import { HotkeysStage } from './steps/HotkeysStage'
import { HotkeysStep } from './steps/HotkeysStep'
import { LanguagesStage } from './steps/LanguagesStage'
import { LanguagesStep } from './steps/LanguagesStep'
import { PermissionsStep } from './steps/PermissionsStep'
import { WelcomeDemo } from './WelcomeDemo'
import './SetupView.css'

const REFRESH_INTERVAL_MS = 2000

interface Step {
  title: string
  Form: ComponentType
  Stage: ComponentType
}

const STEPS: Step[] = [
  { title: '欢迎使用 Nuvra', Form: PermissionsStep, Stage: WelcomeDemo },
  { title: '选一个说话键', Form: HotkeysStep, Stage: HotkeysStage },
  { title: '说话和翻译的语言', Form: LanguagesStep, Stage: LanguagesStage },
  { title: '按方向键，决定去哪儿', Form: ActionsStep, Stage: ActionsStage },
]
/**
 * The last step, on desktops that ask for permission. GNOME asks about the chosen hotkeys, so a later change
 * of them would bring up its question again.
 */
const DESKTOP_STEP: Step = { title: '桌面会先问你', Form: DesktopStep, Stage: DesktopStage }

/** The setup for new users, before their first dictation. Each choice is saved at once. */
export function SetupView({ onComplete }: { onComplete: () => void }) {
  const { t } = useI18n()
  const permissions = useSnapshot(snapshot => snapshot.permissions)
  const steps = permissions.isAskedByDesktop ? [...STEPS, DESKTOP_STEP] : STEPS
  const [reached, setStep] = useState(1)
  // While the runtime program restarts, it isn't known whether the desktop asks: its step is missing then.
  const step = Math.min(reached, steps.length)
  useRefreshing()

  const { title, Form, Stage } = steps[step - 1]!
  const isLast = step === steps.length
  const lacksPermission = useSnapshot(lacksDesktopPermission)
  return (
    <StagedPage stage={<Stage />} corner={<StepProgress step={step} count={steps.length} />}>
      {/* Screen readers announce the title of the new step, since the focus stays on the button. */}
      <div aria-live="polite">
        <h1 key={step} className="staged-page__step setup__title">
          {t(title)}
        </h1>
      </div>
      <div key={step} className="staged-page__step">
        <Form />
      </div>
      <footer className="setup__foot">
        {step > 1 && (
          <Button size="lg" variant="ghost" onClick={() => setStep(step - 1)}>
            {t('上一步')}
          </Button>
        )}
        <Button
          size="lg"
          variant={isLast && lacksPermission ? 'secondary' : 'primary'}
          className="setup__next"
          disabled={step === 1 && !isPermitted(permissions)}
          onClick={isLast ? onComplete : () => setStep(step + 1)}
        >
          {isLast ? t('开始使用') : t('继续')}
        </Button>
      </footer>
    </StagedPage>
  )
}

function isPermitted({ microphone, accessibility }: PermissionReport): boolean {
  return microphone === 'granted' && (!IS_MAC || accessibility === 'granted')
}

/** Checks the permissions every two seconds: no event reports a change in the system's settings. */
function useRefreshing(): void {
  const refresh = useRefresh()
  useEffect(() => {
    const timer = setInterval(() => void refresh().catch(() => {}), REFRESH_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [refresh])
}

function StepProgress({ step, count }: { step: number; count: number }) {
  const { t } = useI18n()
  return (
    <div
      className="setup__progress"
      role="progressbar"
      aria-label={t('设置进度')}
      aria-valuemin={1}
      aria-valuemax={count}
      aria-valuenow={step}
    >
      {Array.from({ length: count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the bars differ only in their position
        <i key={index} className={index < step ? 'is-on' : undefined} />
      ))}
      <span>
        {step} / {count}
      </span>
    </div>
  )
}
