// The browser's color scheme. `matches` is only read once, because reading it between a change and its event would
// suppress the event.
import type { systemColorSchemeApi as phone } from './systemColorSchemeApi'

const query = globalThis.matchMedia?.('(prefers-color-scheme: dark)')
const listeners = new Set<() => void>()
let isDark = query?.matches ?? false

query?.addEventListener('change', ({ matches }) => {
  isDark = matches
  for (const listener of listeners) listener()
})

export const systemColorSchemeApi: typeof phone = {
  get: () => (isDark ? 'dark' : 'light'),
  onChange(listener) {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
  /** Not possible in browsers. Only the colors of the app itself follow the user's preference there. */
  force() {},
}
