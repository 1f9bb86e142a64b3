/*
 * Asks for the microphone and, on macOS, for accessibility. Each PermissionRow knows only whether
 * it was clicked before and hands that to its onAsk, which either requests the permission or opens
 * the system's settings. Once the microphone is granted, its row gives way to MicrophoneRow with
 * the live level.
 */
import { Accessibility, Mic } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { PermissionState } from '#shared/snapshot/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useRefresh, useSnapshot } from '../../base/snapshots'
import { Button, PlainButton } from '../../widgets/Button'
import { IS_MAC } from '../../widgets/platform'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { SetupRow } from '../SetupRow'
import { AllowedMark } from './AllowedMark'
import { MicrophoneRow } from './MicrophoneRow'

/** The first step of the setup: the permissions that dictation needs. */
export function PermissionsStep() {
  const { t } = useI18n()
  const api = useDesktopApi()
  const refresh = useRefresh()
  const { microphone, accessibility } = useSnapshot(({ permissions }) => permissions)
  // Accessibility counts only on macOS, so elsewhere its state can't bring up the restart hint.
  const needed = IS_MAC ? [microphone, accessibility] : [microphone]

  return (
    <>
      <SettingsGroup>
        {microphone === 'granted' ? (
          <MicrophoneRow />
        ) : (
          <PermissionRow
            icon={<Mic aria-hidden />}
            label={t('麦克风')}
            state={microphone}
            // The system asks about the microphone only once. Later, this opens the system's settings.
            onAsk={async isFirst => {
              // A denied microphone skips the request even on the first click. Returning here also
              // skips the refresh.
              if (!isFirst || microphone === 'denied') return api.openPrivacySettings('microphone')
              await api.requestMicrophone()
              // Runs after the request has settled, so that the row can change to the new state.
              await refresh()
            }}
          />
        )}
        {IS_MAC && (
          <PermissionRow
            icon={<Accessibility aria-hidden />}
            label={t('辅助功能')}
            state={accessibility}
            onAsk={async isFirst => {
              // Unlike for the microphone, the first click makes the request even if the state is
              // denied.
              if (!isFirst) return api.openPrivacySettings('accessibility')
              const { granted } = await api.requestAccessibility()
              // Without a grant, the first click leads on to the settings too, so the user needn't
              // click twice.
              if (!granted) await api.openPrivacySettings('accessibility')
              await refresh()
            }}
          />
        )}
      </SettingsGroup>
      {needed.includes('denied') && (
        <p className="setup__hint">
          {t('改完权限需重启 Nuvra')}{' '}
          <PlainButton role="link" onClick={() => void api.relaunch()}>
            {t('立即重启')}
          </PlainButton>
        </p>
      )}
    </>
  )
}

interface PermissionRowProps {
  icon: ReactNode
  label: string
  state: PermissionState
  /**
   * isFirst is true for the first click since the row was mounted, and false for later ones.
   */
  onAsk: (isFirst: boolean) => Promise<void>
}

function PermissionRow({ icon, label, state, onAsk }: PermissionRowProps) {
  const { t } = useI18n()
  const [wasAsked, setWasAsked] = useState(false)
  const action = state === 'denied' ? t('去系统设置开启') : t('开启')
  const ask = () => {
    setWasAsked(true)
    // wasAsked is still the value of this render, so the first click passes true despite the line
    // above. If the request fails, it is logged and the next click counts as a later one.
    onAsk(!wasAsked).catch(error => console.error('[nuv-renderer] permission request failed', error))
  }
  return (
    <SetupRow icon={icon} label={label}>
      {state === 'granted' ? (
        <AllowedMark />
      ) : (
        <Button size="sm" variant="primary" aria-label={`${label}: ${action}`} onClick={ask}>
          {action}
        </Button>
      )}
    </SetupRow>
  )
}
