// Counts the rows of a list that React renders again.
import type { Page } from '@playwright/test'

/**
 * Runs in the page, and must be installed before React is loaded. React calls this hook after every commit. Rows are
 * recognized by their test id. Example: `page.addInitScript(recordRowRenders, '^transcript-turn$')`
 */
export function recordRowRenders(testIdPattern: string): void {
  interface Fiber {
    alternate: Fiber | null
    child: Fiber | null
    sibling: Fiber | null
    flags: number
    memoizedProps: { 'data-testid'?: string } | null
  }
  const PERFORMED_WORK = 1
  const row = new RegExp(testIdPattern)
  const rowsPerCommit: number[] = []
  const countRenderedRows = (fiber: Fiber | null, isInRow: boolean): number => {
    let rows = 0
    for (let each = fiber; each; each = each.sibling) {
      const hasRendered = each.alternate !== null && (each.flags & PERFORMED_WORK) !== 0
      if (isInRow && hasRendered) return 1
      if (each.alternate?.child === each.child) continue
      const rowsBelow = countRenderedRows(
        each.child,
        isInRow || row.test(each.memoizedProps?.['data-testid'] ?? ''),
      )
      if (isInRow && rowsBelow) return 1
      rows += rowsBelow
    }
    return rows
  }
  Object.assign(window, {
    rowsPerCommit,
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberUnmount() {},
      onCommitFiberRoot(_: number, root: { current: Fiber }) {
        rowsPerCommit.push(countRenderedRows(root.current.child, false))
      },
    },
  })
}

/**
 * Returns how many rows were rendered in each commit of the next `ms` milliseconds. `trigger` is called first, and its
 * effects are included.
 */
export async function rowRendersPerCommit(
  page: Page,
  ms: number,
  trigger?: () => Promise<unknown>,
): Promise<number[]> {
  await page.evaluate(() => {
    const { rowsPerCommit } = window as unknown as { rowsPerCommit: number[] }
    rowsPerCommit.length = 0
  })
  await trigger?.()
  await page.waitForTimeout(ms)
  return page.evaluate(() => (window as unknown as { rowsPerCommit: number[] }).rowsPerCommit)
}
