// Data for which the computer sends every change, such as scheduled tasks and to-dos. The first screen that uses it
// subscribes, and later screens show the last state at once.
import { useMemo, useSyncExternalStore } from 'react'
import type { TarnLive } from '@/tarn/live/liveDesktopState'
import type { LoadableState } from '@/tarn/live/liveState'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import { afterPaint } from '@/ui/activity/afterPaint'
import { adapterFor, computerStores } from './connectionDependencies'
import { cachePerPairing, usePerPairingCache } from './pairingCache'
import type { QueryResult } from './queryResult'
import { readStoredTasksOrTodos, saveTasksOrTodos } from './storedLiveState'
import { useConnection } from './useConnection'
import { useMissingContentReason } from './useConnectionLine'

export type LiveListName = 'tasks' | 'todos'
/**
 * - "subscribeAfterLists" requests the state only after the lists of chats have arrived, because it may delay them.
 * - "listen" requests nothing. The state arrives only if another component subscribes.
 */
type SubscriptionMode = 'subscribe' | 'subscribeAfterLists' | 'listen'
type SnapshotOf<Name extends LiveListName> = ReturnType<TarnLive[Name]['snapshot']>

/**
 * `snapshots` are shown while a new link has no data yet. `storedStates` are the states that are already saved for the
 * next start.
 */
const lastSnapshotsOf = cachePerPairing(() => ({
  snapshots: new Map<LiveListName, LoadableState<unknown>>(),
  storedStates: new Map<LiveListName, unknown>(),
}))
type LastSnapshots = ReturnType<typeof lastSnapshotsOf>

const EMPTY_SNAPSHOT: LoadableState<null> = { state: null, isLoaded: false, error: null }
const neverChanges = () => () => {}

/** Returns the complete state. Changes arrive by themselves: `refresh` is for users who don't want to wait for them. */
export function useLiveState<Name extends LiveListName>(name: Name): QueryResult<SnapshotOf<Name>['state']> {
  const { pairing } = useConnection()
  const data = useLiveStatePart(name, state => state)
  const failure = useLiveStatePart(name, (_, snapshot) => snapshot.error)
  const error = useMissingContentReason(data !== null, failure)
  const refresh = async () => {
    // Ignore the failure, because the hook already returns it as `error`.
    if (pairing)
      await liveOf(pairing)
        ?.[name].fetchState()
        .catch(() => null)
  }
  return { data, error, loading: data === null && error === null, refresh }
}

/**
 * Returns the part of the state that `select` picks. `select` must return an identical value while nothing has changed.
 */
export function useLiveStatePart<Name extends LiveListName, Value>(
  name: Name | null,
  select: (state: SnapshotOf<Name>['state'] | null, snapshot: LoadableState<unknown>) => Value,
  mode: SubscriptionMode = 'subscribe',
): Value {
  const { pairing } = useConnection()
  const last = usePerPairingCache(lastSnapshotsOf)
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
  name: LiveListName,
  last: LastSnapshots,
  mode: SubscriptionMode,
) {
  const liveState = liveOf(pairing)?.[name]
  if (!liveState) return null
  const computerStore = computerStores.of(pairing.desktop.fingerprint)
  if (!last.snapshots.has(name)) {
    const state = readStoredTasksOrTodos(computerStore, name)
    if (state) last.snapshots.set(name, { state, isLoaded: true, error: null })
  }
  const save = () => {
    const { state, isLoaded } = liveState.snapshot()
    if (!isLoaded || last.storedStates.get(name) === state) return
    last.storedStates.set(name, state)
    saveTasksOrTodos(computerStore, name, state)
  }
  return {
    /** Saves the state when it first arrives, and again when a subscriber leaves. */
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

/** Returns null if the phone has just been unpaired from this computer. */
function liveOf(pairing: Pairing): TarnLive | null {
  try {
    return adapterFor(pairing).live
  } catch {
    return null
  }
}
