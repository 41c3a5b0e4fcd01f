// Accent color of the chat with a Tarnbot: the theme accent that was stored for it, or else the Tarnbot's own color.
import { storedPreference, usePreference } from '@/platform/storedPreference'
import type { Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import { createValueReader, entries, text } from '@/tarn/shapes/shapes'
import { useScheme } from '@/ui/theme/theme'
import { ACCENTS } from '@/ui/theme/themeColors'

/** Names of accents by Tarnbot id. The app only reads them and never stores any. */
const storedAccents = storedPreference('tarn.mobile.tarnbotAccents', createValueReader(entries(text)), {})

/** Returns undefined if the chat uses the accent of the app. */
export function useTarnbotAccent(tarnbot: Tarnbot | undefined): string | undefined {
  const scheme = useScheme()
  const [accents] = usePreference(storedAccents)
  if (!tarnbot) return undefined
  const storedAccent =
    Object.hasOwn(accents, tarnbot.id) && ACCENTS.find(({ id }) => id === accents[tarnbot.id])
  return storedAccent ? storedAccent[scheme] : tarnbot.color || undefined
}
