// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { makeMutable } from '@/platform/motion'
import type { TabBarAnimationValues } from './tabBarAnimations'
import { barGeometry } from './tabBarGeometry'
import type { TabBarSnapshot } from './tabBarGestureState'
import { useTabBarTouchHandlers } from './useTabBarTouchHandlers'

const reactions = vi.hoisted((): (() => void)[] => [])
vi.mock('@/platform/motion', async original => {
  const motion = await original<typeof import('@/platform/motion')>()
  const useAnimatedReaction = <T>(prepare: () => T, react: (now: T, before: T | null) => void) => {
    let last: T | null = null
    const runReaction = () => {
      const before = last
      last = prepare()
      if (last !== before) react(last, before)
    }
    runReaction()
    reactions.push(runReaction)
  }
  return { ...motion, useSharedValue: motion.makeMutable, useAnimatedReaction }
})

test('the capsule moves to a page that was opened before the bar started to track the current page', async () => {
  const geo = barGeometry(390, 4)
  const motion = { capsuleX: makeMutable(geo.centers[0]!), capsuleOn: makeMutable(1) }
  useTabBarTouchHandlers(
    motion as unknown as TabBarAnimationValues,
    makeMutable({ geo, selected: 3 } as TabBarSnapshot),
    true,
    makeMutable(0),
    () => {},
  )
  await vi.waitFor(() => expect(motion.capsuleX.get()).toBe(geo.centers[3]))
})

test.each(['before', 'during'])(
  'the capsule moves to a page that opens %s the second tap on its tab',
  async time => {
    const geo = barGeometry(390, 4)
    const [home, space] = geo.centers as [number, number]
    const names = ['lensX', 'lift', 'press', 'stretch', 'capsuleOn'] as const
    const otherValues = Object.fromEntries(names.map(name => [name, makeMutable(0)]))
    const motion = { ...otherValues, capsuleX: makeMutable(home) } as unknown as TabBarAnimationValues
    const snapshot = makeMutable({ geo, tabCount: 3, selected: 0 } as TabBarSnapshot)
    const finger = useTabBarTouchHandlers(motion, snapshot, true, makeMutable(0), () => {})
    const x = geo.left + space
    finger.onDown(x, 30)
    finger.onUp(x, 30)
    const openPage = () => {
      snapshot.set({ ...snapshot.get(), selected: 1 })
      for (const runReaction of reactions) runReaction()
    }
    if (time === 'before') openPage()
    finger.onDown(x, 30)
    if (time === 'during') openPage()
    finger.onUp(x, 30)
    await vi.waitFor(() => expect([motion.capsuleX.get(), motion.capsuleOn.get()]).toEqual([space, 1]))
  },
)
