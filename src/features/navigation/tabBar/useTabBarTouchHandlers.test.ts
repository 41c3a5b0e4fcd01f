// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { makeMutable } from '@/platform/motion'
import type { TabBarAnimationValues } from './tabBarAnimations'
import { barGeometry } from './tabBarGeometry'
import type { TabBarSnapshot } from './tabBarGestureState'
import { useTabBarTouchHandlers } from './useTabBarTouchHandlers'

vi.mock('@/platform/motion', async original => {
  const motion = await original<typeof import('@/platform/motion')>()
  // Calls `react` once, as for the first value.
  const useAnimatedReaction = <T>(prepare: () => T, react: (now: T, before: null) => void) =>
    react(prepare(), null)
  return { ...motion, useSharedValue: motion.makeMutable, useAnimatedReaction }
})

test('the capsule moves to a page that was opened before the bar started to track the current page', async () => {
  const geo = barGeometry(390, 4)
  const motion = { capsuleX: makeMutable(geo.centers[0]!), capsuleOn: makeMutable(1) }
  useTabBarTouchHandlers(
    motion as unknown as TabBarAnimationValues,
    makeMutable({ geo, selected: 3 } as TabBarSnapshot),
    true,
    () => {},
  )
  await vi.waitFor(() => expect(motion.capsuleX.get()).toBe(geo.centers[3]))
})
