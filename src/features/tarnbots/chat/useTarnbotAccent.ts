// The colour of a Tarnbot's chat: its own, unless one of the theme's accents was kept for it.
import { storedPreference, usePreference } from '@/platform/storedPreference'
import type { Tarnbot } from '@/tarn/adapter/records'
import { createValueReader, entries, text } from '@/tarn/shapes/shapes'
import { useScheme } from '@/ui/theme/theme'
import { ACCENTS } from '@/ui/theme/themes'

const storedAccents = storedPreference('tarn.mobile.tarnbotAccents', createValueReader(entries(text)), {})

/** Undefined leaves the app's accent. */
export function useTarnbotAccent(tarnbot: Tarnbot | undefined): string | undefined {
  const scheme = useScheme()
  const [accents] = usePreference(storedAccents)
  if (!tarnbot) return undefined
  const storedAccent =
    Object.hasOwn(accents, tarnbot.id) && ACCENTS.find(({ id }) => id === accents[tarnbot.id])
  return storedAccent ? storedAccent[scheme] : tarnbot.color || undefined
}
