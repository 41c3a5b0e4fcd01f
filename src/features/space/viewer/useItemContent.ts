// The content of the one item that a viewer shows; a viewer of another item has a state of its own.
import { useState } from 'react'
import { Question } from '@/features/connection/question'
import { reportRefusal } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { useAnswer } from '@/features/connection/useRemote'
import { usePull } from '@/ui/usePull'
import { type ItemContent, readItemContent, type WantedItem } from '../itemContent'

export function useItemContent(item: WantedItem) {
  const { command } = useConnection()
  const [question] = useState(() => {
    const known: ItemContent | null = item.output ? { output: item.output, drafts: [] } : null
    return new Question(() => readItemContent(command, item), known)
  })
  const reading = useAnswer(question)
  const pull = usePull(reading.refresh)
  /** Takes over what a change answered. */
  const adopt = (change: Partial<ItemContent>) =>
    question.set({ drafts: [], ...question.snapshot().data, ...change })
  const refused = (title: string, failure: unknown) =>
    reportRefusal(title, failure, { read: () => question.snapshot().data, refresh: question.refresh })
  return { ...reading, pull, adopt, refused }
}
