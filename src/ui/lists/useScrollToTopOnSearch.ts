import { type RefObject, useEffect, useRef } from 'react'
import type { ListHandle } from './List'

/** Scrolls a list back to its top whenever the search text changes. */
export function useScrollToTopOnSearch<Item>(query: string): RefObject<ListHandle<Item> | null> {
  const list = useRef<ListHandle<Item>>(null)
  const lastQuery = useRef(query)
  useEffect(() => {
    if (lastQuery.current === query) return
    lastQuery.current = query
    list.current?.scrollToOffset({ offset: 0, animated: false })
  }, [query])
  return list
}
