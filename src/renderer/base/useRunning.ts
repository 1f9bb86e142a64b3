import { useState } from 'react'

/** What runs now, and what begins something that has a name, unless it runs already. */
export function useRunning<Task extends string>() {
  const [running, setRunning] = useState<ReadonlySet<Task>>(new Set())
  const [run] = useState(() => oneAtATime<Task>(setRunning))
  return { running, run }
}

export function oneAtATime<Task extends string>(onChange?: (running: ReadonlySet<Task>) => void) {
  const running = new Set<Task>()
  return async (task: Task, work: () => Promise<unknown>): Promise<void> => {
    if (running.has(task)) return
    running.add(task)
    onChange?.(new Set(running))
    try {
      await work()
    } finally {
      running.delete(task)
      onChange?.(new Set(running))
    }
  }
}
