// What the computer keeps telling, as screens read it: followed from the first screen on, and shown at once to the
// next.
import { useMemo, useSyncExternalStore } from 'react'
import type { LoadableState } from '@/tarn/live/liveState'
import type { TarnLive } from '@/tarn/live/tarnLive'
import type { Pairing } from '@/tarn/pairing/records'
import { afterPaint } from '@/ui/activity/afterPaint'
import { cachePerPairing, usePairingCache } from './pairingCache'
import { adapterFor, computerStores } from './phoneServices'
import type { QueryResult } from './queryResult'
import { readStoredLiveState, saveLiveState } from './storedLiveState'
import { useConnection } from './useConnection'
import { useMissingContentReason } from './useConnectionLine'

export type LiveStateName = 'tasks' | 'todos'
type SubscriptionMode = 'subscribe' | 'subscribeAfterLists' | 'listen'
type SnapshotOf<Name extends LiveStateName> = ReturnType<TarnLive[Name]['snapshot']>

/** What was told last, and what of it is kept for the next start. A new link begins with an empty picture. */
const lastSnapshotsOf = cachePerPairing(() => ({
  snapshots: new Map<LiveStateName, LoadableState<unknown>>(),
  storedStates: new Map<LiveStateName, unknown>(),
}))
type LastSnapshots = ReturnType<typeof lastSnapshotsOf>

const EMPTY_SNAPSHOT: LoadableState<null> = { state: null, isLoaded: false, error: null }
const neverChanges = () => () => {}

/** The whole of it. It is told by itself: only who waits for it has a reason to ask. */
export function useLiveState<Name extends LiveStateName>(name: Name): QueryResult<SnapshotOf<Name>['state']> {
  const { pairing } = useConnection()
  const data = useLiveStatePart(name, state => state)
  const failure = useLiveStatePart(name, (_, snapshot) => snapshot.error)
  const error = useMissingContentReason(data !== null, failure)
  const refresh = async () => {
    // The failure is told beside what is known.
    if (pairing)
      await liveOf(pairing)
        ?.[name].fetchState()
        .catch(() => null)
  }
  return { data, error, loading: data === null && error === null, refresh }
}

/**
 * `select` gives the same as long as nothing changed in it. It gets null while nothing is known. Without a name nothing
 * is followed yet. `mode` is the way in which `LiveState` follows it: at once when left out.
 */
export function useLiveStatePart<Name extends LiveStateName, Value>(
  name: Name | null,
  select: (state: SnapshotOf<Name>['state'] | null, snapshot: LoadableState<unknown>) => Value,
  mode: SubscriptionMode = 'subscribe',
): Value {
  const { pairing } = useConnection()
  const last = usePairingCache(lastSnapshotsOf)
  const liveState = useMemo(
    () => (pairing && name ? liveStateWithFallback(pairing, name, last, mode) : null),
    [pairing, name, last, mode],
  )
  const read = () => {
    const snapshot = liveState?.snapshot() ?? EMPTY_SNAPSHOT
    return select(snapshot.isLoaded ? (snapshot.state as SnapshotOf<Name>['state']) : null, snapshot)
  }
  return useSyncExternalStore(liveState?.subscribe ?? neverChanges, read, read)
}

function liveStateWithFallback(
  pairing: Pairing,
  name: LiveStateName,
  last: LastSnapshots,
  mode: SubscriptionMode,
) {
  const liveState = liveOf(pairing)?.[name]
  if (!liveState) return null
  const computerStore = computerStores.of(pairing.desktop.fingerprint)
  if (!last.snapshots.has(name)) {
    const state = readStoredLiveState(computerStore, name)
    if (state) last.snapshots.set(name, { state, isLoaded: true, error: null })
  }
  const save = () => {
    const { state, isLoaded } = liveState.snapshot()
    if (!isLoaded || last.storedStates.get(name) === state) return
    last.storedStates.set(name, state)
    saveLiveState(computerStore, name, state)
  }
  return {
    /** It is kept when it is first told, and as it was when nobody looks any more. */
    subscribe(listener: () => void) {
      if (mode === 'listen') return liveState.subscribePassively(listener)
      let isSaved = liveState.snapshot().isLoaded
      const stop = liveState[mode](() => {
        listener()
        if (isSaved || !liveState.snapshot().isLoaded) return
        isSaved = true
        afterPaint(save)
      })
      return () => {
        stop()
        save()
      }
    },
    snapshot(): LoadableState<unknown> {
      const current = liveState.snapshot()
      if (current.isLoaded) last.snapshots.set(name, current)
      const previous = last.snapshots.get(name)
      return current.isLoaded || !previous ? current : { ...previous, error: current.error }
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
