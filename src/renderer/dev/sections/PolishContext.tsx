/*
 * Tests in two steps how the app in the foreground shapes a polishing request. The first half asks
 * the desktop API to sample the context after a delay and shows its checks and the request body it
 * would lead to. The second half sends a test text together with that sampled `appContext` to the
 * back end and shows the answer. The parent holds both results, because the second step needs the
 * context of the first, and starting the first step discards the reply of the second.
 */
import { useState } from 'react'
import type { PolishContextDebugBackendResult, PolishContextDebugProbe } from '#shared/dev/polish-probe'
import { POLISH_SAMPLE_TEXT } from '#shared/dev/polish-sample'
import type { Translate } from '#shared/i18n/translate'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { useToast } from '../../widgets/toasts'
import { JsonRow } from '../JsonRow'
import { PanelField } from '../PanelField'
import { useAttempt } from '../useAttempt'
import { wholeNumberWithin } from '../whole-number'

/**
 * The hint about an unusable delay spells out 0 and 10000 in its text, so a change here needs a
 * change there and in its translations.
 */
const LONGEST_DELAY_MS = 10_000
/**
 * Limits both the text area and the check before sending; the error text names 500 literally and
 * must be kept in step.
 */
const LONGEST_TEXT = 500

export function PolishContextSection() {
  // Stays `null` until a first probe succeeds, and that keeps the back-end button disabled.
  const [context, setContext] = useState<PolishContextDebugProbe | null>(null)
  const [reply, setReply] = useState<PolishContextDebugBackendResult | null>(null)
  return (
    <>
      {/* Reading a new context for polishing removes the back end's response to the previous context. */}
      <LocalProbe context={context} onStart={() => setReply(null)} onContext={setContext} />
      <BackendProbe context={context} reply={reply} onReply={setReply} />
    </>
  )
}

/**
 * `onStart` is called before each request, `onContext` only after a successful one.
 */
interface LocalProbeProps {
  context: PolishContextDebugProbe | null
  onStart: () => void
  onContext: (context: PolishContextDebugProbe) => void
}

function LocalProbe({ context, onStart, onContext }: LocalProbeProps) {
  const api = useDesktopApi()
  const { t, dateLocale } = useI18n()
  const toast = useToast()
  const { attempt, isRunning } = useAttempt()
  const [delay, setDelay] = useState('3000')
  // `null` marks an unusable delay, which disables the button and marks the field invalid: "3000"
  // gives 3000, while an empty field and "10001" both give `null`.
  const delayMs = wholeNumberWithin(delay, 0, LONGEST_DELAY_MS)

  const runLocalContextProbe = async () => {
    // The button is already disabled in this case; the check also narrows `delayMs` to a number
    // for the request below.
    if (delayMs === null) return
    // Must come before the await, so that an old reply is not on view while a new context is being
    // read. The old context itself stays until a new one arrives, and also if the probe fails.
    onStart()
    await attempt(
      'debugProbePolishContext',
      async () => {
        // The delay is handed over with the request instead of being waited for here, so
        // `isRunning` covers both the waiting and the sampling.
        const probed = await api.debugProbePolishContext({ delayMs })
        onContext(probed)
        toast.show(t('上下文探针完成：{{count}}', { count: formatCheckCount(probed) }))
      },
      t('上下文探针失败'),
    )
  }

  // The hint gets its second line only while the delay is unusable. Otherwise the `&&` yields
  // `false`, which `filter(Boolean)` drops before the lines are joined. The results below depend
  // on `context` alone, so they stay on view during a new run.
  return (
    <SettingsGroup
      title={t('应用语气上下文测试')}
      description={t('用真实 runtime 读取当前前台 App，生成 app_context，并预览会发给 /v1/polish 的请求体。')}
    >
      <SettingRow
        label={t('读取当前前台应用')}
        hint={[
          t('点击后会按延迟等待；这段时间切到微信、Word、Notes 等目标 App，倒计时结束时采样。'),
          delayMs === null && t('延迟必须在 0 到 10000 毫秒之间'),
        ]
          .filter(Boolean)
          .join('\n')}
      >
        <div className="dev-controls">
          <PanelField
            type="number"
            min={0}
            max={LONGEST_DELAY_MS}
            step={500}
            aria-label={t('采样延迟毫秒')}
            aria-invalid={delayMs === null}
            disabled={isRunning}
            value={delay}
            onChange={setDelay}
          />
          <Button variant="primary" disabled={isRunning || delayMs === null} onClick={runLocalContextProbe}>
            {isRunning ? t('读取中') : t('开始读取')}
          </Button>
        </div>
      </SettingRow>
      <div className="setting-row setting-row--col">
        <div className="setting-row__info">
          <span className="setting-row__label">{t('本地探针结果')}</span>
          <span className="setting-row__hint">
            {t('通过项')} {formatCheckCount(context)}
          </span>
          {context && (
            <span className="setting-row__hint">
              {t('采样时间')} {new Date(context.capturedAt).toLocaleTimeString(dateLocale)}
            </span>
          )}
          {context?.error && <span className="setting-row__hint dev-failed">{t(context.error)}</span>}
          {!context && <span className="setting-row__hint">{t('还没有读取结果')}</span>}
        </div>
        {context && (
          <ul className="dev-checks">
            {context.checks.map(({ id, ok, label, detail }) => (
              <li key={id} className={ok ? 'dev-passed' : 'dev-failed'}>
                <span>{ok ? 'OK' : '!'}</span>
                <b>{t(label)}</b>
                <i className="selectable">{t(detail)}</i>
              </li>
            ))}
          </ul>
        )}
      </div>
      {context && (
        <>
          <JsonRow label={t('active target')} value={context.activeTarget} />
          <JsonRow label="app_context" value={context.appContext} />
          <JsonRow
            label={t('请求体预览')}
            hint={t('这是后端会看到的字段结构；不会插入文字。')}
            value={context.requestBody}
          />
        </>
      )}
    </SettingsGroup>
  )
}

/**
 * A `null` reply means that nothing has been answered for the current context; it shows as not
 * sent, which differs from a reply whose `ok` is false.
 */
interface BackendProbeProps {
  context: PolishContextDebugProbe | null
  reply: PolishContextDebugBackendResult | null
  onReply: (reply: PolishContextDebugBackendResult) => void
}

function BackendProbe({ context, reply, onReply }: BackendProbeProps) {
  const api = useDesktopApi()
  const { t } = useI18n()
  const toast = useToast()
  const { attempt, isRunning } = useAttempt()
  const [text, setText] = useState(POLISH_SAMPLE_TEXT)
  // Blank text counts as empty, and spaces at the ends do not count towards the limit, though the
  // text is sent with them. The text area's `maxLength` restricts only typing and pasting, so a
  // starting text that is too long would be caught here.
  const isTextUsable = text.trim() !== '' && text.trim().length <= LONGEST_TEXT

  const runBackendContextProbe = () =>
    attempt(
      'debugSendPolishContextProbe',
      async () => {
        // The assertion holds because the button that starts this is disabled while `context` is
        // `null`.
        const appContext = context!.appContext
        const answer = await api.debugSendPolishContextProbe({ text, outputMode: 'correction', appContext })
        // An answer with `ok: false` is stored as well, so that its error can be shown below. Only
        // a rejected request skips this line; then the earlier reply stays, and `attempt` shows
        // the same failure text.
        onReply(answer)
        toast.show(answer.ok ? t('后端探针通过') : t('后端探针失败'))
      },
      t('后端探针失败'),
    )

  // The status next to the button and the JSON row both come from `reply`. The row lists `error`
  // separately from the hint, so the full object remains visible when the hint shows only its HTTP
  // status and message.
  return (
    <SettingsGroup>
      <div className="setting-row setting-row--col">
        <div className="setting-row__info">
          <span className="setting-row__label">{t('后端协议探针')}</span>
          <span className="setting-row__hint">
            {t('使用上一次读取到的 app_context 发真实 /v1/polish 请求，只验证服务端接收和返回，不做插入。')}
          </span>
          {!isTextUsable && (
            <span className="setting-row__hint dev-failed">{t('测试文本不能为空，且不能超过 500 字')}</span>
          )}
        </div>
        <textarea
          className="setting-textarea"
          aria-label={t('后端协议探针')}
          maxLength={LONGEST_TEXT}
          disabled={isRunning}
          value={text}
          onChange={event => setText(event.target.value)}
        />
        <div className="dev-controls">
          <span className={reply ? (reply.ok ? 'dev-passed' : 'dev-failed') : 'setting-row__hint'}>
            {formatBackendProbeStatus(reply, t)}
          </span>
          <Button disabled={!context || isRunning || !isTextUsable} onClick={runBackendContextProbe}>
            {isRunning ? t('发送中') : t('发送探针')}
          </Button>
        </div>
      </div>
      {reply && (
        <JsonRow
          label={t('后端返回')}
          hint={reply.error ? `${reply.error.httpStatus} · ${reply.error.message}` : undefined}
          value={{ requestBody: reply.requestBody, text: reply.text, error: reply.error }}
        />
      )}
    </SettingsGroup>
  )
}

/**
 * Gives passed checks over all checks: two that are ok out of three give "2/3". Without a context
 * it gives "0/0", so the label needs no special case.
 */
function formatCheckCount(context: PolishContextDebugProbe | null): string {
  const checks = context?.checks ?? []
  return `${checks.filter(({ ok }) => ok).length}/${checks.length}`
}

/**
 * Takes `t` as a parameter because it is a plain function and cannot call the hook. A success
 * shows the elapsed time, a failure the error code, or "unknown" if the reply carries no error.
 */
function formatBackendProbeStatus(reply: PolishContextDebugBackendResult | null, t: Translate): string {
  if (!reply) return t('未发送')
  return reply.ok
    ? `${t('通过')} · ${reply.elapsedMs} ms`
    : `${t('失败')} · ${reply.error?.code ?? 'unknown'}`
}
