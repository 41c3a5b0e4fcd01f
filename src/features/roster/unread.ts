// Which Tarnbots have said something new since the user looked. The phone decides it by what it has seen of each.
import { useEffect, useMemo } from 'react'
import { computerStores } from '@/features/connection/phoneServices'
import { useComputerId } from '@/features/connection/useConnection'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { store } from '@/platform/store'
import { storedPreferenceByOwner, usePreference } from '@/platform/storedPreference'
import type { Tarnbot } from '@/tarn/adapter/records'
import { hashCacheKey } from '@/tarn/media/hashCacheKey'
import { entries, readValue, text } from '@/tarn/shapes/shapes'

/** By id, what it had said when it was seen last. */
type SeenMarks = Readonly<Record<string, string>>

/** Where the words themselves lay in earlier versions. */
const OLD_KEY_PREFIX = 'tarn.mobile.tarnbotSeen.'
const NONE: SeenMarks = {}
const storedMarks = storedPreferenceByOwner<SeenMarks>(
  '',
  marks => readValue(entries(text), marks, 'seen Tarnbots'),
  NONE,
)

/** They go with the pairing. */
const seenMarksOf = (computerId = '') => storedMarks(computerStores.storageKeyOf(computerId, 'seenTarnbots'))

function saveMarks(computerId: string, seen: readonly (readonly [id: string, signature: string])[]): void {
  if (seen.length === 0) return
  const marks = seenMarksOf(computerId)
  marks.set({ ...marks.readLatest(), ...Object.fromEntries(seen) })
  try {
    store.remove(OLD_KEY_PREFIX + computerId)
  } catch {
    // It is tried again with the next mark.
  }
}

/** Empty for one that has not said anything yet. Its words are told apart by it, and can't be read from it. */
function signatureOf({ lastActiveAt, lastMessage }: Tarnbot): string {
  return lastMessage || lastActiveAt ? `${lastActiveAt}\n${lastMessage && hashCacheKey(lastMessage)}` : ''
}

const timeOfMark = (signature = '') => Number.parseInt(signature, 10) || 0

/** A mark without words tells until when the chat was read, which lists hear of a moment later. */
const isReadUntil = (mark: string, at: number) => mark.endsWith('\n') && at <= timeOfMark(mark)

const findMark = (marks: SeenMarks, id: string) => (Object.hasOwn(marks, id) ? marks[id] : undefined)

export function markTarnbotSeen(computerId: string | undefined, tarnbot: Tarnbot): void {
  const signature = signatureOf(tarnbot)
  const before = findMark(seenMarksOf(computerId).readLatest(), tarnbot.id)
  if (!computerId || !signature || before === signature) return
  // The row may still tell of a moment before the one that was read.
  if (before?.endsWith('\n') && tarnbot.lastActiveAt < timeOfMark(before)) return
  saveMarks(computerId, [[tarnbot.id, signature]])
}

/** `readUntilMs` is when the last turn on display ended, by the computer's clock. */
export function markTarnbotReadUntil(
  computerId: string | undefined,
  tarnbotId: string,
  readUntilMs: number,
): void {
  if (!computerId || readUntilMs <= timeOfMark(findMark(seenMarksOf(computerId).readLatest(), tarnbotId)))
    return
  saveMarks(computerId, [[tarnbotId, `${readUntilMs}\n`]])
}

/** By id. One that still works is not done speaking; one that the phone meets for the first time is read. */
export function useUnreadTarnbots(tarnbots: readonly Tarnbot[]): ReadonlySet<string> {
  const computerId = useComputerId()
  const [marks] = usePreference(seenMarksOf(computerId))
  useEffect(() => {
    if (!computerId) return
    const known = seenMarksOf(computerId).readLatest()
    const newTarnbots = tarnbots.filter(bot => findMark(known, bot.id) === undefined && signatureOf(bot))
    saveMarks(
      computerId,
      newTarnbots.map(bot => [bot.id, signatureOf(bot)] as const),
    )
  }, [computerId, tarnbots])
  return useMemo(() => {
    const isUnread = (bot: Tarnbot) => {
      const seen = findMark(marks, bot.id)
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
  const tarnbots = useWorkspaceSelector(workspace => workspace.tarnbots)
  return useUnreadTarnbots(tarnbots).size > 0
}
