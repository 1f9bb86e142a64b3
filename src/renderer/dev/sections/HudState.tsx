/*
 * Puts the HUD into a chosen session state and keeps it there for styling work. Purpose, action
 * and partial text are local choices that travel along with the next state button; changing them
 * alone sends nothing. Each state button sends one complete request through `__dev`, and the clear
 * button asks for the forced state to be removed. Both go through `attempt`, which catches
 * failures.
 */
import { useState } from 'react'
import type { SessionAction, SessionPurpose, SessionState } from '#shared/dictation/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { SegmentedControl } from '../../widgets/SegmentedControl'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { useToast } from '../../widgets/toasts'
import { PanelField } from '../PanelField'
import { useAttempt } from '../useAttempt'

/**
 * The `Record` type makes the compiler demand a label for each `SessionState`. The order of the
 * keys is also the order of the buttons. The labels are the texts that `t` looks up, so they are
 * translated only at rendering.
 */
const STATES: Record<SessionState, string> = {
  idle: '空闲',
  starting: '启动中',
  recording: '录音中',
  transcribing: '转写中',
  correcting: '整理中',
  inserting: '插入中',
  done: '完成',
  cancelled: '已取消',
  error: '错误',
  empty: '无内容',
  'idle-recovered': '异常恢复',
}
const PURPOSES: { value: SessionPurpose; label: string }[] = [{ value: 'dictation', label: '听写' }]
const ACTIONS: { value: SessionAction; label: string }[] = [
  { value: 'insert', label: '插入' },
  { value: 'note', label: '笔记' },
  { value: 'agent', label: 'Agent' },
  { value: 'dealer', label: '并行搜索' },
]

export function HudStateSection() {
  const dev = useDesktopApi().__dev!
  const { t } = useI18n()
  const toast = useToast()
  const { attempt } = useAttempt()
  const [purpose, setPurpose] = useState<SessionPurpose>('dictation')
  const [action, setAction] = useState<SessionAction>('insert')
  const [partialText, setPartialText] = useState('')

  // `label` arrives already translated, since it is inserted into the toast as it is. The success
  // toast comes after the await, so a rejected request shows only the failure text.
  const force = (state: SessionState, label: string) =>
    attempt(
      'setHudState',
      async () => {
        // Spreading an empty string adds no properties, so with an empty field the request has no
        // `partialText` key at all; with "abc" it has `partialText: 'abc'`.
        await dev.setHudState({ state, purpose, action, ...(partialText && { partialText }) })
        toast.show(t('HUD 状态已切换: {{state}}', { state: label }))
      },
      t('切换失败'),
    )
  // Resets only the HUD. The purpose, action and text chosen here stay, and the next state button
  // sends them again. No failure text is given, so a failure is only logged.
  const clear = () =>
    attempt('clearState', async () => {
      await dev.clearState()
      toast.show(t('已清除'))
    })

  // The type parameter keeps the exact union of the values, so that `setPurpose` and `setAction`
  // can be passed directly as the `onChange` of their controls.
  const inWords = <Value extends string>(options: { value: Value; label: string }[]) =>
    options.map(({ value, label }) => ({ value, label: t(label) }))
  return (
    <SettingsGroup
      title={t('HUD 视觉预览')}
      description={t('强制 HUD 进入指定 session 状态。状态会保持到手动点击「清除」，方便迭代 CSS。')}
    >
      <SettingRow label={t('会话用途')}>
        <SegmentedControl
          ariaLabel={t('会话用途')}
          options={inWords(PURPOSES)}
          value={purpose}
          onChange={setPurpose}
        />
      </SettingRow>
      <SettingRow label={t('会话动作')}>
        <SegmentedControl
          ariaLabel={t('会话动作')}
          options={inWords(ACTIONS)}
          value={action}
          onChange={setAction}
        />
      </SettingRow>
      <SettingRow label={t('partialText（可选）')} hint={t('会喂进 HUD 的转写预览区，用来核对长文本折行')}>
        <PanelField
          aria-label={t('partialText（可选）')}
          placeholder={t('例如：今天下午三点开会')}
          value={partialText}
          onChange={setPartialText}
        />
      </SettingRow>
      <SettingRow label={t('Session 状态')}>
        <div className="dev-choices">
          {Object.entries(STATES).map(([state, label]) => (
            <Button key={state} size="sm" onClick={() => force(state as SessionState, t(label))}>
              {t(label)}
            </Button>
          ))}
        </div>
      </SettingRow>
      <SettingRow
        label={t('清除 HUD 调试状态')}
        hint={t('清掉 activeSession + retryable + partialText，HUD 回到 idle')}
      >
        <Button onClick={clear}>{t('清除')}</Button>
      </SettingRow>
    </SettingsGroup>
  )
}
