import { KeyboardSensor, type KeyboardSensorProps } from '@dnd-kit/core'

/**
 * Moves by keys what a key has picked up. The library's own sensor begins to listen a moment later, and on a busy computer
 * the next key was there before it: such a key waits for it here.
 */
export class SortingKeys extends KeyboardSensor {
  constructor(props: KeyboardSensorProps) {
    super(props)
    const early: KeyboardEvent[] = []
    const keep = (event: KeyboardEvent) => {
      if (!event.isTrusted) return
      event.preventDefault()
      event.stopPropagation()
      early.push(event)
    }
    // One at a time: each finds the item where the one before has moved it.
    const handOver = () => {
      const event = early.shift()
      if (!event) return document.removeEventListener('keydown', keep, true)
      event.target!.dispatchEvent(new KeyboardEvent(event.type, event))
      setTimeout(handOver)
    }
    // The key that picked the item up has passed this point already.
    document.addEventListener('keydown', keep, true)
    setTimeout(handOver)
  }
}
