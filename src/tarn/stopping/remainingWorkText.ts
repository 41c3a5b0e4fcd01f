// Says what may still be running after an emergency stop that the computer hasn't confirmed.
import { t } from '@/i18n'
import type { WorkRunningAfterStop } from '../adapter/pendingStops'

export function remainingWorkText(remainingWork: WorkRunningAfterStop | null): string {
  const { control = true, chats = 0 } = remainingWork ?? {}
  const working = t('Agents may still be working in {n} chat.|Agents may still be working in {n} chats.', {
    n: chats,
  })
  if (!control && chats > 0) return working
  const controlling = t('Agents may still be controlling your computer.')
  return chats > 0 ? `${controlling} ${working}` : controlling
}
