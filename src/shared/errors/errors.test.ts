/*
 * Tests the catalogue, the parsers of error envelopes and the classifier together, mostly with
 * tables that pair an input with its expected result. The classifier runs with the real catalogue
 * and translations, so a changed text or severity there also fails here.
 */
import { describe, expect, test } from 'vitest'
import { UI_TEXT_EN } from '../i18n/en/index'
import { type Translate, translateUiText } from '../i18n/translate'
import { ERROR_CATEGORY_MESSAGES, ERROR_CODE_MESSAGES, HTTP_STATUS_ERRORS } from './catalogue'
import { classifyError, classifyWsClose, type ErrorClassificationInput, type WsClose } from './classify'
import { parseEmbeddedErrorJson, parseErrorEnvelope, readBackendError } from './envelope'

/**
 * Translates to Chinese, the language of the catalogue's own texts, so the tables below expect
 * Chinese messages.
 */
const t: Translate = (text, params) => translateUiText('zh', text, params)

test('every message of the catalogue can be shown in English', () => {
  const messages = [
    ...[...ERROR_CODE_MESSAGES.values(), ...HTTP_STATUS_ERRORS.values()].map(info => info.messageZh),
    ...Object.values(ERROR_CATEGORY_MESSAGES),
  ]
  // Comparing the filtered list with an empty one makes a failure print the messages that lack a
  // translation. Object.hasOwn ignores names that every object inherits.
  expect(messages.filter(message => !Object.hasOwn(UI_TEXT_EN, message))).toEqual([])
})

describe('an error answer of the back end', () => {
  // Each row is parsed with status 401 and request id "r1", which the expectation adds. Codes and
  // `detail` are trimmed, but a message inside `error` keeps its spaces. Once `error` is a valid
  // object, `detail` is ignored, even if the code is unusable like 7. An array as `error` counts
  // as missing, so `detail` supplies both code and message.
  test.each([
    [
      { error: { code: ' invalid_token ', message: '', category: 'auth', details: null } },
      { code: 'invalid_token', message: 'HTTP 401', category: 'auth' },
    ],
    [
      { error: { code: 7, message: ' as it is ', details: [1] }, detail: 'unread' },
      { code: 'unknown', message: ' as it is ', details: [1] },
    ],
    [{ error: { code: 'busy', message: 'Later' } }, { code: 'busy', message: 'Later' }],
    [{ detail: ' gone ' }, { code: 'gone', message: 'gone' }],
    [
      { error: [], detail: 'gone' },
      { code: 'gone', message: 'gone' },
    ],
    [['error'], { code: 'unknown', message: 'HTTP 401' }],
    [null, { code: 'unknown', message: 'HTTP 401' }],
  ])('gives its code and message, whatever it looks like: %j', (body, expected) =>
    expect(parseErrorEnvelope(body, 401, 'r1')).toEqual({ ...expected, httpStatus: 401, requestId: 'r1' }),
  )

  test('that is no JSON still gives its status and request id', async () => {
    // The body makes response.json() reject. readBackendError turns that into null, and the parser
    // then fills in its defaults.
    const response = new Response('<html>', { status: 502, headers: { 'x-request-id': ' r2 ' } })
    const expected = { code: 'unknown', message: 'HTTP 502', httpStatus: 502, requestId: 'r2' }
    expect(await readBackendError(response)).toEqual(expected)
  })
})

describe('an error object inside a text', () => {
  const nothing = { code: null, category: null, message: null, details: null }
  // The JSON is taken from the first "{" to the last "}", across line breaks, so the text before
  // it and the full stop after it don't matter. In the last row the outer code is a number and is
  // dropped, so the code of the inner `error` is used; details that are an array become null.
  test.each([
    ['', nothing],
    ['运行时请求失败 /x: {not json}', nothing],
    [
      '运行时请求失败 /x: {\n"code":"mic_busy","category":"config","message":"m","details":{"a":1}}.',
      { code: 'mic_busy', category: 'config', message: 'm', details: { a: 1 } },
    ],
    ['{"code":404,"details":[1],"error":{"code":"mic_busy"}}', { ...nothing, code: 'mic_busy' }],
  ])('is read from %j', (text, expected) => expect(parseEmbeddedErrorJson(text)).toEqual(expected))
})

describe('the message, category and severity of an error', () => {
  // Each row gives the input, message, category and severity. A download of 459 out of 1000 bytes
  // shows as 45%, since 45.9 is rounded down. The message for "es" stays Spanish although `t`
  // translates to Chinese, because it is written in the missing language itself. Rows with
  // unusable details expect the catalogue's text. "constructor" and "toString" must not pass for
  // known names just because plain objects inherit them. The 404 needs a cast, as the type forbids
  // a number that JSON could still bring.
  test.each<[ErrorClassificationInput, string, string, string]>([
    [{ code: ' polish_rate_limited ' }, '操作太频繁，请稍后再试', 'rate-limit', 'transient'],
    [
      { code: 'polish_rate_limited', details: { retry_after_sec: 2.2 } },
      '操作太频繁，请 3 秒后再试',
      'rate-limit',
      'transient',
    ],
    [
      { category: 'rate-limit', details: { retry_after_sec: 0.3 } },
      '操作太频繁，请 1 秒后再试',
      'rate-limit',
      'transient',
    ],
    [
      { code: 'upstream_timeout', preservedTranscript: true },
      'AI 服务暂时繁忙，已保留原始文字，可点击重试',
      'connection',
      'transient',
    ],
    [
      { code: 'newapi_error', preservedTranscript: true },
      'AI 服务暂时繁忙，已保留原始文字，可点击重试',
      'upstream',
      'transient',
    ],
    [
      { code: 'asr_session_max_length', details: { max_session_seconds: 300 } },
      '单次录音已达 5 分钟，请重新开始听写',
      'quota',
      'terminal',
    ],
    [
      { code: 'asr_session_max_length', details: { limit: 20 } },
      '单次录音已达 1 分钟，请重新开始听写',
      'quota',
      'terminal',
    ],
    [
      { code: 'asr_session_max_length', details: { max_session_seconds: 'long' } },
      '单次录音已达最长时长，请重新开始听写',
      'quota',
      'terminal',
    ],
    [
      { code: 'speech_language_missing', details: { language: 'es' } },
      'Este equipo aún no entiende español',
      'config',
      'terminal',
    ],
    [
      {
        code: 'speech_language_missing',
        details: { language: 'es', model: { state: 'fetching', receivedBytes: 459, totalBytes: 1000 } },
      },
      '语音模型已下载 45%，完成后文字会出现在历史里',
      'config',
      'terminal',
    ],
    [
      { code: 'speech_language_missing', details: { language: 'xx' } },
      '这台电脑还听不懂这种语言',
      'config',
      'terminal',
    ],
    [
      { code: 'write_length_exceeded', details: { max_zh_chars: 900, max_en_words: 600 } },
      '请求篇幅超出上限（约 900 字 / 600 英文词），请缩短要求后重试',
      'policy',
      'transient',
    ],
    [
      { code: 'notes_limit_reached', details: { used: 0, limit: 50 } },
      '笔记数量已达上限（0/50）',
      'quota',
      'terminal',
    ],
    [{ code: 'phrases_limit_reached', details: { used: 3 } }, '常用语数量已达上限', 'quota', 'terminal'],
    [
      { code: 'x', category: 'policy', message: 'secret' },
      '内容受策略限制，请调整后重试',
      'policy',
      'transient',
    ],
    [{ category: 'save' }, '保存失败，请重试', 'save', 'terminal'],
    [{ category: 'generic', httpStatus: 502 }, '服务暂时不可用', 'config', 'transient'],
    [
      { code: 'constructor', category: 'toString', httpStatus: 400 },
      '操作失败，请稍后重试',
      'generic',
      'transient',
    ],
    [{ code: 404 as never, details: 'x' }, '操作失败，请稍后重试', 'generic', 'transient'],
  ])('follow from %j', (input, message, category, severity) =>
    expect(classifyError(input, t)).toEqual({ message, category, severity }),
  )

  // Only the message is compared. The rows show the precedence: the reason "device_busy" wins over
  // close code 1011, and an errorCode wins over 4409 even when the catalogue doesn't know it, so
  // that its category picks the message. A limit of 120 seconds reads as 2 minutes.
  test.each<[WsClose, string]>([
    [{ code: 4409, reason: '' }, '其他设备正在使用语音输入，请稍后再试'],
    [{ code: 1006 }, '语音识别连接中断'],
    [{ code: 1006, reason: ' timeout ' }, '语音识别超时，请重试'],
    [{ code: 1006, reason: 'Email_Not_Verified: x' }, '请先验证邮箱后再使用免费语音输入'],
    [{ code: 1011, reason: 'device_busy' }, '当前设备正在语音输入，请先结束上一次录音'],
    [
      { code: 1000, reason: 'ASR session exceeded maximum length.', details: { limit: 120 } },
      '单次录音已达 2 分钟，请重新开始听写',
    ],
    [{ code: 4409, errorCode: 'new_code', category: 'upstream' }, 'AI 服务暂时繁忙，请稍后重试'],
  ])('follow from the close of the speech connection with %j', (close, message) =>
    expect(classifyWsClose(close, t).message).toBe(message),
  )
})
