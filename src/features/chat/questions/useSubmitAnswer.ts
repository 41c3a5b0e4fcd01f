// Sends the user's answer to an agent's question or approval request. After an answer has arrived, the card stays
// locked, because the answer can't be changed.
import { useEffect, useRef } from 'react'
import { useTrackChatTitle } from '@/features/sessions/chatDialogTitles'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { QuestionCancelledError } from '@/tarn/adapter/answerQuestion'
import { ChangedOnComputerError } from '@/tarn/adapter/expectUnchanged'
import type { QuestionReply } from '@/tarn/adapter/workspaceCatalog'
import type { QuestionPrompt } from '@/tarn/conversation/conversationTypes'
import { deliveryStatus } from '@/tarn/link/requestErrors'
import { useCanAnswer } from '@/ui/consent/useCanAnswer'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'

/**
 * How long to wait after a refused answer before showing a message. If the question disappears in this time, somebody
 * else has answered it.
 */
export const REFUSED_ANSWER_MESSAGE_DELAY_MS = 400

/** Whether an answer is being sent or has arrived. Stored outside the card, which disappears when the user steps on. */
export interface SentState {
  isSent: boolean
  setIsSent: (isSent: boolean) => void
}

export interface AnswerSubmissionState {
  /** The user can't answer right now: the card has just appeared, or an answer was sent. */
  isLocked: boolean
  /** The answer is being sent or has arrived. */
  isSent: boolean
  /** Resolves to true if the answer has arrived, and to false if it has not. */
  answer: (reply: QuestionReply) => Promise<boolean>
}

/** `shownText` is the text that the user reads before answering. When it changes, answering is locked for a moment. */
export function useSubmitAnswer(
  conversationId: string,
  prompt: QuestionPrompt,
  shownText: string,
  { isSent, setIsSent }: SentState,
): AnswerSubmissionState {
  const t = useT()
  const trackTitle = useTrackChatTitle(conversationId)
  const answerQuestion = useWorkspaceSelector(workspace => workspace.answerQuestion)
  // A ref, because React state updates too late to stop the second of two quick taps.
  const isSentRef = useRef(isSent)
  useEffect(() => {
    isSentRef.current = isSent
  }, [isSent])
  const canAnswer = useCanAnswer(`${prompt.requestId}\n${shownText}`)
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])
  const updateIsSent = (now: boolean) => {
    isSentRef.current = now
    setIsSent(now)
  }
  const answer = async (reply: QuestionReply) => {
    if (isSentRef.current || !canAnswer) return false
    const formatTitle = trackTitle()
    updateIsSent(true)
    haptics.send()
    try {
      await answerQuestion(conversationId, prompt, reply)
      return true
    } catch (error) {
      const isRefused = deliveryStatus(error) === 'refused'
      if (isRefused) await new Promise(done => setTimeout(done, REFUSED_ANSWER_MESSAGE_DELAY_MS))
      updateIsSent(false)
      const isObsolete = error instanceof QuestionCancelledError || error instanceof ChangedOnComputerError
      // The question was already answered elsewhere, and the first answer counts.
      if (isRefused && !isMounted.current && !isObsolete)
        tell(t('Answered elsewhere'), t('Another answer arrived first, so yours wasn’t used.'), formatTitle)
      else reportFailure(t('Answer not sent'), error, formatTitle)
      return false
    }
  }
  return { isSent, isLocked: isSent || !canAnswer, answer }
}
