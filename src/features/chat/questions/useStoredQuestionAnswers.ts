// Stores answers that the user hasn't sent yet. The user can look something up in another chat without losing them.
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import {
  createDraftStore,
  currentComputerFieldDraftKey,
  fieldNamesWithDrafts,
} from '@/features/sessions/fieldDrafts'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import type { PromptQuestion, QuestionPrompt } from '@/tarn/conversation/conversationTypes'
import { hashCacheKey } from '@/tarn/media/hashCacheKey'
import { memoizePerObject } from '@/tarn/memoizePerObject'
import {
  answersDraftFieldName,
  joinFreeTextAnswers,
  questionAnswersShape,
} from '@/tarn/outgoing/quotesAndAnswers'
import type { ShapeValue } from '@/tarn/shapes/shapes'
import { createListeners } from '@/ui/listeners'
import { NO_QUESTION_ANSWERS, type QuestionAnswers } from './answers'

/** Identifies a prompt. The key includes the questions, because they can change under the same request id. */
export const createPromptKey = (prompt: QuestionPrompt): string =>
  `${prompt.requestId}:${hashQuestions(prompt.questions)}`

const hashQuestions = memoizePerObject((questions: readonly PromptQuestion[]) =>
  hashCacheKey(JSON.stringify(questions)),
)

const createAnswersDraftStore = (name: string) =>
  createDraftStore(currentComputerFieldDraftKey(name), questionAnswersShape)

/**
 * Counts failed attempts to send answers. After each failure, `useMoveOrphanedAnswersToDraft` checks whether the
 * question is gone.
 */
let failureCount = 0
const failureListeners = createListeners()
const readFailureCount = () => failureCount

interface AnswerProgress {
  step: number
  answers: QuestionAnswers
}

const NO_PROGRESS: AnswerProgress = { step: 0, answers: NO_QUESTION_ANSWERS }

/** `conversationId` is the conversation that shows the card, and `promptKey` is the result of `createPromptKey`. */
export function useStoredQuestionAnswers(conversationId: string, promptKey: string) {
  const draft = useMemo(
    () => createAnswersDraftStore(answersDraftFieldName(conversationId, promptKey)),
    [conversationId, promptKey],
  )
  const stored = useSyncExternalStore(draft.subscribe, draft.read, draft.read)
  // The last answers that were stored. The card still shows them after they were sent and deleted from the store.
  const [lastStored, setLastStored] = useState(stored)
  if (stored && stored !== lastStored) setLastStored(stored)
  /** The answers that this card is sending. They stay visible even if another window changes the stored ones. */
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
    /** Keeps the answers stored until `delivery` succeeds. */
    async keepUntilSent(delivery: Promise<boolean>, submittedProgress: AnswerProgress) {
      save(submittedProgress, true)
      setSentProgress(submittedProgress)
      if (await delivery) return draft.write(null)
      setSentProgress(null)
      const newer = draft.read()
      // Don't overwrite answers that were changed in another window meanwhile.
      if (!newer || newer.sent) save(submittedProgress)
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
 * Moves typed answers to the chat's draft if their question is gone. `question` is undefined until the phone knows
 * whether a question is waiting.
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: answers that could not be sent may have no card any more, so each failure has to run this effect
  useEffect(() => {
    if (question === undefined) return
    const openPrompts = question ? [question, ...(question.queue ?? [])] : []
    const isOpen = (name: string) =>
      openPrompts.some(prompt => name === answersDraftFieldName(conversationId, createPromptKey(prompt)))
    const { store, drafts } = outgoingMessageManager
    for (const name of fieldNamesWithDrafts()) {
      if (!name.startsWith(answersDraftFieldName(conversationId)) || isOpen(name)) continue
      const typedText = joinFreeTextAnswers(createAnswersDraftStore(name).read())
      drafts.flushDrafts()
      store.transaction(() => {
        drafts.removeAndReturnDraft(currentComputerFieldDraftKey(name))
        if (typedText) drafts.restoreToDraft(draftKey, { text: typedText, attachments: [] })
      })
    }
  }, [conversationId, question, draftKey, currentFailureCount])
}
