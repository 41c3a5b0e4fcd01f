// For what somebody reads. It stays as he has it before him, with his place and what he marked: what is newer is told, and
// shown when he asks for it or comes back from another page.
import { useIsFocused } from 'expo-router'
import { useEffect, useRef } from 'react'
import { useAsShown, useNewsSince } from '@/ui/consent/useAsShown'
import { useStableCallback } from '@/ui/useStableCallback'
import type { Question } from './question'
import type { Reading } from './reading'
import { useConnected } from './useConnection'
import { useAnswer } from './useRemote'

/** Who has read on for so long keeps what he reads. */
const LATE_MS = 10_000

export interface HeldReading<Data> extends Reading<Data> {
  /** The last answer, whatever is shown. */
  newest: Data | null
  /** That is another one than `data`. */
  isOld: boolean
  /** Shows what is known, and what a reading brings that is under way or begins now. */
  showNewest: () => Promise<void>
}

export function useHeldAnswer<Data>(question: Question<Data>): HeldReading<Data> {
  const { data: newest, refresh, ...reading } = useAnswer(question)
  const isFocused = useIsFocused()
  const connected = useConnected()
  const { since, showNews } = useNewsSince(isFocused, question.look)
  const data = useAsShown(newest, since)
  // What was known before may be old: the first answer of each visit takes its place, also where the link comes only
  // now, as on a phone that was just taken up.
  const begin = useStableCallback(() => void showNews())
  const isHeld = useRef(false)
  useEffect(() => {
    if (!isFocused) return
    const timer = setTimeout(() => {
      isHeld.current = true
    }, LATE_MS)
    return () => {
      clearTimeout(timer)
      isHeld.current = false
    }
  }, [isFocused])
  useEffect(() => {
    if (!isFocused || !connected || isHeld.current) return
    isHeld.current = true
    begin()
  }, [isFocused, connected, begin])
  return {
    ...reading,
    data,
    newest,
    isOld: data !== newest,
    showNewest: showNews,
    refresh() {
      void refresh()
      return showNews()
    },
  }
}
