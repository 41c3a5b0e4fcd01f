// Sends the user's answer to what an agent asked. One that arrived is final: until the computer takes the question
// back, the card must not send a second.
import { useEffect, useRef, useState } from 'react'
import { useTrackChatTitle } from '@/features/sessions/trackChatTitle'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { QuestionCancelledError } from '@/tarn/adapter/answerQuestion'
import { ChangedSinceSeenError } from '@/tarn/adapter/expectUnchanged'
import type { QuestionReply } from '@/tarn/adapter/records'
import type { QuestionPrompt } from '@/tarn/conversation/types'
import { deliveryStatus } from '@/tarn/link/failures'
import { useCanAnswer } from '@/ui/consent/useCanAnswer'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'

/** The news of another answer may come right behind the refusal of this one. */
export const REFUSED_ANSWER_MESSAGE_DELAY_MS = 400

export interface AnswerSubmissionState {
  /** Nothing can be answered now: the card has only just come, or its answer is on its way. */
  isLocked: boolean
  /** On its way or there already. */
  isSent: boolean
  /** True once the answer arrived. */
  answer: (reply: QuestionReply) => Promise<boolean>
}

/** `shown` is what the user reads of the prompt before answering. */
export function useSubmitAnswer(
  conversationId: string,
  prompt: QuestionPrompt,
  shown: string,
): AnswerSubmissionState {
  const t = useT()
  const trackTitle = useTrackChatTitle(conversationId)
  const answerQuestion = useWorkspaceSelector(workspace => workspace.answerQuestion)
  // The state is drawn too late for the second of two quick presses.
  const isSentRef = useRef(false)
  const [isSent, setIsSent] = useState(false)
  const canAnswer = useCanAnswer(`${prompt.requestId}\n${shown}`)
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
      const isObsolete = error instanceof QuestionCancelledError || error instanceof ChangedSinceSeenError
      // The first answer counts, wherever it was given.
      if (isRefused && !isMounted.current && !isObsolete)
        tell(t('Answered elsewhere'), t('Another answer arrived first, so yours wasn’t used.'), formatTitle)
      else reportFailure(t('Answer not sent'), error, formatTitle)
      return false
    }
  }
  return { isSent, isLocked: isSent || !canAnswer, answer }
}
