// Sends the user's answer to what an agent asked. One that arrived is final: until the computer takes the question
// back, the card must not send a second.
import { useRef, useState } from 'react'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import type { QuestionReply } from '@/tarn/adapter/records'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'

export interface Answering {
  /** On its way or there already. */
  sent: boolean
  /** True once the answer arrived. */
  answer: (reply: QuestionReply) => Promise<boolean>
}

export function useAnswer(conversationId: string, requestId: string): Answering {
  const t = useT()
  const answerQuestion = useInWorkspace(workspace => workspace.answerQuestion)
  // The state is drawn too late for the second of two quick presses.
  const latest = useRef(false)
  const [sent, setSent] = useState(false)
  const mark = (now: boolean) => {
    latest.current = now
    setSent(now)
  }
  const answer = async (reply: QuestionReply) => {
    if (latest.current) return false
    mark(true)
    haptics.send()
    try {
      await answerQuestion(conversationId, requestId, reply)
      return true
    } catch (error) {
      mark(false)
      reportFailure(t('Answer not sent'), error)
      return false
    }
  }
  return { sent, answer }
}
