import type { t } from './translate'

const BETWEEN = { en: ', ', zh: '，' }

/** A row as a screen reader names it: "Harbour, 3 pages". Takes the `t` of `useT`; what is empty is left out. */
export const spokenTogether = (say: typeof t, ...parts: readonly (string | null | undefined)[]): string =>
  parts.filter(Boolean).join(say(BETWEEN))
