// A project of projects at a glance: who works on what, what came out of it, and what it keeps.
import { expect, test } from './phone'

test('a thread changes its section when its agent gets what it waits for', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await expect(page.getByRole('button', { name: 'Waiting on you · 1' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Resolved · 2' })).toBeVisible()

  // Somebody answers at the computer; this screen only looks on.
  const threadId = 'thread-deploy'
  const { pendingInteractions = [] } = (await desktop.thread(threadId)) ?? {}
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.approval.respond',
    commandId: 'allowed',
    threadId,
    requestId: pendingInteractions.find(({ status }) => status === 'pending')?.requestId,
    decision: 'accept',
  })
  await expect(page.getByRole('button', { name: 'Resolved · 3' })).toBeVisible()
  await expect(page.getByText('Waiting on you')).toHaveCount(0)

  await page.getByRole('button', { name: 'Pin', exact: true }).first().click()
  await expect(page.getByRole('button', { name: 'Pinned · 1' })).toBeVisible()
})

test('what came out of it is paged through, and a file becomes a page of the space', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await page.getByRole('button', { name: 'Lamp hours' }).first().click()
  await expect(page.getByText('53.7')).toBeVisible()
  await page.getByRole('button', { name: 'Next artifact' }).click()
  await expect(page.getByText('53.7')).toHaveCount(0)
  await page.getByRole('button', { name: 'Close', exact: true }).last().click()

  await page.getByRole('button', { name: 'ferry-plan.md' }).click()
  await page.getByRole('button', { name: 'Save to Space' }).click()
  // The new page joins the list, and the reader stays where they are.
  await expect(page.getByText('/8', { exact: false })).toBeVisible()
  await expect(page.getByText('The first ferry')).toBeVisible()
  await page.getByRole('button', { name: 'Open in Space' }).click()
  await expect(page).toHaveURL(/\/space\//)
  // The sheet takes its time to leave.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.getByText('The first ferry')).toBeVisible()
})

test('the oldest thing that came out of it is the last, and the way on from there is faint', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await page.getByRole('button', { name: 'Where the buoys lie' }).first().click()
  await expect(page.getByText('7/7')).toBeVisible()
  const next = page.getByRole('button', { name: 'Next artifact' })
  await expect(next).toBeDisabled()
  await expect(next.locator('..')).toHaveCSS('opacity', '0.35')
})

test('a folder of its library opens, and what lies in it', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await phone.page.getByRole('tab', { name: 'Library' }).click()
  await phone.tap('measures')
  await phone.tap('horn.csv')
  await phone.sees(/day,seconds/)
})

test('a file opened from what came out of it is not covered by the sheet it was opened in', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await phone.tap('The keeper’s handbook')
  await phone.tap('Preview file')
  await expect(page.getByText('Lighting the lamp')).toBeVisible()
  await expect(page.getByRole('dialog', { name: 'The keeper’s handbook' })).toHaveCount(0)
})
