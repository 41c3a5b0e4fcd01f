// Sends the user's answer to what an agent asked. One that arrived is final: until the computer takes the question
// back, the card must not send a second.
import { useEffect, useRef, useState } from 'react'
import { useAboutChat } from '@/features/sessions/aboutChat'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { NoLongerAsked } from '@/tarn/adapter/answers'
import { ChangedSince } from '@/tarn/adapter/asSeen'
import type { QuestionReply } from '@/tarn/adapter/records'
import type { QuestionPrompt } from '@/tarn/conversation/types'
import { deliveryAfter } from '@/tarn/link/failures'
import { useStoodStill } from '@/ui/consent/useStoodStill'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'

/** The news of another answer may come right behind the refusal of this one. */
export const NEWS_MS = 400

export interface Answering {
  /** Nothing can be answered now: the card has only just come, or its answer is on its way. */
  isLocked: boolean
  /** On its way or there already. */
  sent: boolean
  /** True once the answer arrived. */
  answer: (reply: QuestionReply) => Promise<boolean>
}

/** `shown` is what the user reads of the prompt before answering. */
export function useAnswer(conversationId: string, asked: QuestionPrompt, shown: string): Answering {
  const t = useT()
  const aboutChat = useAboutChat(conversationId)
  const answerQuestion = useInWorkspace(workspace => workspace.answerQuestion)
  // The state is drawn too late for the second of two quick presses.
  const latest = useRef(false)
  const [sent, setSent] = useState(false)
  const isStill = useStoodStill(`${asked.requestId}\n${shown}`)
  const isAsked = useRef(false)
  useEffect(() => {
    isAsked.current = true
    return () => {
      isAsked.current = false
    }
  }, [])
  const mark = (now: boolean) => {
    latest.current = now
    setSent(now)
  }
  const answer = async (reply: QuestionReply) => {
    if (latest.current || !isStill) return false
    const titled = aboutChat()
    mark(true)
    haptics.send()
    try {
      await answerQuestion(conversationId, asked, reply)
      return true
    } catch (error) {
      const isRefused = deliveryAfter(error) === 'refused'
      if (isRefused) await new Promise(done => setTimeout(done, NEWS_MS))
      mark(false)
      const isUnanswered = error instanceof NoLongerAsked || error instanceof ChangedSince
      // The first answer counts, wherever it was given.
      if (isRefused && !isAsked.current && !isUnanswered)
        tell(t('Answered elsewhere'), t('Another answer arrived first, so yours wasn’t used.'), titled)
      else reportFailure(t('Answer not sent'), error, titled)
      return false
    }
  }
  return { sent, isLocked: sent || !isStill, answer }
}
