import { z } from 'zod'
import type { Translate } from '../i18n/translate'
import type { SpeechLanguage } from '../languages'
import { languageSchema, speechModelSchema } from '../speech-models/records'

/**
 * Messages that the back end doesn't understand the user's language yet. Each is in that language, since the
 * user may know no other.
 */
const NOT_UNDERSTOOD: ReadonlyMap<string, string> = new Map(
  Object.entries({
    zh: '这台电脑还听不懂中文',
    yue: '呢部電腦仲未聽得明粵語',
    ja: 'このパソコンはまだ日本語を聞き取れません',
    ko: '이 컴퓨터는 아직 한국어를 알아듣지 못합니다',
    id: 'Komputer ini belum memahami bahasa Indonesia',
    es: 'Este equipo aún no entiende español',
    pt: 'Este computador ainda não entende português',
    de: 'Dieser Computer versteht noch kein Deutsch',
    fr: 'Cet ordinateur ne comprend pas encore le français',
    fil: 'Hindi pa naiintindihan ng computer na ito ang Filipino',
    ms: 'Komputer ini belum memahami bahasa Melayu',
    th: 'คอมพิวเตอร์เครื่องนี้ยังไม่เข้าใจภาษาไทย',
    ar: 'هذا الحاسوب لا يفهم العربية بعد',
    it: 'Questo computer non capisce ancora l’italiano',
    bn: 'এই কম্পিউটার এখনও বাংলা বোঝে না',
    el: 'Αυτός ο υπολογιστής δεν καταλαβαίνει ακόμη ελληνικά',
    nl: 'Deze computer verstaat nog geen Nederlands',
    ru: 'Этот компьютер ещё не понимает русский язык',
    tr: 'Bu bilgisayar henüz Türkçe anlamıyor',
    vi: 'Máy tính này chưa hiểu tiếng Việt',
    pl: 'Ten komputer nie rozumie jeszcze polskiego',
    ro: 'Acest computer nu înțelege încă limba română',
    ne: 'यो कम्प्युटरले अहिलेसम्म नेपाली बुझ्दैन',
    uk: 'Цей комп’ютер ще не розуміє української',
  } satisfies Record<Exclude<SpeechLanguage, 'auto' | 'en'>, string>),
)

const detailsSchema = z.object({ language: languageSchema, model: speechModelSchema.optional() })

/**
 * Returns the message for a language that the back end doesn't understand yet: the state of its speech model,
 * or that there is none. `null` when the error doesn't name the language, or NOT_UNDERSTOOD lacks it.
 */
export function missingLanguageMessage(details: unknown, t: Translate): string | null {
  const { language = 'auto', model } = detailsSchema.safeParse(details).data ?? {}
  switch (model?.state) {
    case undefined:
    case 'unknown-language':
      return NOT_UNDERSTOOD.get(language) ?? null
    case 'fetching': {
      const percent = Math.floor((100 * model.receivedBytes) / model.totalBytes)
      return t('语音模型已下载 {{percent}}%，完成后文字会出现在历史里', { percent })
    }
    case 'unpacking':
    case 'ready':
      return t('语音模型即将就绪，文字稍后会出现在历史里')
    default:
      return t('录音已保存，请在设置中下载语音模型')
  }
}

/** Returns the language of a dictation whose text is missing only because the speech model isn't ready. */
export function awaitedLanguageOf({
  errorCode,
  details,
}: {
  errorCode?: string
  details?: unknown
}): SpeechLanguage | undefined {
  if (errorCode !== 'speech_language_missing') return undefined
  const { language, model } = detailsSchema.safeParse(details).data ?? {}
  return model && model.state !== 'unknown-language' ? language : undefined
}
