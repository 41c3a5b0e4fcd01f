// Says what may still be at work after a stop of everything that the computer hasn't confirmed.
import { t } from '@/i18n'
import type { StillGoing } from '../adapter/stops'

export function stillGoing(left: StillGoing | null): string {
  const { control = true, chats = 0 } = left ?? {}
  const working = t('Agents may still be working in {n} chat.|Agents may still be working in {n} chats.', {
    n: chats,
  })
  if (!control && chats > 0) return working
  const controlling = t('Agents may still be controlling your computer.')
  return chats > 0 ? `${controlling} ${working}` : controlling
}
