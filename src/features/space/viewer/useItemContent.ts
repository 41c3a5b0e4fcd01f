// The content of the one item that a viewer shows, at once when it was read before.
import { useMemo } from 'react'
import { useOfPairing } from '@/features/connection/perPairing'
import { Question, questionsOf } from '@/features/connection/question'
import { reportRefusal } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { useHeldAnswer } from '@/features/connection/useHeldAnswer'
import { useWhileSeen } from '@/features/connection/useReading'
import { structuralEqual } from '@/tarn/structuralEqual'
import { usePull } from '@/ui/usePull'
import { type ItemContent, isUnchanged, readItemContent, type WantedItem } from '../itemContent'

export function useItemContent(item: WantedItem) {
  const { command } = useConnection()
  const { id, kind, source, output, file } = item
  const name = JSON.stringify(['item', source, id, kind, file])
  const question = useOfPairing(questionsOf).named(name, () => {
    const own: Question<ItemContent> = new Question(
      async ({ whole = false }: { whole?: boolean }) => {
        const { data } = own.snapshot()
        const isKnown = data && !whole && (await isUnchanged(command, item, data).catch(() => false))
        return isKnown ? data : readItemContent(command, item)
      },
      output ? { output, drafts: [] } : null,
    )
    return own
  })
  const reading = useHeldAnswer(question)
  const { data, newest, showNewest } = reading
  // What agents suggest for it stands beside the text.
  const shown = useMemo(() => data && newest && { ...data, drafts: newest.drafts }, [data, newest])
  const isOld = useMemo(() => !structuralEqual(shown, newest), [shown, newest])
  // Of others, looking for news takes as long as reading them.
  useWhileSeen(() => (data?.page ? question.look() : undefined))
  const refresh = () => {
    void question.refresh({ whole: true })
    return showNewest()
  }
  const pull = usePull(refresh)
  /** Takes over what a change answered. */
  const adopt = (change: Partial<ItemContent>) => {
    question.set({ drafts: [], ...question.snapshot().data, ...change })
    void showNewest()
  }
  const refused = (title: string, failure: unknown) =>
    reportRefusal(title, failure, { seen: data, read: () => question.snapshot().data, refresh })
  return { ...reading, data: shown, isOld, refresh, pull, adopt, refused }
}
