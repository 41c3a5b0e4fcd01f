// The colour of a Tarnbot's chat: its own, unless one of the theme's accents was kept for it.
import { store } from '@/platform/store'
import type { Tarnbot } from '@/tarn/adapter/records'
import { entries, readJson, text } from '@/tarn/shapes/shapes'
import { useScheme } from '@/ui/theme/theme'
import { ACCENTS } from '@/ui/theme/themes'

let kept: Readonly<Record<string, string>> | undefined

function keptAccents(): Readonly<Record<string, string>> {
  if (kept) return kept
  try {
    kept = readJson(entries(text), store.get('tarn.mobile.tarnbotAccents'), 'Tarnbot accents') ?? {}
  } catch {
    kept = {}
  }
  return kept
}

/** Undefined leaves the app's accent. */
export function useTarnbotAccent(tarnbot: Tarnbot | undefined): string | undefined {
  const scheme = useScheme()
  if (!tarnbot) return undefined
  const accents = keptAccents()
  const chosen = Object.hasOwn(accents, tarnbot.id) && ACCENTS.find(({ id }) => id === accents[tarnbot.id])
  return chosen ? chosen[scheme] : tarnbot.color || undefined
}
