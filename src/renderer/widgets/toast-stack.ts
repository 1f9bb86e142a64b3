import type { ReactNode } from 'react'

export interface ToastOptions {
  subtitle?: ReactNode
  /** The toast's icon: by default "info", `null` for none. */
  icon?: ReactNode
  iconVariant?: 'warn'
  action?: { label: string; onClick: () => void }
  /** Percentage that the toast's progress bar shows; 0 while the total is unknown. */
  progress?: number
  /** False for a toast that the user can't close. It doesn't disappear by itself either. */
  closable?: boolean
  autoDismiss?: boolean
  autoDismissMs?: number
}

export interface Toast extends ToastOptions {
  id: number
  message: ReactNode
  isLeaving: boolean
}

interface ToastStackState {
  /** In the order in which they were shown: the newest toast is the last. */
  toasts: readonly Toast[]
  isExpanded: boolean
}

const MOST_TOASTS = 3
const AUTO_DISMISS_MS = 3000
export const TOAST_EXIT_MS = 200
const COLLAPSE_DELAY_MS = 200
const CLOSE_ALL_STEP_MS = 70

let latestId = 0

/** The toasts of one window. While the stack is expanded, no toast disappears by itself. */
export class ToastStack {
  #state: ToastStackState = { toasts: [], isExpanded: false }
  readonly #listeners = new Set<() => void>()
  readonly #timers = new Set<ReturnType<typeof setTimeout>>()
  readonly #dismissals = new Map<number, () => void>()
  #cancelCollapse = () => {}

  read = (): ToastStackState => this.#state

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  show = (message: ReactNode, options: ToastOptions = {}): number => {
    const toast = { ...options, id: ++latestId, message, isLeaving: false }
    this.#set({ toasts: [...this.#state.toasts.slice(1 - MOST_TOASTS), toast] })
    return toast.id
  }

  update = (id: number, change: Partial<ToastOptions & Pick<Toast, 'message'>>): void =>
    this.#change(id, change)

  dismiss = (id: number): void => {
    this.#change(id, { isLeaving: true })
    this.#after(TOAST_EXIT_MS, () =>
      this.#set({ toasts: this.#state.toasts.filter(toast => toast.id !== id) }),
    )
  }

  /** Closes all toasts that the user can close, one after another, the oldest first. */
  dismissAll = (): void => {
    const closable = this.#state.toasts.filter(isClosable)
    closable.forEach(({ id }, index) => void this.#after(index * CLOSE_ALL_STEP_MS, () => this.dismiss(id)))
  }

  expand = (): void => {
    this.#cancelCollapse()
    this.#set({ isExpanded: true })
  }

  /** Collapses the stack after a short delay, so that the pointer can cross the gap between two toasts. */
  collapse = (): void => {
    this.#cancelCollapse()
    this.#cancelCollapse = this.#after(COLLAPSE_DELAY_MS, () => this.#set({ isExpanded: false }))
  }

  /** Cancels all timers of the toasts and of the stack. */
  stop = (): void => {
    for (const timer of this.#timers) clearTimeout(timer)
    this.#timers.clear()
    this.#dismissals.clear()
  }

  #change(id: number, change: Partial<Toast>): void {
    this.#set({
      toasts: this.#state.toasts.map(toast => (toast.id === id ? { ...toast, ...change } : toast)),
    })
  }

  #set(change: Partial<ToastStackState>): void {
    const next = { ...this.#state, ...change }
    this.#state = next.toasts.length > 0 ? next : { ...next, isExpanded: false }
    this.#scheduleDismissals()
    for (const listener of this.#listeners) listener()
  }

  #scheduleDismissals(): void {
    const { toasts, isExpanded } = this.#state
    const due = isExpanded ? [] : toasts.filter(toast => isClosable(toast) && toast.autoDismiss !== false)
    for (const [id, cancel] of this.#dismissals) {
      if (due.some(toast => toast.id === id)) continue
      cancel()
      this.#dismissals.delete(id)
    }
    for (const { id, autoDismissMs = AUTO_DISMISS_MS } of due) {
      if (!this.#dismissals.has(id)) {
        this.#dismissals.set(
          id,
          this.#after(autoDismissMs, () => this.dismiss(id)),
        )
      }
    }
  }

  #after(ms: number, run: () => void): () => void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer)
      run()
    }, ms)
    this.#timers.add(timer)
    return () => {
      clearTimeout(timer)
      this.#timers.delete(timer)
    }
  }
}

export function isClosable({ closable = true, isLeaving }: Toast): boolean {
  return closable && !isLeaving
}

const GAP = 10
const STEP_UP = 14
const STEP_DOWN_IN_SCALE = 0.04

interface ToastPlace {
  /** Distance of the toast from the bottom of the stack. */
  lift: number
  scale: number
}

/** Computes the places of the toasts and the height of the stack. Both lists begin with the newest toast. */
export function placeToasts(
  heights: number[],
  isExpanded: boolean,
): { places: ToastPlace[]; height: number } {
  if (!isExpanded) {
    const [front = 0] = heights
    const places = heights.map((own, depth) => ({
      // A flatter toast than the newest is raised by the difference, so that its upper edge shows behind it.
      lift: depth * STEP_UP + Math.max(0, front - own),
      scale: 1 - depth * STEP_DOWN_IN_SCALE,
    }))
    return { places, height: front + Math.max(0, heights.length - 1) * STEP_UP }
  }
  let height = -GAP
  const places = heights.map(own => {
    const lift = height + GAP
    height = lift + own
    return { lift, scale: 1 }
  })
  return { places, height: Math.max(0, height) }
}
