// @vitest-environment happy-dom
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useHighlightedLines } from './useHighlightedLines'

const text = 'export const lamp = (hours: number) => hours * 2 + "x"\n'.repeat(3000)

/** How many lines had their colours whenever the page was drawn. */
const highlightedCounts: number[] = []
function HighlightProbe() {
  highlightedCounts.push(useHighlightedLines(text, 'lamp.ts').length)
  return null
}

test('a long file gets its colours in few goes: for each the page looks at all rows around the reader', async () => {
  const root = createRoot(document.createElement('div'))
  const start = Date.now()
  root.render(<HighlightProbe />)
  await vi.waitFor(() => expect(highlightedCounts.at(-1)).toBe(3001), { timeout: 20_000 })
  // The first and the last, besides what the time allows.
  expect(highlightedCounts.length).toBeLessThanOrEqual(3 + (Date.now() - start) / 500)
  root.unmount()
})
