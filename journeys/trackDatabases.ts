import type { Page } from '@playwright/test'

/**
 * Call this before the page is opened. The returned function closes all open databases, as browsers on phones do while
 * a page is suspended.
 */
export async function trackDatabases(page: Page): Promise<() => Promise<void>> {
  await page.addInitScript(() => {
    const databases: IDBDatabase[] = []
    const { open } = indexedDB
    IDBFactory.prototype.open = function (...args) {
      const request = open.apply(this, args)
      request.addEventListener('success', () => databases.push(request.result))
      return request
    }
    const closeDatabases = () => {
      for (const database of databases) database.close()
    }
    Object.assign(window, { closeDatabases })
  })
  return () => page.evaluate('closeDatabases()')
}
