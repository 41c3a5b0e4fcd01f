// What the user has answered so far outlives the card: he may look something up in another chat before he goes on.
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { fieldNames, keptValue, ownField } from '@/features/sessions/keptFields'
import { outgoing } from '@/features/sessions/outgoing'
import type { PromptQuestion, QuestionPrompt } from '@/tarn/conversation/types'
import { hashCacheKey } from '@/tarn/media/hashCacheKey'
import { oncePer } from '@/tarn/once'
import { answersField, answersShape, wordsOf } from '@/tarn/outgoing/besideDrafts'
import type { Shaped } from '@/tarn/shapes/shapes'
import { createListeners } from '@/ui/listeners'
import { type Answers, NO_ANSWERS } from './answers'

/** Names a prompt with all that it says: another text under the same request is another question. */
export const askedIn = (prompt: QuestionPrompt): string =>
  `${prompt.requestId}:${wordingOf(prompt.questions)}`

const wordingOf = oncePer((questions: readonly PromptQuestion[]) => hashCacheKey(JSON.stringify(questions)))

const fieldOf = (name: string) => keptValue(ownField(name), answersShape)

/** So many answers were refused. By then, their question may be gone. */
let refusals = 0
const refused = createListeners()
const readRefusals = () => refusals

interface AnswersSoFar {
  step: number
  answers: Answers
}

const NOTHING: AnswersSoFar = { step: 0, answers: NO_ANSWERS }

/** `place` is the conversation in which the card stands, `asked` what `askedIn` gives. */
export function useKeptAnswers(place: string, asked: string) {
  const field = useMemo(() => fieldOf(answersField(place, asked)), [place, asked])
  const kept = useSyncExternalStore(field.subscribe, field.read, field.read)
  // What has arrived is shown until its card goes.
  const [shown, show] = useState(kept)
  if (kept && kept !== shown) show(kept)
  /** What this card has sent, whatever another window chooses since. */
  const [given, setGiven] = useState<AnswersSoFar | null>(null)
  const now = useMemo(() => given ?? answersIn(kept ?? shown), [given, kept, shown])
  const keep = ({ step, answers: { chosen, typed } }: AnswersSoFar, sent = false) =>
    field.write({
      step,
      chosen: Object.fromEntries([...chosen].map(([id, options]) => [id, [...options]])),
      typed: Object.fromEntries(typed),
      ...(sent && { sent }),
    })
  return {
    ...now,
    change: (change: Partial<AnswersSoFar>) => keep({ ...now, ...change }),
    /** Keeps them until `sending` has come to a good end. */
    async until(sending: Promise<boolean>, given: AnswersSoFar) {
      keep(given, true)
      setGiven(given)
      if (await sending) return field.write(null)
      setGiven(null)
      const newer = field.read()
      // Another window may have chosen otherwise meanwhile.
      if (!newer || newer.sent) keep(given)
      refusals++
      refused.notify()
    },
  }
}

function answersIn(kept: Shaped<typeof answersShape> | null): AnswersSoFar {
  if (!kept) return NOTHING
  const { step, chosen, typed } = kept
  return {
    step: Math.max(0, Math.floor(step)),
    answers: { chosen: new Map(Object.entries(chosen)), typed: new Map(Object.entries(typed)) },
  }
}

/**
 * Somebody else has answered, or the agent went on: what was typed for it goes into the draft, where it can be said
 * all the same. `question` is undefined as long as it isn't known whether there is one.
 */
export function useAnswersToNobody(
  place: string,
  question: QuestionPrompt | null | undefined,
  draftKey: string,
): void {
  const refusalsNow = useSyncExternalStore(refused.subscribe, readRefusals, readRefusals)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what comes back from the computer has no card any more
  useEffect(() => {
    if (question === undefined) return
    const open = question ? [question, ...(question.queue ?? [])] : []
    const isOpen = (name: string) => open.some(prompt => name === answersField(place, askedIn(prompt)))
    const { store, drafts } = outgoing
    for (const name of fieldNames()) {
      if (!name.startsWith(answersField(place)) || isOpen(name)) continue
      const words = wordsOf(fieldOf(name).read())
      drafts.flushDrafts()
      store.together(() => {
        drafts.take(ownField(name))
        if (words) drafts.restoreToDraft(draftKey, { text: words, attachments: [] })
      })
    }
  }, [place, question, draftKey, refusalsNow])
}
