// Decides when the user can answer a question that has consequences. The question must have been visible and untouched
// for a moment, so that a tap on the previous content never counts as the answer.
import { useEffect, useState } from 'react'
import { Platform } from 'react-native'
import {
  acceptTapsAsAnswers,
  extendDelayOnUnsolicitedPage,
  isFingerDown,
  subscribeToTouches,
} from './accidentalTapFilter'
import { useIsVisible } from './screenVisibility'

/**
 * How long a question must have been visible before it can be answered. In this time, users can notice the question and
 * stop a finger that is already moving.
 */
export const QUESTION_ANSWER_DELAY_MS = 600

/**
 * Returns whether the question can be answered now. `questionText` is the complete text that the user reads before
 * answering. A different text is a new question.
 */
export function useCanAnswer(questionText: string, answerDelayMs = QUESTION_ANSWER_DELAY_MS): boolean {
  const isVisible = useIsVisible()
  const [answerableText, setAnswerableText] = useState<string | null>(null)
  useEffect(() => {
    if (!isVisible) return
    let timer: ReturnType<typeof setTimeout>
    const restartTimer = () => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        if (isFingerDown()) return
        unsubscribe()
        // Don't do this on phones, where touch times come from a different clock, which may be seconds behind.
        if (Platform.OS === 'web') acceptTapsAsAnswers()
        setAnswerableText(questionText)
      }, extendDelayOnUnsolicitedPage(answerDelayMs))
    }
    const unsubscribe = subscribeToTouches(restartTimer)
    restartTimer()
    return () => {
      unsubscribe()
      clearTimeout(timer)
      setAnswerableText(null)
    }
  }, [questionText, answerDelayMs, isVisible])
  return isVisible && answerableText === questionText
}
