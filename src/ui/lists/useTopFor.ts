import { type RefObject, useEffect, useRef } from 'react'
import type { ListHandle } from './List'

/** For a list that is searched: it begins at its top again with every other question. */
export function useTopFor<Item>(question: string): RefObject<ListHandle<Item> | null> {
  const list = useRef<ListHandle<Item>>(null)
  const answered = useRef(question)
  useEffect(() => {
    if (answered.current === question) return
    answered.current = question
    list.current?.scrollToOffset({ offset: 0, animated: false })
  }, [question])
  return list
}
