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
  /**
   * Sends the message, which the caller then removes from the draft. With attachments, `message` is the
   * complete text to send; without them it is undefined, and the draft is sent.
   */
  onSend: (message?: string) => void
  onStop: () => void
  sending: boolean
  disabled?: boolean
  placeholder?: string
  autoFocus?: boolean
  /** Starts or ends a dictation. Without this function there is no voice button. */
  onVoiceInput?: () => void
  voiceActive?: boolean
  voiceDisabled?: boolean
  /** Further controls of the text field, shown before the voice button. */
  controls?: ReactNode
  showAttachButton?: boolean
}

/** The text field for messages to the agent, with buttons for attachments, dictation and sending. */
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
    // The stop button, which had the focus, disappears: the text field gets the focus.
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
            // biome-ignore lint/suspicious/noArrayIndexKey: two files can have the same name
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
            // The voice button leaves the focus in the text field, for dictations that are ended by hotkey.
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
            // A click on the send button leaves the focus in the text field.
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

/** Whether an input method is composing a word. Some report that only by the old key code 229. */
function isComposing({ nativeEvent }: KeyboardEvent): boolean {
  return nativeEvent.isComposing || nativeEvent.keyCode === 229
}

/**
 * True when the text needs a row of its own, above the buttons. There it has more width than beside them, so
 * it doesn't return when it would fit there again, but only when it is shorter than it was at the change.
 * Otherwise it would jump back and forth.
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
    // Empties the file picker. Otherwise, picking the same file again would be no change.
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
