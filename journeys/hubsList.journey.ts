// Tests the list of hubs: creating one, seeing it on another phone, and managing it.

import { expect, Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

interface ProjectSummaries {
  summaries: { projectId: string; agentKind: string; coordinatorName: string }[]
}

test('a hub is created only once, even if its creation was interrupted, and appears on the other phone', async ({
  phone,
  browser,
  desktop,
}) => {
  // `browser.newPage` creates a separate browser context, so the second phone shares no storage
  // with the first one, only the desktop.
  const other = new Phone(await browser.newPage(), desktop)
  await Promise.all([phone.pair(), other.pair()])
  // The other phone opens the list before the hub exists. It isn't reloaded later, so the new hub
  // has to appear by itself.
  await other.open('/hubs')
  await expect(other.page.getByRole('button', { name: 'Ready for the season' })).toBeVisible()

  const { page } = phone
  await phone.open('/hubs')
  await page.getByRole('button', { name: 'New project' }).click()
  const create = page.getByRole('button', { name: 'Create project' })
  await expect(create).toBeDisabled()
  await phone.fill('Name', 'Repaint the pier')
  await phone.fill('What are you working on?', 'Blue, before the summer.')
  await page.getByRole('button', { name: 'Project appearance' }).click()
  await page.getByRole('radio', { name: 'Teal' }).click()
  await page.getByRole('button', { name: 'Close' }).last().click()

  // The computer creates the hub, but its responses are lost three times.
  await desktop.injectFault('orchestration.dispatchCommand', { kind: 'unanswered' }, 3)
  await create.click()
  await expect(page.getByText('Not confirmed yet')).toBeVisible({ timeout: 20_000 * timeoutFactor })
  await page.reload()
  await expect(page.getByLabel('Name', { exact: true })).toHaveValue('Repaint the pier')
  // The form has been restored after the reload. This second attempt must lead to the hub that the
  // computer has already created, not to another one.
  await create.click()
  await expect(page).toHaveURL(/\/hub-chat\//, { timeout: 20_000 * timeoutFactor })

  await expect(other.page.getByRole('button', { name: 'Repaint the pier' })).toHaveCount(1)
  const { summaries } = (await desktop.request('projectAgent.listSummaries', {})) as ProjectSummaries
  // Counts on the computer as well, because a duplicate might be missing from the list on the
  // phone.
  expect(summaries.filter(({ coordinatorName }) => coordinatorName === 'Repaint the pier')).toHaveLength(1)
  await other.page.close()
})

test('a hub can be pinned, renamed, archived, found and deleted from its row', async ({ phone }) => {
  const { page } = phone
  // Matches only the full names, including the one given later, so that other buttons with a
  // similar name don't shift the positions.
  const rows = page.getByRole('button', { name: /^(Ready for the season|Open to visitors|Ann's shop)$/ })
  const tapProjectAction = async (name: string, action: string) => {
    // The position among the rows selects the options button, so both must be in the same order,
    // with one button per row. `evaluateAll` doesn't wait, so the row has to be visible before
    // this is called.
    const rowIndex = await rows.evaluateAll(
      (all, label) => all.findIndex(row => row.getAttribute('aria-label') === label),
      name,
    )
    await page.getByRole('button', { name: 'Project options' }).nth(rowIndex).click()
    await page.getByText(action, { exact: true }).click()
  }
  await phone.wasPaired()
  await phone.open('/hubs')
  await expect(rows.first()).toHaveAccessibleName('Ready for the season')
  await tapProjectAction('Open to visitors', 'Pin project')
  await expect(rows.first()).toHaveAccessibleName('Open to visitors')

  await tapProjectAction('Open to visitors', 'Rename')
  await page.getByRole('textbox', { name: 'Rename project' }).fill("Ann's shop")
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(rows.first()).toHaveAccessibleName("Ann's shop")

  await tapProjectAction("Ann's shop", 'Archive project')
  // Of the two hubs, only “Ready for the season” is left in this tab.
  await expect(rows).toHaveCount(1)
  await page.getByRole('tab', { name: 'Archived' }).click()
  await expect(rows.first()).toHaveAccessibleName("Ann's shop")

  await page.getByRole('button', { name: 'Search projects' }).click()
  await phone.fill('Search projects', 'shop')
  await expect(page.getByRole('button', { name: 'Project options' })).toHaveCount(1)
  // The first name differs in its capital letter and is refused, so the hub still exists for the
  // second round. There, only the apostrophe differs, and the deletion succeeds.
  for (const [typed, outcome] of [
    ['ann’s shop', 'Name mismatch'],
    // iPhones insert a curly apostrophe.
    ['Ann’s shop', 'No projects match.'],
  ] as const) {
    await tapProjectAction("Ann's shop", 'Delete project')
    await page.getByRole('button', { name: 'Continue', exact: true }).click()
    await page.getByRole('textbox', { name: "Type “Ann's shop” to confirm" }).fill(typed)
    await page.getByRole('button', { name: 'Delete', exact: true }).click()
    await expect(page.getByText(outcome)).toBeVisible()
    const okay = page.getByRole('button', { name: 'OK', exact: true })
    // `count` doesn't wait, but the outcome is already visible at this point. The button needs a
    // tap only if there is one.
    if (await okay.count()) await okay.click()
  }
})
