// @vitest-environment happy-dom
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useHighlightedLines } from './useHighlightedLines'

const text = 'export const lamp = (hours: number) => hours * 2 + "x"\n'.repeat(3000)

/** The number of highlighted lines at each render. */
const highlightedCounts: number[] = []
function HighlightProbe() {
  highlightedCounts.push(useHighlightedLines(text, 'lamp.ts').length)
  return null
}

test('highlights a long file in few updates, because each one makes the page check all rows near the reader', async () => {
  const root = createRoot(document.createElement('div'))
  const start = Date.now()
  root.render(<HighlightProbe />)
  await vi.waitFor(() => expect(highlightedCounts.at(-1)).toBe(3001), { timeout: 20_000 })
  // The first and the last update, and one for each interval.
  expect(highlightedCounts.length).toBeLessThanOrEqual(3 + (Date.now() - start) / 500)
  root.unmount()
})
