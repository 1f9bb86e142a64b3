import { type ComponentType, useEffect, useState } from 'react'
import type { PermissionReport } from '#shared/snapshot/records'
import { useI18n } from '../base/i18n'
import { useRefresh, useSnapshot } from '../base/snapshots'
import { Button } from '../widgets/Button'
import { IS_MAC } from '../widgets/platform'
import { StagedPage } from '../widgets/StagedPage'
import { ActionsStage } from './steps/ActionsStage'
import { ActionsStep } from './steps/ActionsStep'
import { HotkeysStage } from './steps/HotkeysStage'
import { HotkeysStep } from './steps/HotkeysStep'
import { LanguagesStage } from './steps/LanguagesStage'
import { LanguagesStep } from './steps/LanguagesStep'
import { PermissionsStep } from './steps/PermissionsStep'
import { WelcomeDemo } from './WelcomeDemo'
import './SetupView.css'

const REFRESH_INTERVAL_MS = 2000

const STEPS: { title: string; Form: ComponentType; Stage: ComponentType }[] = [
  { title: '欢迎使用 Nuvra', Form: PermissionsStep, Stage: WelcomeDemo },
  { title: '选一个说话键', Form: HotkeysStep, Stage: HotkeysStage },
  { title: '说话和翻译的语言', Form: LanguagesStep, Stage: LanguagesStage },
  { title: '按方向键，决定去哪儿', Form: ActionsStep, Stage: ActionsStage },
]

/** What a new user settles before the first dictation. Each choice is stored at once. */
export function SetupView({ onComplete }: { onComplete: () => void }) {
  const { t } = useI18n()
  const [step, setStep] = useState(1)
  const canDictate = useSnapshot(({ permissions }) => isPermitted(permissions))
  useRefreshing()

  const { title, Form, Stage } = STEPS[step - 1]!
  const isLast = step === STEPS.length
  return (
    <StagedPage stage={<Stage />} corner={<StepProgress step={step} />}>
      {/* The focus stays on the button: whoever hears the page is told where it leads. */}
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
          variant="primary"
          disabled={step === 1 && !canDictate}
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

/** The user gives permissions in the system's settings, and the system tells nobody. */
function useRefreshing(): void {
  const refresh = useRefresh()
  useEffect(() => {
    const timer = setInterval(() => void refresh().catch(() => {}), REFRESH_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [refresh])
}

function StepProgress({ step }: { step: number }) {
  const { t } = useI18n()
  return (
    <div
      className="setup__progress"
      role="progressbar"
      aria-label={t('设置进度')}
      aria-valuemin={1}
      aria-valuemax={STEPS.length}
      aria-valuenow={step}
    >
      {STEPS.map(({ title }, index) => (
        <i key={title} className={index < step ? 'is-on' : undefined} />
      ))}
      <span>
        {step} / {STEPS.length}
      </span>
    </div>
  )
}
