// Which Tarnbots have said something new since the user looked. The phone decides it by what it has seen of each.
import { useEffect, useMemo } from 'react'
import { computerMemory } from '@/features/connection/thisPhone'
import { useComputerId } from '@/features/connection/useConnection'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { keptChoices, useKept } from '@/platform/keptChoice'
import { store } from '@/platform/store'
import type { Tarnbot } from '@/tarn/adapter/records'
import { hashCacheKey } from '@/tarn/media/hashCacheKey'
import { entries, read, text } from '@/tarn/shapes/shapes'

/** By id, what it had said when it was seen last. */
type Marks = Readonly<Record<string, string>>

/** Where the words themselves lay in earlier versions. */
const EARLIER = 'tarn.mobile.tarnbotSeen.'
const NONE: Marks = {}
const kept = keptChoices<Marks>('', marks => read(entries(text), marks, 'seen Tarnbots'), NONE)

/** They go with the pairing. */
const marksOf = (computerId = '') => kept(computerMemory.keyOf(computerId, 'seenTarnbots'))

function mark(computerId: string, seen: readonly (readonly [id: string, signature: string])[]): void {
  if (seen.length === 0) return
  const marks = marksOf(computerId)
  marks.set({ ...marks.latest(), ...Object.fromEntries(seen) })
  try {
    store.remove(EARLIER + computerId)
  } catch {
    // It is tried again with the next mark.
  }
}

/** Empty for one that has not said anything yet. Its words are told apart by it, and can't be read from it. */
function signatureOf({ lastActiveAt, lastMessage }: Tarnbot): string {
  return lastMessage || lastActiveAt ? `${lastActiveAt}\n${lastMessage && hashCacheKey(lastMessage)}` : ''
}

const timeOf = (signature = '') => Number.parseInt(signature, 10) || 0

/** A mark without words tells until when the chat was read, which lists hear of a moment later. */
const isReadUntil = (mark: string, at: number) => mark.endsWith('\n') && at <= timeOf(mark)

const markIn = (marks: Marks, id: string) => (Object.hasOwn(marks, id) ? marks[id] : undefined)

export function markTarnbotSeen(computerId: string | undefined, tarnbot: Tarnbot): void {
  const signature = signatureOf(tarnbot)
  const before = markIn(marksOf(computerId).latest(), tarnbot.id)
  if (!computerId || !signature || before === signature) return
  // The row may still tell of a moment before the one that was read.
  if (before?.endsWith('\n') && tarnbot.lastActiveAt < timeOf(before)) return
  mark(computerId, [[tarnbot.id, signature]])
}

/** `until` is when the last turn on display ended, by the computer's clock. */
export function markTarnbotRead(computerId: string | undefined, tarnbotId: string, until: number): void {
  if (!computerId || until <= timeOf(markIn(marksOf(computerId).latest(), tarnbotId))) return
  mark(computerId, [[tarnbotId, `${until}\n`]])
}

/** By id. One that still works is not done speaking; one that the phone meets for the first time is read. */
export function useUnreadTarnbots(tarnbots: readonly Tarnbot[]): ReadonlySet<string> {
  const computerId = useComputerId()
  const [marks] = useKept(marksOf(computerId))
  useEffect(() => {
    if (!computerId) return
    const known = marksOf(computerId).latest()
    const met = tarnbots.filter(bot => markIn(known, bot.id) === undefined && signatureOf(bot))
    mark(
      computerId,
      met.map(bot => [bot.id, signatureOf(bot)] as const),
    )
  }, [computerId, tarnbots])
  return useMemo(() => {
    const isUnread = (bot: Tarnbot) => {
      const seen = markIn(marks, bot.id)
      const signature = signatureOf(bot)
      if (bot.unread > 0) return true
      if (signature === '' || seen === undefined || seen === signature) return false
      return !isReadUntil(seen, bot.lastActiveAt)
    }
    return new Set(tarnbots.filter(bot => bot.status !== 'working' && isUnread(bot)).map(({ id }) => id))
  }, [marks, tarnbots])
}

/** For marks: of those that this phone shows. */
export function useAnyUnreadTarnbot(): boolean {
  const tarnbots = useInWorkspace(workspace => workspace.tarnbots)
  return useUnreadTarnbots(tarnbots).size > 0
}
