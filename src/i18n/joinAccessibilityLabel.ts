import type { t } from './translate'

const SEPARATOR = { en: ', ', zh: '，' }

/** A row as a screen reader names it: "Harbour, 3 pages". Takes the `t` of `useT`; what is empty is left out. */
export const joinAccessibilityLabel = (
  translate: typeof t,
  ...parts: readonly (string | null | undefined)[]
): string => parts.filter(Boolean).join(translate(SEPARATOR))
