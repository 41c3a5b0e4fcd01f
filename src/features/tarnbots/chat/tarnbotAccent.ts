// The colour of a Tarnbot's chat: its own, unless one of the theme's accents was kept for it.
import { keptChoice, useKept } from '@/platform/keptChoice'
import type { Tarnbot } from '@/tarn/adapter/records'
import { entries, reading, text } from '@/tarn/shapes/shapes'
import { useScheme } from '@/ui/theme/theme'
import { ACCENTS } from '@/ui/theme/themes'

const keptAccents = keptChoice('tarn.mobile.tarnbotAccents', reading(entries(text)), {})

/** Undefined leaves the app's accent. */
export function useTarnbotAccent(tarnbot: Tarnbot | undefined): string | undefined {
  const scheme = useScheme()
  const [accents] = useKept(keptAccents)
  if (!tarnbot) return undefined
  const chosen = Object.hasOwn(accents, tarnbot.id) && ACCENTS.find(({ id }) => id === accents[tarnbot.id])
  return chosen ? chosen[scheme] : tarnbot.color || undefined
}
