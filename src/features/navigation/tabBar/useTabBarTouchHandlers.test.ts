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

/** Taps the second tab. `openPage` then opens its page. */
function useTappedTab() {
  const geo = barGeometry(390, 4)
  const [home, space] = geo.centers as [number, number]
  const names = ['lensX', 'lift', 'press', 'stretch', 'capsuleOn'] as const
  const otherValues = Object.fromEntries(names.map(name => [name, makeMutable(0)]))
  const motion = { ...otherValues, capsuleX: makeMutable(home) } as unknown as TabBarAnimationValues
  const snapshot = makeMutable({ geo, tabCount: 3, selected: 0 } as TabBarSnapshot)
  const finger = useTabBarTouchHandlers(motion, snapshot, true, makeMutable(0), () => {})
  const down = () => finger.onDown(geo.left + space, 30)
  const up = () => finger.onUp(geo.left + space, 30)
  const openPage = () => {
    snapshot.set({ ...snapshot.get(), selected: 1 })
    for (const runReaction of reactions) runReaction()
  }
  down()
  up()
  return { motion, home, space, down, up, openPage }
}

test('after a tap, the capsule jumps to the new page once the lens has settled, without gliding', async () => {
  const { motion, home, space, openPage } = useTappedTab()
  openPage()
  const positions = new Set<number>()
  await vi.waitFor(
    () => {
      positions.add(motion.capsuleX.get())
      expect([motion.capsuleX.get(), motion.capsuleOn.get()]).toEqual([space, 1])
    },
    { interval: 10 },
  )
  expect([...positions]).toEqual([home, space])
})

test.each(['before', 'during'])(
  'the capsule moves to a page that opens %s the second tap on its tab',
  async time => {
    const { motion, space, down, up, openPage } = useTappedTab()
    if (time === 'before') openPage()
    down()
    if (time === 'during') openPage()
    up()
    await vi.waitFor(() => expect([motion.capsuleX.get(), motion.capsuleOn.get()]).toEqual([space, 1]))
  },
)

test('the capsule moves to a page that opens while its tab is held', async () => {
  const { motion, space, down, openPage } = useTappedTab()
  down()
  await new Promise(resolve => setTimeout(resolve, 400))
  openPage()
  await vi.waitFor(() => expect([motion.capsuleX.get(), motion.capsuleOn.get()]).toEqual([space, 1]))
})
