/*
 * Shows one line about the speech model of a language: a message, a button where the state allows
 * an action, and a progress bar once bytes are being received. The model comes from the snapshot
 * and nothing is stored here. The buttons only call the desktop API, so the line changes when a
 * new snapshot arrives.
 */
import { SPEECH_LANGUAGES, type SpeechLanguage } from '#shared/languages'
import {
  type SpeechModel,
  type SpeechModelFailure,
  speechModelOf,
  spokenLanguage,
} from '#shared/speech-models/records'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useSnapshot } from '../base/snapshots'
import { Button } from './Button'
import { formatByteSize } from './byte-size'
import { ProgressBar } from './ProgressBar'
import './SpeechModelStatus.css'

/** Says whether this computer has the speech model for the user's language, or how far its download is. */
export function SpeechModelStatus({ language }: { language: SpeechLanguage }) {
  const { t } = useI18n()
  const models = useSnapshot(snapshot => snapshot.speechModels)
  const model = speechModelOf(models, language)
  // Nothing is drawn while the snapshot has no models, or none for this language.
  if (!models || !model) return null
  // A ready model without a licence to show, like the bundled one, needs no message. But when "auto" selected
  // the language, the message names it.
  if (model.state === 'ready' && !model.hasLicence && language !== 'auto') return null
  // `language` can be "auto", so the name to show comes from the language it stands for.
  // `SPEECH_LANGUAGES` must list that code, or reading `label` throws.
  const spoken = spokenLanguage(models, language)
  const name = t(SPEECH_LANGUAGES.find(({ code }) => code === spoken)!.label)
  return (
    <div className="speech-model">
      <div className="speech-model__line">
        <StatusText model={model} languageName={name} />
        <StatusAction model={model} language={language} />
      </div>
      {'receivedBytes' in model && model.state !== 'failed' && <Progress {...model} />}
    </div>
  )
}

/**
 * Each failure gets `size` as a parameter, but only the text for a full disk uses it.
 */
const FAILURES: Record<SpeechModelFailure, string> = {
  'no-network': '语音模型没能下载，请检查网络连接。',
  'disk-full': '磁盘空间不足，语音模型需要 {{size}}。',
  damaged: '下载的语音模型已损坏，请重新下载。',
  refused: '服务器现在不提供这个语音模型，请稍后重试。',
}

function StatusText({ model, languageName }: { model: SpeechModel; languageName: string }) {
  const { t } = useI18n()
  if (model.state === 'failed') {
    // The total size stands in only when `neededBytes` is null or undefined; a 0 would be shown as
    // it is.
    const size = formatByteSize(model.neededBytes ?? model.totalBytes)
    return <p role="alert">{t(FAILURES[model.reason], { size })}</p>
  }
  return <p role="status">{t(TEXTS[model.state], { language: languageName })}</p>
}

/**
 * Translation keys. The type demands a text for each state but "failed", whose text depends on its
 * reason, so a new state doesn't compile without one.
 */
const TEXTS: Record<Exclude<SpeechModel['state'], 'failed'>, string> = {
  ready: '这台电脑听得懂：{{language}}',
  missing: '听懂它需要语音模型：{{language}}',
  fetching: '正在下载语音模型：{{language}}。现在就可以说话，文字随后就到。',
  unpacking: '语音模型马上就好：{{language}}',
  stopped: '语音模型的下载已停止：{{language}}',
  'unknown-language': '这台电脑还听不懂：{{language}}。请选择另一种你说的语言。',
}

function StatusAction({ model, language }: { model: SpeechModel; language: SpeechLanguage }) {
  const { t } = useI18n()
  const api = useDesktopApi()
  const action = (label: string, run: () => Promise<void>) => (
    <Button size="xs" variant="ghost" onClick={() => void run()}>
      {label}
    </Button>
  )
  // Starting, continuing and retrying a download are the same call.
  const fetchModel = () => api.fetchSpeechModel(language)
  switch (model.state) {
    case 'ready':
      // Without a licence this gives `false`, which React draws as nothing.
      return model.hasLicence && action(t('模型许可'), () => api.openSpeechModelLicence(language))
    case 'missing':
      // 1,572,864 bytes, for example, make the label say "1.5 MB".
      return action(t('下载 {{size}}', { size: formatByteSize(model.totalBytes) }), fetchModel)
    case 'fetching':
      return action(t('停止'), () => api.stopSpeechModel(language))
    case 'stopped':
      return action(t('继续下载'), fetchModel)
    case 'failed':
      return action(t('重试'), fetchModel)
    // While the model is unpacked, or when the language is unknown, there is nothing to press.
    default:
      return null
  }
}

function Progress({ receivedBytes, totalBytes }: { receivedBytes: number; totalBytes: number }) {
  const { t } = useI18n()
  return (
    <div className="speech-model__line">
      <ProgressBar max={totalBytes} value={receivedBytes} aria-label={t('语音模型的下载')} />
      <span className="speech-model__size">
        {formatByteSize(receivedBytes)} / {formatByteSize(totalBytes)}
      </span>
    </div>
  )
}
