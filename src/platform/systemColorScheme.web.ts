// The browser's twin. Whoever reads the query between the change and its event swallows the event: after the first time
// only the event is believed.
import type { systemColorScheme as phone } from './systemColorScheme'

const query = globalThis.matchMedia?.('(prefers-color-scheme: dark)')
const listeners = new Set<() => void>()
let isDark = query?.matches ?? false

query?.addEventListener('change', ({ matches }) => {
  isDark = matches
  for (const listener of listeners) listener()
})

export const systemColorScheme: typeof phone = {
  get: () => (isDark ? 'dark' : 'light'),
  onChange(listener) {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
  /** Browsers offer no way to; there the palette alone follows the preference. */
  force() {},
}
