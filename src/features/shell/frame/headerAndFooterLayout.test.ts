/*
 * Pins the results of `computeHeaderAndFooterLayout` and `reconcileComposerHeight`, which are pure
 * functions of their arguments. The expected numbers include constants from the module and a theme
 * size, so changing one of those breaks tests here. Variants of `chat` each replace the fields
 * that select another branch.
 */
import { expect, test } from 'vitest'
import { reconnectingBannerHeight } from '@/features/connection/ConnectionBanner'
import {
  computeHeaderAndFooterLayout,
  type HeaderAndFooterLayoutInput,
  reconcileComposerHeight,
} from './headerAndFooterLayout'

const chat: HeaderAndFooterLayoutInput = {
  safeTop: 24,
  safeBottom: 0,
  chrome: { hasComposer: true, belowHeight: null },
  footerShown: true,
  measuredFooterHeight: 90,
  restingComposerHeight: 56,
}

test('leaves room for the composer and the tab bar', () => {
  // The bottom inset is raised from 0 to 12. The composer starts at 90 + 8 = 98, and content ends
  // at 56 + 98 + 16 = 170.
  expect(computeHeaderAndFooterLayout(chat)).toMatchObject({
    composerBase: 98,
    bottom: 170,
    dockBottom: 90,
    keyboardOffset: 90,
    bareBottom: 130,
    settled: true,
  })
  // 0 falls through `||` to the tab bar's default height of 66 plus the inset of 12.
  expect(computeHeaderAndFooterLayout({ ...chat, measuredFooterHeight: 0 }).footerHeight).toBe(78)
  // Without a tab bar the offset is the inset less 8, so 12 - 8 = 4.
  expect(computeHeaderAndFooterLayout({ ...chat, footerShown: false }).keyboardOffset).toBe(4)
})

test("a page that ends above the tab bar doesn't leave room for the bar again", () => {
  const page = computeHeaderAndFooterLayout({ ...chat, chrome: null })
  expect(page).toMatchObject({ endsAboveFooter: true, bottom: 16, dockBottom: 0, keyboardOffset: 90 })
})

test('content starts below the header, or below the strip under the header', () => {
  // The header row ends at 24 + 44 = 68. The other lines follow from it: 68 + 8 = 76, then 76 + 8
  // = 84 and 76 + 36 = 112.
  expect(computeHeaderAndFooterLayout(chat)).toMatchObject({ headerLine: 76, pageTop: 84, top: 112 })
  const withStrip = { ...chat, chrome: { hasComposer: true, belowHeight: 22 } }
  // A strip that stays starts at 68 + 10 = 78 and ends at 100, which moves `top` to 136.
  expect(computeHeaderAndFooterLayout(withStrip)).toMatchObject({ headerLine: 100, top: 136 })
})

test("a temporary strip moves nothing, is opaque, and doesn't cover the start of a list", () => {
  const {
    stripTop: _,
    stripHeight: _height,
    opaqueHeaderHeight: _covered,
    ...still
  } = computeHeaderAndFooterLayout(chat)
  for (const fontScale of [1, 2]) {
    const chrome = { hasComposer: true, belowHeight: reconnectingBannerHeight(fontScale), belowPasses: true }
    const { stripTop, stripHeight, opaqueHeaderHeight, ...measures } = computeHeaderAndFooterLayout({
      ...chat,
      chrome,
    })
    expect(measures).toEqual(still)
    expect(opaqueHeaderHeight).toBe(stripTop + stripHeight)
    // The strip starts at 74 and `top` is 112, so the banner must stay lower than 38 points even
    // at double font size.
    expect(stripTop + stripHeight).toBeLessThan(still.top)
  }
})

test("the layout is settled only when the screen's chrome and the composer's height are known", () => {
  expect(computeHeaderAndFooterLayout({ ...chat, chrome: null }).settled).toBe(false)
  expect(computeHeaderAndFooterLayout({ ...chat, restingComposerHeight: 0 }).settled).toBe(false)
  expect(
    computeHeaderAndFooterLayout({
      ...chat,
      restingComposerHeight: 0,
      chrome: { hasComposer: false, belowHeight: null },
    }).settled,
  ).toBe(true)
})

test("the composer's growth is measured from the lowest height seen so far", () => {
  // Null means that no height is known yet, so the rounded measurement becomes the resting height.
  expect(reconcileComposerHeight(null, 55.6)).toEqual({ resting: 56, growth: 0, rebased: true })
  expect(reconcileComposerHeight(56, 78)).toEqual({ resting: 56, growth: 22, rebased: false })
  expect(reconcileComposerHeight(56, 50)).toEqual({ resting: 50, growth: 0, rebased: true })
  expect(reconcileComposerHeight(56, 0)).toEqual({ resting: 56, growth: 0, rebased: false })
})
