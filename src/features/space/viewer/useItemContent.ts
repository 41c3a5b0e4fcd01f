// The content of the one item that a viewer shows; a viewer of another item has a state of its own.
import { useCallback, useEffect, useRef, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { t } from '@/i18n'
import { saidFailure } from '@/i18n/failures/saidFailure'
import { usePull } from '@/ui/usePull'
import { type ItemContent, readItemContent, type WantedItem } from '../itemContent'

interface Reading {
  content: ItemContent | null
  error: string | null
  loading: boolean
}

export function useItemContent(wanted: WantedItem) {
  const { command, pairing } = useConnection()
  const isPaired = pairing !== null
  const [item] = useState(wanted)
  const [reading, setReading] = useState<Reading>({
    content: item.output ? { output: item.output, drafts: [] } : null,
    error: null,
    loading: true,
  })
  /** Only the reading that began last may show. */
  const latest = useRef<object | null>(null)
  const reload = useCallback(async () => {
    const own = {}
    latest.current = own
    const next = await readItemContent(command, item).then(
      content => ({ content, error: null }),
      failure => ({ error: saidFailure(failure, t("Couldn't open this item")) }),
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

  const pull = usePull(reload)
  /** Takes over what a change answered. */
  const adopt = (change: Partial<ItemContent>) =>
    setReading(now => ({ ...now, content: { drafts: [], ...now.content, ...change } }))
  const error = useWhyMissing(reading.content !== null, reading.error)
  return { ...reading, error, loading: reading.loading && error === null, reload, pull, adopt }
}
