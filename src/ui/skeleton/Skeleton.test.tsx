// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { SkeletonCard, SkeletonText } from './Skeleton'

/**
 * Each Skeleton renders one aria-hidden element, so this counts placeholders. Without a match the
 * result is null, hence the fallback to 0.
 */
const blocks = (markup: string) => markup.match(/aria-hidden="true"/g)?.length ?? 0

test('a text placeholder has at least one line, and only the last of several lines is shorter', () => {
  for (const lines of [-1, 0, 1]) {
    const single = renderToStaticMarkup(<SkeletonText lines={lines} />)
    expect([blocks(single), single.includes('64%')]).toEqual([1, false])
  }
  const three = renderToStaticMarkup(<SkeletonText lines={3} />)
  expect([blocks(three), three.match(/64%/g)?.length]).toEqual([3, 1])
})

test('a card with custom placeholders shows no others', () => {
  // One avatar plus three lines.
  expect(blocks(renderToStaticMarkup(<SkeletonCard hasAvatar lines={3} />))).toBe(4)
  // An empty array isn't null or undefined, so it still replaces the avatar and the lines.
  expect(blocks(renderToStaticMarkup(<SkeletonCard hasAvatar>{[]}</SkeletonCard>))).toBe(0)
})
