// One hub as its chat, its overview and its settings show it: what was last known at once, then whatever changes.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { adapterFor } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { systemClock } from '@/tarn/clock'
import { record } from '@/tarn/shapes/shapes'
import { HubReader, type KnownHub } from './hubReader'
import { perHub } from './perHub'

/** All screens of one hub share its reader. */
const readerOf = perHub(
  (adapter, command, hubId) =>
    new HubReader({
      clock: systemClock,
      read: () => command('projectHubs.overview', { hubId }),
      follow(onNews) {
        const listedName = () => adapter.live.projects.get(hubId)?.title
        let name = listedName()
        const stops = [
          // That something was told is all that counts.
          adapter.follow('projectAgent.subscribe', { projectId: hubId }, record({}), onNews),
          // Another name comes with the lists, perhaps later than the news of it. The first lists are awaited anyway.
          adapter.live.onShell(() => {
            const before = name
            name = listedName()
            if (before !== undefined && name !== before) onNews()
          }),
        ]
        return () => {
          for (const stop of stops) stop()
        }
      },
    }),
)

export interface Hub extends KnownHub {
  /** Settles when all that had happened until now is shown. Never rejects. */
  refresh: () => Promise<void>
  /** For what else a screen reads of the hub whenever something in it changed. */
  onNews: (listener: () => void) => () => void
}

const unknown: KnownHub = { overview: null, error: null, isGone: false }
const nowhere = {
  snapshot: () => unknown,
  subscribe: () => () => {},
  refresh: async () => {},
  onNews: () => () => {},
}

interface Wishes {
  /** Reads it again at every change of the computer's projects and chats too. Default false: it costs more. */
  withEveryChat?: boolean
}

export function useHub(hubId: string, { withEveryChat = false }: Wishes = {}): Hub {
  const { pairing, connected, command } = useConnection()
  const adapter = useMemo(() => pairing && adapterFor(pairing), [pairing])
  const reader = useMemo(
    () => (adapter && hubId ? readerOf(adapter, command, hubId) : null),
    [adapter, command, hubId],
  )
  useEffect(() => (connected && reader ? reader.follow() : undefined), [connected, reader])
  useEffect(() => {
    if (!connected || !reader || !adapter || !withEveryChat) return
    const refresh = () => void reader.refresh()
    const stops = [adapter.live.onShell(refresh), adapter.listNews.add(refresh)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [connected, reader, adapter, withEveryChat])
  const { snapshot, subscribe, refresh, onNews } = reader ?? nowhere
  const known = useSyncExternalStore(subscribe, snapshot, snapshot)
  return useMemo(() => ({ ...known, refresh, onNews }), [known, refresh, onNews])
}
