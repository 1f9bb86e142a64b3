import { KeyboardSensor, type KeyboardSensorProps } from '@dnd-kit/core'

/**
 * Lets the user move an item of a list with the keyboard. The `KeyboardSensor` of dnd-kit starts to listen a
 * moment after the item was picked up, and learns the item's new position a moment after each move. On a busy
 * computer, keys pressed before that were lost or dropped the item one place too early. This sensor queues
 * the keys: each waits until the previous one has taken effect.
 */
export class SortingKeys extends KeyboardSensor {
  constructor(props: KeyboardSensorProps) {
    const { context, onEnd, onCancel } = props
    const end = new AbortController()
    const ending = (finish: () => void) => () => {
      end.abort()
      finish()
    }
    super({ ...props, onEnd: ending(onEnd), onCancel: ending(onCancel) })

    const waiting: KeyboardEvent[] = []
    let isListening = false
    const isReady = () => {
      const { over, collisions } = context.current
      return isListening && over?.id === collisions?.[0]?.id
    }
    const dispatchNextKey = () => {
      if (isReady()) {
        const event = waiting.shift()!
        event.target!.dispatchEvent(new KeyboardEvent(event.type, event))
      }
      if (waiting.length) setTimeout(dispatchNextKey)
    }
    const queueKey = (event: KeyboardEvent) => {
      if (!event.isTrusted || (isReady() && !waiting.length)) return
      event.preventDefault()
      event.stopPropagation()
      if (waiting.push(event) === 1) setTimeout(dispatchNextKey)
    }
    // The key press that picked up the item has already passed the document, so this listener doesn't get it.
    document.addEventListener('keydown', queueKey, { capture: true, signal: end.signal })
    // When this timer ends, `KeyboardSensor` listens, too, since its timer started earlier: pass it the keys.
    setTimeout(() => {
      isListening = true
    })
  }
}
