import type { Reading } from '@/features/connection/reading'
import { useConnection } from '@/features/connection/useConnection'
import { useReading } from '@/features/connection/useReading'
import type { TextKey } from '@/i18n'
import type { TarnbotProfile } from '@/tarn/methods/tarnbotFiles'

export function useTarnbotProfile(tarnbotId: string): Reading<TarnbotProfile> {
  const { command } = useConnection()
  return useReading(tarnbotId, () => command('tarnbot.profile', { tarnbotId }))
}

export function stateLabel(state: string): TextKey {
  if (state === 'working' || state === 'running') return 'Working'
  if (state === 'paused') return 'Paused'
  return state === 'stopped' ? 'Stopped' : 'Ready'
}
