// @vitest-environment happy-dom
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useHighlighted } from './useHighlighted'

const text = 'export const lamp = (hours: number) => hours * 2 + "x"\n'.repeat(3000)

/** How many lines had their colours whenever the page was drawn. */
const drawn: number[] = []
function Page() {
  drawn.push(useHighlighted(text, 'lamp.ts').length)
  return null
}

test('a long file gets its colours in few goes: for each the page looks at all rows around the reader', async () => {
  const root = createRoot(document.createElement('div'))
  const start = Date.now()
  root.render(<Page />)
  await vi.waitFor(() => expect(drawn.at(-1)).toBe(3001), { timeout: 20_000 })
  // The first and the last, besides what the time allows.
  expect(drawn.length).toBeLessThanOrEqual(3 + (Date.now() - start) / 500)
  root.unmount()
})
