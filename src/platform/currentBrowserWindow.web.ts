// All windows of a browser share the stored data, but each has its own data in memory.
const WINDOW_ID_KEY = 'tarn:window'

function readOrCreateWindowId(): string {
  try {
    const storedId = sessionStorage.getItem(WINDOW_ID_KEY)
    const id = storedId ?? String(Math.random()).slice(2)
    if (!storedId) sessionStorage.setItem(WINDOW_ID_KEY, id)
    return id
  } catch {
    return ''
  }
}

let windowId: string | undefined

export const currentBrowserWindow = {
  currentWindowId: () => {
    windowId ??= readOrCreateWindowId()
    return windowId
  },
  onStorageChange(listener: () => void): () => void {
    // There is no `window` in Node, where the tests run.
    globalThis.window?.addEventListener('storage', listener)
    return () => window.removeEventListener('storage', listener)
  },
  /** Loads the app again from its start page, so that no data remains in memory. */
  resetWindow(): void {
    window.location.replace('/')
  },
}
