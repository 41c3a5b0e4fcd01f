// The windows of one browser share what is stored, and each has its own memory.
const WINDOW_ID_KEY = 'tarn:window'

function readOrCreateWindowId(): string {
  try {
    const storedId = sessionStorage.getItem(WINDOW_ID_KEY)
    const name = storedId ?? String(Math.random()).slice(2)
    if (!storedId) sessionStorage.setItem(WINDOW_ID_KEY, name)
    return name
  } catch {
    return ''
  }
}

let windowId: string | undefined

export const browserWindowSync = {
  currentWindowId: () => {
    windowId ??= readOrCreateWindowId()
    return windowId
  },
  onStorageChange(listener: () => void): () => void {
    // In Node, where tests run, there is none.
    globalThis.window?.addEventListener('storage', listener)
    return () => window.removeEventListener('storage', listener)
  },
  /** Nothing that this window held is left. */
  resetWindow(): void {
    window.location.replace('/')
  },
}
