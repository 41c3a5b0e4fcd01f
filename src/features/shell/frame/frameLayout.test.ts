/*
 * Checks the frame's measurements and the composer's height bookkeeping with plain numbers,
 * without rendering anything. The layout tests share the `chat` input and spread it with changed
 * fields, so a different result comes from those fields alone. The composer test passes the
 * earlier resting height by hand, so its calls don't depend on their order.
 */
import { expect, test } from 'vitest'
import { reconnectingBannerHeight } from '@/features/connection/ConnectionBanner'
import {
  computeScreenFrameLayout,
  reconcileComposerHeight,
  type ScreenFrameMeasurements,
} from './frameLayout'

const chat: ScreenFrameMeasurements = {
  safeTop: 24,
  safeBottom: 0,
  chrome: { hasComposer: true, belowHeight: null },
  footerShown: true,
  measuredFooter: 90,
  restingComposer: 56,
}

test('content clears the composer and the tab bar', () => {
  expect(computeScreenFrameLayout(chat)).toMatchObject({
    composerBase: 98,
    bottom: 170,
    dockBottom: 90,
    keyboardOffset: 90,
    bareBottom: 130,
    settled: true,
  })
  // A footer height of 0 means not measured yet, so an estimate of 78 has to stand in for it.
  expect(computeScreenFrameLayout({ ...chat, measuredFooter: 0 }).footerHeight).toBe(78)
  expect(computeScreenFrameLayout({ ...chat, footerShown: false }).keyboardOffset).toBe(4)
})

test('a page that ends above the tab bar does not clear it once more', () => {
  // The bottom drops from 170 to 16, but `keyboardOffset` stays 90, because the keyboard still
  // rises from behind the tab bar.
  const page = computeScreenFrameLayout({ ...chat, chrome: null })
  expect(page).toMatchObject({ endsAboveFooter: true, bottom: 16, dockBottom: 0, keyboardOffset: 90 })
})

test('content starts below the header and the strip under it', () => {
  expect(computeScreenFrameLayout(chat)).toMatchObject({ headerLine: 76, pageTop: 84, top: 112 })
  const withStrip = { ...chat, chrome: { hasComposer: true, belowHeight: 22 } }
  expect(computeScreenFrameLayout(withStrip)).toMatchObject({ headerLine: 100, top: 136 })
})

test('nothing moves for a strip that passes, nothing shows through it, and a list at its start shows all of it', () => {
  // These three values may differ with a passing strip. All others are kept in `still` and must
  // match exactly.
  const { stripTop: _, stripHeight: _height, coveredTo: _covered, ...still } = computeScreenFrameLayout(chat)
  for (const fontScale of [1, 2]) {
    const chrome = { hasComposer: true, belowHeight: reconnectingBannerHeight(fontScale), belowPasses: true }
    const { stripTop, stripHeight, coveredTo, ...measures } = computeScreenFrameLayout({ ...chat, chrome })
    expect(measures).toEqual(still)
    expect(coveredTo).toBe(stripTop + stripHeight)
    expect(stripTop + stripHeight).toBeLessThan(still.top)
  }
})

test('a frame is settled only once its screen and its composer are known', () => {
  expect(computeScreenFrameLayout({ ...chat, chrome: null }).settled).toBe(false)
  // With a composer expected but its height still 0, `bottom` would change once it is measured.
  expect(computeScreenFrameLayout({ ...chat, restingComposer: 0 }).settled).toBe(false)
  expect(
    computeScreenFrameLayout({
      ...chat,
      restingComposer: 0,
      chrome: { hasComposer: false, belowHeight: null },
    }).settled,
  ).toBe(true)
})

test('a composer grows above the lowest height it was seen at', () => {
  expect(reconcileComposerHeight(null, 55.6)).toEqual({ resting: 56, growth: 0, rebased: true })
  expect(reconcileComposerHeight(56, 78)).toEqual({ resting: 56, growth: 22, rebased: false })
  expect(reconcileComposerHeight(56, 50)).toEqual({ resting: 50, growth: 0, rebased: true })
  // A height of 0 must not become the lowest one, or every later height would count as growth.
  expect(reconcileComposerHeight(56, 0)).toEqual({ resting: 56, growth: 0, rebased: false })
})
