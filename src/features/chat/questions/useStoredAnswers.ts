// What the user has answered so far outlives the card: he may look something up in another chat before he goes on.
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { createJsonDraft, currentFieldDraftKey, fieldNamesWithDrafts } from '@/features/sessions/fieldDrafts'
import { outgoingContent } from '@/features/sessions/outgoing'
import type { PromptQuestion, QuestionPrompt } from '@/tarn/conversation/types'
import { hashCacheKey } from '@/tarn/media/hashCacheKey'
import { memoizePerObject } from '@/tarn/memoizePerObject'
import {
  answersDraftFieldName,
  questionAnswersShape,
  typedAnswerText,
} from '@/tarn/outgoing/quotesAndAnswers'
import type { ShapeValue } from '@/tarn/shapes/shapes'
import { createListeners } from '@/ui/listeners'
import { NO_QUESTION_ANSWERS, type QuestionAnswers } from './answers'

/** Names a prompt with all that it says: another text under the same request is another question. */
export const createPromptKey = (prompt: QuestionPrompt): string =>
  `${prompt.requestId}:${hashQuestions(prompt.questions)}`

const hashQuestions = memoizePerObject((questions: readonly PromptQuestion[]) =>
  hashCacheKey(JSON.stringify(questions)),
)

const answersDraft = (name: string) => createJsonDraft(currentFieldDraftKey(name), questionAnswersShape)

/** So many answers were refused. By then, their question may be gone. */
let failureCount = 0
const failureListeners = createListeners()
const readFailureCount = () => failureCount

interface AnswerProgress {
  step: number
  answers: QuestionAnswers
}

const NO_PROGRESS: AnswerProgress = { step: 0, answers: NO_QUESTION_ANSWERS }

/** `conversationId` is the conversation in which the card stands, `promptKey` what `createPromptKey` gives. */
export function useStoredQuestionAnswers(conversationId: string, promptKey: string) {
  const draft = useMemo(
    () => answersDraft(answersDraftFieldName(conversationId, promptKey)),
    [conversationId, promptKey],
  )
  const stored = useSyncExternalStore(draft.subscribe, draft.read, draft.read)
  // What has arrived is shown until its card goes.
  const [lastStored, setLastStored] = useState(stored)
  if (stored && stored !== lastStored) setLastStored(stored)
  /** What this card has sent, whatever another window chooses since. */
  const [sentProgress, setSentProgress] = useState<AnswerProgress | null>(null)
  const progress = useMemo(
    () => sentProgress ?? parseProgress(stored ?? lastStored),
    [sentProgress, stored, lastStored],
  )
  const save = ({ step, answers: { chosen, typed } }: AnswerProgress, sent = false) =>
    draft.write({
      step,
      chosen: Object.fromEntries([...chosen].map(([id, options]) => [id, [...options]])),
      typed: Object.fromEntries(typed),
      ...(sent && { sent }),
    })
  return {
    ...progress,
    change: (change: Partial<AnswerProgress>) => save({ ...progress, ...change }),
    /** Keeps them until `delivery` has come to a good end. */
    async keepUntilSent(delivery: Promise<boolean>, given: AnswerProgress) {
      save(given, true)
      setSentProgress(given)
      if (await delivery) return draft.write(null)
      setSentProgress(null)
      const newer = draft.read()
      // Another window may have chosen otherwise meanwhile.
      if (!newer || newer.sent) save(given)
      failureCount++
      failureListeners.notify()
    },
  }
}

function parseProgress(stored: ShapeValue<typeof questionAnswersShape> | null): AnswerProgress {
  if (!stored) return NO_PROGRESS
  const { step, chosen, typed } = stored
  return {
    step: Math.max(0, Math.floor(step)),
    answers: { chosen: new Map(Object.entries(chosen)), typed: new Map(Object.entries(typed)) },
  }
}

/**
 * Somebody else has answered, or the agent went on: what was typed for it goes into the draft, where it can be said
 * all the same. `question` is undefined as long as it isn't known whether there is one.
 */
export function useMoveOrphanedAnswersToDraft(
  conversationId: string,
  question: QuestionPrompt | null | undefined,
  draftKey: string,
): void {
  const currentFailureCount = useSyncExternalStore(
    failureListeners.subscribe,
    readFailureCount,
    readFailureCount,
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: what comes back from the computer has no card any more
  useEffect(() => {
    if (question === undefined) return
    const open = question ? [question, ...(question.queue ?? [])] : []
    const isOpen = (name: string) =>
      open.some(prompt => name === answersDraftFieldName(conversationId, createPromptKey(prompt)))
    const { store, drafts } = outgoingContent
    for (const name of fieldNamesWithDrafts()) {
      if (!name.startsWith(answersDraftFieldName(conversationId)) || isOpen(name)) continue
      const typedText = typedAnswerText(answersDraft(name).read())
      drafts.flushDrafts()
      store.transaction(() => {
        drafts.removeAndReturnDraft(currentFieldDraftKey(name))
        if (typedText) drafts.restoreToDraft(draftKey, { text: typedText, attachments: [] })
      })
    }
  }, [conversationId, question, draftKey, currentFailureCount])
}
