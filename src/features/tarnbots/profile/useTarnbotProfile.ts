/*
 * Polls a Tarnbot's profile and turns its state into a text key, where a state that is not listed
 * shows as 'Ready'.
 */
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import type { TextKey } from '@/i18n'

export const useTarnbotProfile = (tarnbotId: string) => usePolledQuery('tarnbot.profile', { tarnbotId })

export function stateLabel(tarnbotState: string): TextKey {
  if (tarnbotState === 'working' || tarnbotState === 'running') return 'Working'
  if (tarnbotState === 'paused') return 'Paused'
  return tarnbotState === 'stopped' ? 'Stopped' : 'Ready'
}
