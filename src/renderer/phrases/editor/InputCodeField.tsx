import { MAX_PHRASE_SHORTCUT_CHARS, normalizePhraseShortcut } from '#shared/phrases/records'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { useDefaultCode } from '../codes/input-codes'

interface InputCodeFieldProps {
  text: string
  /** The input code that the user has chosen; `null` for the default one, which is derived from the text. */
  shortcut: string | null
  disabled: boolean
  onChange: (shortcut: string | null) => void
}

/** Shows the input code by which the search finds the phrase, and lets the user choose another one. */
export function InputCodeField({ text, shortcut, disabled, onChange }: InputCodeFieldProps) {
  const { t } = useI18n()
  const customCode = normalizePhraseShortcut(shortcut)
  const defaultCode = useDefaultCode(text)
  const code = customCode ?? defaultCode
  return (
    <>
      <div className="phrase-editor__preview">
        {code ? (
          <span>
            {t(customCode ? '自定义输入码' : '默认输入码')}
            {!customCode && <kbd>{code}</kbd>}
          </span>
        ) : (
          <span>{t('输入 3 个以上字符自动生成默认输入码')}</span>
        )}
        <Button
          size="xs"
          variant="ghost"
          disabled={disabled}
          onClick={() => onChange(shortcut === null ? '' : null)}
        >
          {t(shortcut === null ? '自定义输入码' : '使用默认码')}
        </Button>
      </div>
      {shortcut !== null && (
        <input
          className="setting-input setting-input--full"
          value={shortcut}
          maxLength={MAX_PHRASE_SHORTCUT_CHARS}
          disabled={disabled}
          placeholder={t('输入自定义编码，如 sd、dz')}
          aria-label={t('自定义输入码')}
          onChange={event => onChange(event.target.value)}
        />
      )}
      {code && <p className="setting-row__hint">{t('在搜索框中输入此码，即可找到这条常用语。')}</p>}
    </>
  )
}
