// The windows of one browser share what is stored, and each has its own memory.
const NAME = 'tarn:window'

function ownName(): string {
  try {
    const known = sessionStorage.getItem(NAME)
    const name = known ?? String(Math.random()).slice(2)
    if (!known) sessionStorage.setItem(NAME, name)
    return name
  } catch {
    return ''
  }
}

let own: string | undefined

export const otherWindows = {
  own: () => {
    own ??= ownName()
    return own
  },
  onStored(listener: () => void): () => void {
    // In Node, where tests run, there is none.
    globalThis.window?.addEventListener('storage', listener)
    return () => window.removeEventListener('storage', listener)
  },
  /** Nothing that this window held is left. */
  startAnew(): void {
    window.location.replace('/')
  },
}
