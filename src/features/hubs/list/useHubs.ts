// The hubs of the paired computer, for every list of them.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { adapterFor, computerMemory } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import type { TarnAdapter } from '@/tarn/adapter/tarnAdapter'
import type { Command } from '@/tarn/methods/vocabulary'
import { HubList, type KnownHubs } from './hubList'

const lists = new WeakMap<TarnAdapter, HubList>()

function listOf(adapter: TarnAdapter, command: Command, computerId: string): HubList {
  const known =
    lists.get(adapter) ??
    new HubList({
      read: async () => (await command('projectHubs.list', { includeArchived: true })).hubs,
      onChange: listener => adapter.live.onShell(listener),
      memory: computerMemory.of(computerId),
      clock: adapter.phone.clock,
    })
  lists.set(adapter, known)
  return known
}

const nowhere: Pick<HubList, 'snapshot' | 'subscribe' | 'refresh'> = {
  snapshot: () => UNKNOWN,
  subscribe: () => () => {},
  refresh: async () => {},
}
const UNKNOWN: KnownHubs = { hubs: null, error: null }

export interface Hubs extends KnownHubs {
  /** Never rejects. */
  refresh: () => Promise<void>
}

/** They stay current while they are `shown`. */
export function useHubs(shown = true): Hubs {
  const { pairing, connected, command } = useConnection()
  const known = useMemo(
    () => pairing && listOf(adapterFor(pairing), command, pairing.desktop.fingerprint),
    [pairing, command],
  )
  useEffect(() => (connected && shown ? known?.follow() : undefined), [connected, shown, known])
  const { snapshot, subscribe, refresh } = known ?? nowhere
  const { hubs, error } = useSyncExternalStore(subscribe, snapshot, snapshot)
  return { hubs, error: useWhyMissing(hubs !== null, error), refresh }
}
