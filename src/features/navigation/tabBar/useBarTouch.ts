// Hands touches and the time to the gesture's state machine, and does what it answers. All of it runs on the display's
// frame clock: however busy the app is, the lens stays under the finger.
import { type SharedValue, scheduleOnRN, useAnimatedReaction, useSharedValue } from '@/platform/motion'
import type { Touches } from '@/platform/touchArea'
import { type BarMotion, CAPSULE_SPRING, fadeTo, moveTo, springTo } from './barMotion'
import { AT_REST, answerTouch, type BarFacts, nextDue, type TouchNews, type Wish } from './gesture'

export type Told = Extract<Wish, { tell: string }>['tell']

const LENS_IS_DOWN = 0.05

export function useBarTouch(
  motion: BarMotion,
  facts: SharedValue<BarFacts>,
  reduced: boolean,
  tell: (what: Told, index: number) => void,
): Touches {
  const gesture = useSharedValue(AT_REST)
  const alarm = useSharedValue(Number.POSITIVE_INFINITY)

  const hear = (news: TouchNews) => {
    'worklet'
    const answer = answerTouch(gesture.get(), news, facts.get())
    gesture.set(answer.gesture)
    for (const wish of answer.wishes) {
      if ('tell' in wish) scheduleOnRN(tell, wish.tell, wish.index)
      else if (!reduced || wish.value !== 'stretch') moveTo(motion[wish.value], wish.to, wish.by, reduced)
    }
    alarm.set(nextDue(answer.gesture))
  }
  useAnimatedReaction(
    () => alarm.get(),
    due => {
      if (due === Number.POSITIVE_INFINITY) return
      const onTime = () => {
        'worklet'
        // Something else may be due by now.
        if (alarm.get() === due) hear({ kind: 'time', at: Math.max(due, performance.now()) })
      }
      // A busy browser hands out what the finger did meanwhile before the next frame: a tap is then no long press.
      setTimeout(() => requestAnimationFrame(onTime), Math.max(0, due - performance.now()))
    },
  )
  // The capsule follows the page on show, unless the lens is about to bring it there. On phones that may have changed
  // before this begins.
  useAnimatedReaction(
    () => facts.get().geo.centers[facts.get().selected] ?? -1,
    (center, before) => {
      const { mode, due } = gesture.get()
      const isThere = (before ?? motion.capsuleX.get()) === center
      if (isThere || mode !== 'idle' || due.settle !== Number.POSITIVE_INFINITY) return
      if (center >= 0) springTo(motion.capsuleX, center, CAPSULE_SPRING, reduced)
      fadeTo(motion.capsuleOn, center < 0 ? 0 : 1, center < 0 ? 120 : 160)
    },
  )

  return {
    onDown: (x, y) => {
      'worklet'
      const lensIsDown = motion.lift.get() < LENS_IS_DOWN
      hear({ kind: 'down', x: x - facts.get().geo.left, y, at: performance.now(), lensIsDown })
    },
    onMove: (x, y) => {
      'worklet'
      const lensIsDown = motion.lift.get() < LENS_IS_DOWN
      hear({ kind: 'move', x: x - facts.get().geo.left, y, at: performance.now(), lensIsDown })
    },
    onUp: (x, y) => {
      'worklet'
      hear({ kind: 'up', x: x - facts.get().geo.left, y, at: performance.now() })
    },
    onLost: () => {
      'worklet'
      hear({ kind: 'lost', at: performance.now() })
    },
  }
}
