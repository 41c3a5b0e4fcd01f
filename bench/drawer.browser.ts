// While an agent's reply streams, the drawer must not render any rows, whether it is open next to the chat or closed.
import { chromium } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'
import { recordRowRenders, rowRendersPerCommit } from './rowRenders.ts'

const WINDOW_WIDTHS = { 'beside the chat': 1000, 'under the chat': 390 }
const STREAM_MS = 3000

export default async function measureDrawer(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const results: boolean[] = []
  for (const [position, width] of Object.entries(WINDOW_WIDTHS)) {
    const page = await (await browser.newContext({ viewport: { width, height: 844 } })).newPage()
    await page.addInitScript(recordRowRenders, '^drawer-(recent-row|pinned-row|project-group)-')
    await page.goto(await desktop.newPairingLink())
    await page.waitForURL(`${desktop.origin}/`)
    // A page that was opened by a link ignores taps until the screen hasn't been touched for a moment.
    await page.waitForTimeout(2000)
    await page.locator('#composer-input').fill('Tell me a long story')
    const firstCommits = rowRendersPerCommit(page, STREAM_MS)
    await page.getByRole('button', { name: 'Send', exact: true }).click()
    await page.getByText('Night 1', { exact: true }).waitFor()
    // The new chat must first appear in the drawer, with its activity. This proves that rendered rows are counted at
    // all.
    if (!(await firstCommits).some(Boolean)) throw new Error('No row was drawn for a new chat')
    const commits = await rowRendersPerCommit(page, STREAM_MS)
    if (commits.length < 10) throw new Error(`Only ${commits.length} pieces were streamed`)
    const rows = commits.reduce((sum, count) => sum + count, 0)
    results.push(
      reportMedian(`rows of the drawer ${position} drawn for ${commits.length} streamed pieces`, [rows], 0),
    )
    await page.context().close()
  }
  await browser.close()
  await desktop.close()
  return results.every(Boolean)
}
