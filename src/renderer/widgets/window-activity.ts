/** True while the user isn't working in this window. Illustrations stop moving then. */
export function isWindowIdle(): boolean {
  return document.hidden || !document.hasFocus()
}

export function subscribeWindowActivity(listener: () => void): () => void {
  window.addEventListener('focus', listener)
  window.addEventListener('blur', listener)
  document.addEventListener('visibilitychange', listener)
  return () => {
    window.removeEventListener('focus', listener)
    window.removeEventListener('blur', listener)
    document.removeEventListener('visibilitychange', listener)
  }
}
