/*
 * Holds a draft of a HUD notice and asks the desktop API's `__dev` part to show it. A preset fills
 * the message, kind and presentation, and the fields below then edit that draft in place. The
 * duration lives apart from the draft as raw text, so choosing another preset does not change it.
 * Nothing is sent until the button is pressed, which joins the draft with the duration after
 * bringing it into range.
 */
import { useState } from 'react'
import type { HudNotice } from '#shared/dictation/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { SegmentedControl } from '../../widgets/SegmentedControl'
import { Select } from '../../widgets/Select'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { HUD_NOTICE_PRESETS } from '../hud-notice-presets'
import { PanelField } from '../PanelField'
import { useAttempt } from '../useAttempt'

const USUAL_DURATION_MS = 10_000
const SHORTEST_DURATION_MS = 500
const LONGEST_DURATION_MS = 60_000

export function HudNoticeSection() {
  // The assertion is a precondition: render this section only where the API has `__dev`.
  const dev = useDesktopApi().__dev!
  const { t } = useI18n()
  const { attempt } = useAttempt()
  const [preset, setPreset] = useState(0)
  // The initializer can call a function that is declared further down because function
  // declarations are hoisted; `t` must already be set at this point.
  const [notice, setNotice] = useState(() => noticeOfPreset(0))
  // Kept as text so that the field may be empty or half typed; `show` turns it into a number.
  const [duration, setDuration] = useState(String(USUAL_DURATION_MS))

  // The message is translated once, when the preset is taken, because from then on it is free text
  // that the user may edit.
  function noticeOfPreset(index: number): Pick<HudNotice, 'kind' | 'message' | 'presentation'> {
    const { message, kind, presentation } = HUD_NOTICE_PRESETS[index]!
    return { message: t(message), kind, presentation }
  }
  // Leaves `preset` alone, so the list goes on naming the preset the draft started from, even
  // after edits.
  const change = (changed: Partial<typeof notice>) => setNotice({ ...notice, ...changed })
  // Replaces the whole draft, so edits to the message, kind or presentation are lost, even if the
  // values came from the same preset.
  const choosePreset = (index: number) => {
    setPreset(index)
    setNotice(noticeOfPreset(index))
  }
  const show = () => {
    // `||` takes the usual duration for an empty field (NaN) and also for 0, so "0" gives 10000
    // and not the minimum.
    const wanted = Number.parseInt(duration, 10) || USUAL_DURATION_MS
    // The field's `min` and `max` do not stop other numbers from being typed, so they are clamped
    // here: "200" becomes 500 and "90000" becomes 60000.
    const durationMs = Math.min(LONGEST_DURATION_MS, Math.max(SHORTEST_DURATION_MS, wanted))
    return attempt('showHudNotice', () => dev.showHudNotice({ ...notice, durationMs }))
  }

  return (
    <SettingsGroup
      title={t('HUD 通知预览')}
      description={t(
        '按指定 kind / presentation 触发 scheduleHudNotice，默认 10 秒自动消失，便于反复调样式。',
      )}
    >
      <SettingRow label={t('预设')}>
        <Select ariaLabel={t('预设')} value={String(preset)} onChange={value => choosePreset(Number(value))}>
          {HUD_NOTICE_PRESETS.map(({ label }, index) => (
            <option key={label} value={index}>
              {t(label)}
            </option>
          ))}
        </Select>
      </SettingRow>
      <SettingRow label={t('文案')}>
        <PanelField aria-label={t('文案')} value={notice.message} onChange={message => change({ message })} />
      </SettingRow>
      <SettingRow label={t('通知类型')}>
        <SegmentedControl
          ariaLabel={t('通知类型')}
          options={[
            { value: 'info', label: t('信息') },
            { value: 'error', label: t('错误') },
          ]}
          value={notice.kind}
          onChange={kind => change({ kind })}
        />
      </SettingRow>
      <SettingRow label={t('展示位置')}>
        <SegmentedControl
          ariaLabel={t('展示位置')}
          options={[
            { value: 'hud', label: t('HUD 内') },
            { value: 'toast', label: t('小浮条') },
            { value: 'global-notice', label: t('全局提示') },
          ]}
          value={notice.presentation}
          onChange={presentation => change({ presentation })}
        />
      </SettingRow>
      <SettingRow label={t('持续时间（毫秒）')}>
        <PanelField
          type="number"
          min={SHORTEST_DURATION_MS}
          max={LONGEST_DURATION_MS}
          step={500}
          aria-label={t('持续时间（毫秒）')}
          value={duration}
          onChange={setDuration}
        />
      </SettingRow>
      <SettingRow label={t('触发通知')} hint={t('使用上面的文案 / kind / presentation / duration')}>
        <Button variant="primary" disabled={notice.message.trim() === ''} onClick={show}>
          {t('显示')}
        </Button>
      </SettingRow>
    </SettingsGroup>
  )
}
