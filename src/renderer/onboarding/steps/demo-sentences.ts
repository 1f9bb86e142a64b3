import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { SpeechLanguage, TranslationTargetLanguage } from '#shared/languages'

const SENTENCES: Record<TranslationTargetLanguage, string> = {
  en: 'Could you send me the plan by Monday? Thanks.',
  'zh-Hans': '这个方案下周一前发我一下，谢谢',
  'zh-Hant': '這個方案下週一前發我一下，謝謝',
  ja: 'この企画、月曜までに送ってもらえますか？ありがとう。',
  ko: '이 기획안 월요일까지 보내 줄 수 있어요? 고마워요.',
  es: '¿Me mandas el plan antes del lunes? Gracias.',
  fr: 'Tu peux m’envoyer le plan d’ici lundi ? Merci.',
  de: 'Kannst du mir den Plan bis Montag schicken? Danke.',
  it: 'Mi mandi il piano entro lunedì? Grazie.',
  pt: 'Pode me mandar o plano até segunda? Obrigado.',
  ru: 'Пришлёшь мне план до понедельника? Спасибо.',
  ar: 'هل يمكنك إرسال الخطة إليّ قبل يوم الاثنين؟ شكرًا.',
  hi: 'क्या तुम सोमवार तक मुझे प्लान भेज सकते हो? धन्यवाद।',
  id: 'Bisa kirim rencananya ke saya sebelum Senin? Terima kasih.',
  ms: 'Boleh hantar pelan itu kepada saya sebelum Isnin? Terima kasih.',
  th: 'ส่งแผนให้ฉันภายในวันจันทร์ได้ไหม ขอบคุณนะ',
  vi: 'Bạn gửi mình kế hoạch trước thứ Hai được không? Cảm ơn nhé.',
  tr: 'Planı pazartesiye kadar bana gönderebilir misin? Teşekkürler.',
  nl: 'Kun je me het plan vóór maandag sturen? Bedankt.',
  pl: 'Możesz przesłać mi plan do poniedziałku? Dzięki.',
  uk: 'Надішлеш мені план до понеділка? Дякую.',
  sv: 'Kan du skicka planen till mig före måndag? Tack.',
}

/** The example sentence in the language that dictations are translated into. */
export const writtenSentence = (language: TranslationTargetLanguage) => SENTENCES[language]

/** The example sentence in the language that the user speaks, or else in the language of the interface. */
export function spokenSentence(speech: SpeechLanguage, reading: ResolvedUiLanguage): string {
  const sentences: Partial<Record<string, string>> = { ...SENTENCES, zh: SENTENCES['zh-Hans'] }
  return sentences[speech] ?? sentences[reading]!
}

/** Removes punctuation and capitals, which nobody speaks. The polished text has them. */
export const asSpoken = (sentence: string) => sentence.replace(/[.,?!¿¡，？、،؟]/g, '').toLowerCase()
