// The one rule for every question whose answer lets something happen: it can be answered once it stood in sight,
// uncovered and untouched, for a moment. A tap that was meant for what was there before is never the answer.
import { useEffect, useState } from 'react'
import { Platform } from 'react-native'
import { useIsVisible } from './coveringWindows'
import { acceptAnswersFromNow, answerDelayForCurrentPage, isFingerDown, onTouch } from './touchHandlers'

/** Long enough to notice that something changed, and to hold back a finger that is on its way. */
export const ANSWER_DELAY_MS = 600

/** `questionText` is all that the user reads before answering: another text is another question. */
export function useCanAnswer(questionText: string, delayMs = ANSWER_DELAY_MS): boolean {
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
        // A phone's touches have a clock of their own, which may be seconds behind.
        if (Platform.OS === 'web') acceptAnswersFromNow()
        setAnswerableText(questionText)
      }, answerDelayForCurrentPage(delayMs))
    }
    const unsubscribe = onTouch(restartTimer)
    restartTimer()
    return () => {
      unsubscribe()
      clearTimeout(timer)
      setAnswerableText(null)
    }
  }, [questionText, delayMs, isVisible])
  return isVisible && answerableText === questionText
}
