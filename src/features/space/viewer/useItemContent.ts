// The content of the one item that a viewer shows, at once when it was read before.
import { useOfPairing } from '@/features/connection/perPairing'
import { Question, questionsOf } from '@/features/connection/question'
import { reportRefusal } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { useAnswer } from '@/features/connection/useRemote'
import { usePull } from '@/ui/usePull'
import { type ItemContent, readItemContent, type WantedItem } from '../itemContent'

export function useItemContent(item: WantedItem) {
  const { command } = useConnection()
  const { id, kind, source, output, file } = item
  const name = JSON.stringify(['item', source, id, kind, file])
  const question = useOfPairing(questionsOf).named(name, () => {
    const known: ItemContent | null = output ? { output, drafts: [] } : null
    return new Question(() => readItemContent(command, item), known)
  })
  const reading = useAnswer(question)
  const pull = usePull(reading.refresh)
  /** Takes over what a change answered. */
  const adopt = (change: Partial<ItemContent>) =>
    question.set({ drafts: [], ...question.snapshot().data, ...change })
  const refused = (title: string, failure: unknown) =>
    reportRefusal(title, failure, {
      seen: reading.data,
      read: () => question.snapshot().data,
      refresh: question.refresh,
    })
  return { ...reading, pull, adopt, refused }
}
