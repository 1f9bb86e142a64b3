import { Check, Copy, ImageDown } from 'lucide-react'
import { memo } from 'react'
import { useI18n } from '../../base/i18n'
import { IconButton } from '../../widgets/IconButton'
import { useToast } from '../../widgets/toasts'
import { AgentMarkdown } from './AgentMarkdown'
import { saveAnswerPoster } from './answer-poster'

interface AgentAnswerProps {
  id: string
  text: string
  isComplete: boolean
  isCopied: boolean
  onCopy: (id: string, text: string) => void
}

export const AgentAnswer = memo(({ id, text, isComplete, isCopied, onCopy }: AgentAnswerProps) => {
  const { t } = useI18n()
  const toast = useToast()
  const savePicture = async () => {
    const fileName = await saveAnswerPoster(text)
    if (fileName) toast.show(t('已保存'), { subtitle: fileName, icon: <Check /> })
  }
  return (
    <article className="agent-answer">
      <AgentMarkdown text={text} />
      {isComplete && (
        // biome-ignore lint/a11y/useSemanticElements: a <fieldset> would draw a frame
        <div role="group" aria-label={t('回答操作')} className="agent-answer__actions">
          <IconButton
            label={t(isCopied ? '已复制' : '复制为文本')}
            isPressed={isCopied}
            onClick={() => onCopy(id, text)}
          >
            {isCopied ? <Check /> : <Copy />}
          </IconButton>
          <IconButton label={t('生成图片')} onClick={() => void savePicture()}>
            <ImageDown />
          </IconButton>
        </div>
      )}
    </article>
  )
})
