// What the computer keeps telling, as screens read it: followed from the first screen on, and shown at once to the
// next.
import { useMemo, useSyncExternalStore } from 'react'
import type { Known } from '@/tarn/live/liveState'
import type { TarnLive } from '@/tarn/live/tarnLive'
import type { Pairing } from '@/tarn/pairing/records'
import { afterPaint } from '@/ui/activity/afterPaint'
import { keepFollowed, readKept } from './keptFollowed'
import { perPairing, useOfPairing } from './perPairing'
import type { Reading } from './reading'
import { adapterFor, computerMemory } from './thisPhone'
import { useConnection } from './useConnection'
import { useWhyMissing } from './useConnectionLine'

export type FollowedName = 'tasks' | 'todos'
type Way = 'subscribe' | 'subscribeAfterLists' | 'listen'
type ToldOf<Name extends FollowedName> = ReturnType<TarnLive[Name]['snapshot']>

/** What was told last, and what of it is kept for the next start. A new link begins with an empty picture. */
const lastOf = perPairing(() => ({
  told: new Map<FollowedName, Known<unknown>>(),
  kept: new Map<FollowedName, unknown>(),
}))
type Last = ReturnType<typeof lastOf>

const nothing: Known<null> = { state: null, known: false, error: null }
const never = () => () => {}

/** The whole of it. It is told by itself: only who waits for it has a reason to ask. */
export function useFollowed<Name extends FollowedName>(name: Name): Reading<ToldOf<Name>['state']> {
  const { pairing } = useConnection()
  const data = useFollowedPart(name, state => state)
  const failure = useFollowedPart(name, (_, told) => told.error)
  const error = useWhyMissing(data !== null, failure)
  const refresh = async () => {
    // The failure is told beside what is known.
    if (pairing)
      await liveOf(pairing)
        ?.[name].read()
        .catch(() => null)
  }
  return { data, error, loading: data === null && error === null, refresh }
}

/**
 * `select` gives the same as long as nothing changed in it. It gets null while nothing is known. Without a name nothing
 * is followed yet. `by` is the way in which `LiveState` follows it: at once when left out.
 */
export function useFollowedPart<Name extends FollowedName, Value>(
  name: Name | null,
  select: (state: ToldOf<Name>['state'] | null, told: Known<unknown>) => Value,
  by: Way = 'subscribe',
): Value {
  const { pairing } = useConnection()
  const last = useOfPairing(lastOf)
  const followed = useMemo(
    () => (pairing && name ? followedOf(pairing, name, last, by) : null),
    [pairing, name, last, by],
  )
  const read = () => {
    const told = followed?.snapshot() ?? nothing
    return select(told.known ? (told.state as ToldOf<Name>['state']) : null, told)
  }
  return useSyncExternalStore(followed?.subscribe ?? never, read, read)
}

function followedOf(pairing: Pairing, name: FollowedName, last: Last, by: Way) {
  const followed = liveOf(pairing)?.[name]
  if (!followed) return null
  const memory = computerMemory.of(pairing.desktop.fingerprint)
  if (!last.told.has(name)) {
    const state = readKept(memory, name)
    if (state) last.told.set(name, { state, known: true, error: null })
  }
  const keep = () => {
    const { state, known } = followed.snapshot()
    if (!known || last.kept.get(name) === state) return
    last.kept.set(name, state)
    keepFollowed(memory, name, state)
  }
  return {
    /** It is kept when it is first told, and as it was when nobody looks any more. */
    subscribe(listener: () => void) {
      if (by === 'listen') return followed.listen(listener)
      let isKept = followed.snapshot().known
      const stop = followed[by](() => {
        listener()
        if (isKept || !followed.snapshot().known) return
        isKept = true
        afterPaint(keep)
      })
      return () => {
        stop()
        keep()
      }
    },
    snapshot(): Known<unknown> {
      const told = followed.snapshot()
      if (told.known) last.told.set(name, told)
      const known = last.told.get(name)
      return told.known || !known ? told : { ...known, error: told.error }
    },
  }
}

/** Null when the phone has just left this computer. */
function liveOf(pairing: Pairing): TarnLive | null {
  try {
    return adapterFor(pairing).live
  } catch {
    return null
  }
}
