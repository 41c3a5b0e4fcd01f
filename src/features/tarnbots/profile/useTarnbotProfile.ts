import { useReading } from '@/features/connection/useReading'
import type { TextKey } from '@/i18n'

export const useTarnbotProfile = (tarnbotId: string) => useReading('tarnbot.profile', { tarnbotId })

export function stateLabel(state: string): TextKey {
  if (state === 'working' || state === 'running') return 'Working'
  if (state === 'paused') return 'Paused'
  return state === 'stopped' ? 'Stopped' : 'Ready'
}
