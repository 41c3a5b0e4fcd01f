import type { t } from './translate'

const SEPARATOR = { en: ', ', zh: '，' }

/**
 * Joins the parts of an accessibility label, for example "Harbour, 3 pages". Leaves out empty parts. The first argument
 * is the `t` from `useT`.
 */
export const joinAccessibilityLabel = (
  translate: typeof t,
  ...parts: readonly (string | false | null | undefined)[]
): string => parts.filter(Boolean).join(translate(SEPARATOR))
