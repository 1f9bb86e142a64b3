import { ArrowUp, Mic, Paperclip, Square, X } from 'lucide-react'
import {
  type ChangeEvent,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import { classNames } from '../../widgets/class-names'
import { IconButton } from '../../widgets/IconButton'
import { useToast } from '../../widgets/toasts'
import {
  ACCEPTED_ATTACHMENTS,
  AttachmentError,
  composeAttachmentMessage,
  readTextAttachments,
  type TextAttachment,
} from './attachments'
import './AgentComposer.css'

export interface AgentComposerProps {
  value: string
  onChange: (text: string) => void
  /** Gets the whole message when there are attachments; without them it is the draft. Whoever sends it empties the draft. */
  onSend: (message?: string) => void
  onStop: () => void
  sending: boolean
  disabled?: boolean
  placeholder?: string
  autoFocus?: boolean
  /** Without it, nothing can be dictated here. */
  onVoiceInput?: () => void
  voiceActive?: boolean
  voiceDisabled?: boolean
  /** Stand before the voice button. */
  controls?: ReactNode
  showAttachButton?: boolean
}

/** Where the user writes to the agent. */
export function AgentComposer(props: AgentComposerProps) {
  const { value, onChange, onSend, onStop, sending, disabled = false, autoFocus = false, controls } = props
  const { onVoiceInput, voiceActive = false, voiceDisabled = false, showAttachButton = true } = props
  const { t } = useI18n()
  const { placeholder = t('说事，别铺垫。') } = props
  const { attachments, isReading, attach, remove, clear } = useAttachments()
  const field = useRef<HTMLTextAreaElement>(null)
  const isSpacious = useNeedsRoom(field, value) || attachments.length > 0
  useEffect(() => {
    if (autoFocus && !disabled) field.current!.focus()
  }, [autoFocus, disabled])

  const isEmpty = !value.trim() && attachments.length === 0
  const canSend = !isEmpty && !disabled && !isReading && !sending
  const send = () => {
    if (!canSend) return
    if (attachments.length > 0) onSend(composeAttachmentMessage(value, attachments))
    else onSend()
    clear()
    field.current!.focus()
  }
  const stop = () => {
    onStop()
    // Its button goes, and the focus with it.
    field.current!.focus()
  }
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return
    event.preventDefault()
    send()
  }

  return (
    <div className={classNames('agent-composer', isSpacious && 'agent-composer--spacious')}>
      {attachments.length > 0 && (
        <ul className="agent-composer__attachments">
          {attachments.map((attachment, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two may have the same name
            <li key={index} title={attachment.name}>
              <span>{attachment.name}</span>
              <PlainButton
                aria-label={`${t('移除附件')} ${attachment.name}`}
                disabled={isReading || sending}
                onClick={() => remove(attachment)}
              >
                <X aria-hidden />
              </PlainButton>
            </li>
          ))}
        </ul>
      )}
      <textarea
        ref={field}
        rows={1}
        value={value}
        placeholder={placeholder}
        aria-label={placeholder}
        disabled={disabled}
        onChange={event => onChange(event.target.value)}
        onKeyDown={handleKey}
      />
      {showAttachButton && <AttachButton isDisabled={disabled || sending || isReading} onPick={attach} />}
      <div className="agent-composer__actions">
        {controls}
        {onVoiceInput && (
          <IconButton
            label={t('语音输入')}
            isPressed={voiceActive}
            disabled={voiceDisabled}
            // The focus stays in the text: there a dictation that is ended by its key brings the words.
            onMouseDown={event => event.preventDefault()}
            onClick={onVoiceInput}
          >
            <Mic />
          </IconButton>
        )}
        {sending ? (
          <IconButton className="agent-composer__send" label={t('停止')} onClick={stop}>
            <Square fill="currentColor" />
          </IconButton>
        ) : (
          <IconButton
            className="agent-composer__send"
            label={t('发送')}
            disabled={!canSend}
            // The focus stays in the text.
            onMouseDown={event => event.preventDefault()}
            onClick={send}
          >
            <ArrowUp />
          </IconButton>
        )}
      </div>
    </div>
  )
}

/** Some input methods tell it only by this old code. */
function isComposing({ nativeEvent }: KeyboardEvent): boolean {
  return nativeEvent.isComposing || nativeEvent.keyCode === 229
}

/**
 * Whether the text wants a row of its own. There it has more room than beside the buttons, so what has gone there comes
 * back when it is as short as it was before, not when it would fit where it stands.
 */
function useNeedsRoom(field: { current: HTMLTextAreaElement | null }, text: string): boolean {
  const [lengthOfRow, setLengthOfRow] = useState(Number.POSITIVE_INFINITY)
  const needsRoom = text.length > lengthOfRow || text.includes('\n')
  useLayoutEffect(() => {
    const lineHeight = 20
    if (!text) setLengthOfRow(Number.POSITIVE_INFINITY)
    else if (!needsRoom && field.current!.scrollHeight > lineHeight + 4) setLengthOfRow(text.length - 1)
  }, [text, needsRoom, field])
  return needsRoom
}

function useAttachments() {
  const toast = useToast()
  const { t } = useI18n()
  const [attachments, setAttachments] = useState<TextAttachment[]>([])
  const [isReading, setReading] = useState(false)
  const attach = async (picked: File[]) => {
    if (picked.length === 0 || isReading) return
    setReading(true)
    try {
      setAttachments(await readTextAttachments(picked, attachments))
    } catch (error) {
      const text = error instanceof AttachmentError ? t(error.text) + error.fileName : t('附件读取失败')
      toast.show(text, { iconVariant: 'warn' })
    }
    setReading(false)
  }
  const remove = (removed: TextAttachment) =>
    setAttachments(attachments.filter(attachment => attachment !== removed))
  return { attachments, isReading, attach, remove, clear: () => setAttachments([]) }
}

interface AttachButtonProps {
  isDisabled: boolean
  onPick: (files: File[]) => void
}

function AttachButton({ isDisabled, onPick }: AttachButtonProps) {
  const { t } = useI18n()
  const picker = useRef<HTMLInputElement>(null)
  const pick = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const files = [...(target.files ?? [])]
    // So that the same file can be picked again.
    target.value = ''
    onPick(files)
  }
  return (
    <>
      <IconButton
        className="agent-composer__attach"
        label={t('附件')}
        disabled={isDisabled}
        onClick={() => picker.current!.click()}
      >
        <Paperclip />
      </IconButton>
      <input ref={picker} type="file" multiple hidden accept={ACCEPTED_ATTACHMENTS} onChange={pick} />
    </>
  )
}
