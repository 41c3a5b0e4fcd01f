// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { DataTablePreview } from './DataTablePreview'

/**
 * Hoisted because `vi.mock` runs before the imports, and its factory refers to this function.
 */
const headersOf = vi.hoisted(() => vi.fn())
// Renders nothing and only records the headers that the preview computed.
vi.mock('@/ui/table/Table', () => ({ Table: ({ headers }: { headers: string[] }) => headersOf(headers) }))
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

// In the first case, the last cell that isn't empty is `'3'` at index 1, so there are 2 columns,
// and the one without a title gets `''`. Without any headers, columns are numbered from 1.
test.each([
  ['a title above longer rows', ['Sales'], [['Lamp', '3', '']], ['Sales', '']],
  ['no headers', [], [['Sales'], ['Lamp', '3']], ['1', '2']],
  ['shorter rows', ['Name', 'Price'], [['Lamp']], ['Name', 'Price']],
])('a sheet with %s has a column for each cell', async (_, headers, rows, columns) => {
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<DataTablePreview sheets={[{ name: '', headers, rows }]} />))
  expect(headersOf).toHaveBeenLastCalledWith(columns)
  await act(async () => root.unmount())
})
