// Notices chats that were deleted or archived, here or at the computer, so that the chats' tab leads to none of them.
import { useEffect } from 'react'
import { useConnectionSource } from '@/features/connection/useConnection'
import { NEWEST_CHATS } from '@/tarn/adapter/catalog'
import type { SessionSummary } from '@/tarn/adapter/records'
import { forgetChat } from './navigateToTab'

/** Only the newest chats are listed: one that left the list below all others is merely old. */
export function goneChats(before: readonly SessionSummary[], now: readonly SessionSummary[]): string[] {
  const listed = new Set(now.map(({ id }) => id))
  const { updatedAt: oldest = 0 } = now[NEWEST_CHATS - 1] ?? {}
  return before.flatMap(({ id, updatedAt }) => (!listed.has(id) && updatedAt >= oldest ? id : []))
}

export function useForgetsGoneChats(): void {
  const { subscribe, value } = useConnectionSource()
  useEffect(() => {
    let before = value().catalog.sessions
    return subscribe(() => {
      const now = value().catalog.sessions
      if (now === before) return
      for (const id of goneChats(before, now)) forgetChat(id)
      before = now
    })
  }, [subscribe, value])
}
