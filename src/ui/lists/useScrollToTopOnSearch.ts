import { type RefObject, useEffect, useRef } from 'react'
import { useStableCallback } from '../useStableCallback'
import type { ListHandle } from './List'

/** Scrolls a list back to its top whenever the search text changes. */
export function useScrollToTopOnSearch<Item>(query: string): RefObject<ListHandle<Item> | null> {
  const list = useRef<ListHandle<Item>>(null)
  useOnSearchChange(query, () => list.current?.scrollToOffset({ offset: 0, animated: false }))
  return list
}

/** Calls `onChange` whenever the search text changes, but not for the initial text. */
export function useOnSearchChange(query: string, onChange: () => void): void {
  const notify = useStableCallback(onChange)
  const lastQuery = useRef(query)
  useEffect(() => {
    if (lastQuery.current === query) return
    lastQuery.current = query
    notify()
  }, [query, notify])
}
