// The content of the one item that a viewer shows; a viewer of another item has a state of its own.
import { useCallback, useEffect, useRef, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { tMaybe } from '@/i18n'
import { type ItemContent, readItemContent, type WantedItem } from '../itemContent'

interface Reading {
  content: ItemContent | null
  error: string | null
  loading: boolean
  refreshing: boolean
}

const messageOf = (failure: unknown) =>
  tMaybe((failure instanceof Error && failure.message) || "Couldn't open this item")

export function useItemContent(wanted: WantedItem) {
  const { command, pairing } = useConnection()
  const isPaired = pairing !== null
  const [item] = useState(wanted)
  const [reading, setReading] = useState<Reading>({
    content: item.output ? { output: item.output, drafts: [] } : null,
    error: null,
    loading: true,
    refreshing: false,
  })
  /** Only the reading that began last may show. */
  const latest = useRef<object | null>(null)
  const reload = useCallback(async () => {
    const own = {}
    latest.current = own
    const next = await readItemContent(command, item).then(
      content => ({ content, error: null }),
      failure => ({ error: messageOf(failure) }),
    )
    if (latest.current === own) setReading(now => ({ ...now, ...next, loading: false }))
  }, [command, item])
  useEffect(() => {
    // At start the stored pairing is still being read.
    if (isPaired) void reload()
    return () => {
      latest.current = null
    }
  }, [isPaired, reload])
  useWhenBack(() => void reload())

  const refresh = () => {
    setReading(now => ({ ...now, refreshing: true }))
    void reload().finally(() => setReading(now => ({ ...now, refreshing: false })))
  }
  /** Takes over what a change answered. */
  const adopt = (change: Partial<ItemContent>) =>
    setReading(now => ({ ...now, content: { drafts: [], ...now.content, ...change } }))
  return { ...reading, reload, refresh, adopt }
}
