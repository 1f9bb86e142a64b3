import { KeyboardSensor, type KeyboardSensorProps } from '@dnd-kit/core'

/**
 * Moves by keys what a key has picked up. The library's own sensor begins to listen a moment later, and then learns a moment
 * after each move where the item is: keys that come sooner, as on a busy computer, were lost or let it fall a place too
 * early. Here each key waits until the one before has had its effect.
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
    const handOver = () => {
      if (isReady()) {
        const event = waiting.shift()!
        event.target!.dispatchEvent(new KeyboardEvent(event.type, event))
      }
      if (waiting.length) setTimeout(handOver)
    }
    const takeTurns = (event: KeyboardEvent) => {
      if (!event.isTrusted || (isReady() && !waiting.length)) return
      event.preventDefault()
      event.stopPropagation()
      if (waiting.push(event) === 1) setTimeout(handOver)
    }
    // The key that picked the item up has passed this point already.
    document.addEventListener('keydown', takeTurns, { capture: true, signal: end.signal })
    // The library's timer is the older one.
    setTimeout(() => {
      isListening = true
    })
  }
}
