// Which Tarnbots have written something new, or have stopped without a reply, since the user last looked. The phone
// decides this by comparing each Tarnbot's last message with the last one that was seen.
import { useEffect, useMemo } from 'react'
import { computerStores } from '@/features/connection/connectionDependencies'
import { useComputerId } from '@/features/connection/useConnection'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { appKeyValueStore } from '@/platform/store'
import { storedPreferenceByOwner, usePreference } from '@/platform/storedPreference'
import type { Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import { hashCacheKey } from '@/tarn/media/hashCacheKey'
import { UNCONFIRMED_CHOICES } from '@/tarn/perComputerStorage'
import { entries, readValue, text } from '@/tarn/shapes/shapes'
import { tarnbotPrefsOf } from './tarnbotPrefs'

/**
 * For each Tarnbot's id, the signature of the last message that the user has seen, or the time until which the user has
 * read the chat.
 */
type SeenMarks = Readonly<Record<string, string>>

/** Earlier versions stored the messages themselves under this prefix. These entries are deleted. */
const OLD_KEY_PREFIX = 'tarn.mobile.tarnbotSeen.'
const NONE: SeenMarks = {}
const storedMarks = storedPreferenceByOwner<SeenMarks>(
  '',
  marks => readValue(entries(text), marks, 'seen Tarnbots'),
  NONE,
)

/** Returns the stored marks for a computer. They are deleted when the user signs out. */
const seenMarksOf = (computerId = '') =>
  storedMarks(computerStores.storageKeyOf(computerId, UNCONFIRMED_CHOICES.seenTarnbots))

function saveMarks(
  computerId: string,
  newMarks: readonly (readonly [id: string, signature: string])[],
): void {
  if (newMarks.length === 0) return
  const marks = seenMarksOf(computerId)
  marks.set({ ...marks.readLatest(), ...Object.fromEntries(newMarks) })
  try {
    appKeyValueStore.remove(OLD_KEY_PREFIX + computerId)
  } catch {
    // The next call tries again.
  }
}

/** Identifies a Tarnbot's last message without revealing its text. '' if the Tarnbot hasn't written anything yet. */
function signatureOf({ lastActiveAt, lastMessage }: Tarnbot): string {
  return lastMessage || lastActiveAt ? `${lastActiveAt}\n${lastMessage && hashCacheKey(lastMessage)}` : ''
}

const timeOfMark = (signature = '') => Number.parseInt(signature, 10) || 0

/**
 * Whether the mark says that the user has read everything up to the time `at`. Only marks without a message hash say
 * this, such as those from `markTarnbotReadUntil`. They end with a line break.
 */
const isReadUntil = (mark: string, at: number) => mark.endsWith('\n') && at <= timeOfMark(mark)

const findMark = (marks: SeenMarks, id: string) => (Object.hasOwn(marks, id) ? marks[id] : undefined)

export function markTarnbotSeen(computerId: string | undefined, tarnbot: Tarnbot): void {
  const signature = signatureOf(tarnbot)
  const before = findMark(seenMarksOf(computerId).readLatest(), tarnbot.id)
  if (!computerId || !signature || before === signature) return
  // Keep the newer mark: the list may still contain an older message than the one that the user has read in the chat.
  if (before?.endsWith('\n') && tarnbot.lastActiveAt < timeOfMark(before)) return
  saveMarks(computerId, [[tarnbot.id, signature]])
}

/** `readUntilMs` is the time when the last visible turn ended, by the computer's clock. */
export function markTarnbotReadUntil(
  computerId: string | undefined,
  tarnbotId: string,
  readUntilMs: number,
): void {
  if (!computerId || readUntilMs <= timeOfMark(findMark(seenMarksOf(computerId).readLatest(), tarnbotId)))
    return
  saveMarks(computerId, [[tarnbotId, `${readUntilMs}\n`]])
}

/**
 * Returns the ids of the Tarnbots with unread messages. Ignores Tarnbots that are still working. Those that are new to
 * this phone count as read, unless the computer reports unread messages.
 */
export function useUnreadTarnbots(tarnbots: readonly Tarnbot[]): ReadonlySet<string> {
  const computerId = useComputerId()
  const [marks] = usePreference(seenMarksOf(computerId))
  useEffect(() => {
    if (!computerId) return
    const savedMarks = seenMarksOf(computerId).readLatest()
    const newTarnbots = tarnbots.filter(bot => findMark(savedMarks, bot.id) === undefined && signatureOf(bot))
    saveMarks(
      computerId,
      newTarnbots.map(bot => [bot.id, signatureOf(bot)] as const),
    )
  }, [computerId, tarnbots])
  return useMemo(() => {
    const isUnread = (bot: Tarnbot) => {
      const seenMark = findMark(marks, bot.id)
      const signature = signatureOf(bot)
      if (bot.unread > 0) return true
      if (signature === '' || seenMark === undefined || seenMark === signature) return false
      return !isReadUntil(seenMark, bot.lastActiveAt)
    }
    return new Set(tarnbots.filter(bot => bot.status !== 'working' && isUnread(bot)).map(({ id }) => id))
  }, [marks, tarnbots])
}

/** Whether any Tarnbot has unread messages, except those that the user has hidden. For badges. */
export function useAnyUnreadTarnbot(): boolean {
  const tarnbots = useWorkspaceSelector(workspace => workspace.tarnbots)
  const [{ hiddenKeys }] = usePreference(tarnbotPrefsOf(useComputerId()))
  return [...useUnreadTarnbots(tarnbots)].some(id => !hiddenKeys.includes(`tarnbot:${id}`))
}
