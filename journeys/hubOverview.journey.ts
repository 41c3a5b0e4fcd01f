// Tests the overview of a hub: its threads, its artifacts and its library.
import { expect, test } from './phone'

test('a thread moves to another section when its agent gets the approval it waits for', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  // The labels carry the number of threads in each section. Approving the one waiting thread
  // therefore has to turn 2 resolved threads into 3.
  await expect(page.getByRole('button', { name: 'Waiting on you · 1' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Resolved · 2' })).toBeVisible()

  // The request is approved at the computer. This page only has to follow.
  const threadId = 'thread-deploy'
  // The defaults give an empty list if the thread or its interactions are missing. The request
  // below is then sent without a `requestId`, and the test fails there or at the next check, not
  // with a type error here.
  const { pendingInteractions = [] } = (await desktop.thread(threadId)) ?? {}
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.approval.respond',
    commandId: 'allowed',
    threadId,
    requestId: pendingInteractions.find(({ status }) => status === 'pending')?.requestId,
    decision: 'accept',
  })
  await expect(page.getByRole('button', { name: 'Resolved · 3' })).toBeVisible()
  // The text is matched without a number, so a section that stays behind with “· 0” would fail
  // too.
  await expect(page.getByText('Waiting on you')).toHaveCount(0)

  // Without `exact`, the name would also match longer labels that contain “pin”, such as that of a
  // pinned section.
  await page.getByRole('button', { name: 'Pin', exact: true }).first().click()
  await expect(page.getByRole('button', { name: 'Pinned · 1' })).toBeVisible()
})

test('the user can browse the artifacts of a hub, and save a file as a page in the Space', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await page.getByRole('button', { name: 'Lamp hours' }).first().click()
  await expect(page.getByText('53.7')).toBeVisible()
  await page.getByRole('button', { name: 'Next artifact' }).click()
  // The number belongs to the first artifact, so its absence shows that the sheet has moved on to
  // another one.
  await expect(page.getByText('53.7')).toHaveCount(0)
  await page.getByRole('button', { name: 'Close', exact: true }).last().click()

  await page.getByRole('button', { name: 'ferry-plan.md' }).click()
  // The hub starts with seven artifacts, as “7/7” in the next test shows, so the saved page makes
  // eight. The check below leaves the position before the slash open.
  await page.getByRole('button', { name: 'Save to Space' }).click()
  // The new page is added to the list of artifacts, but the user still sees the same one.
  await expect(page.getByText('/8', { exact: false })).toBeVisible()
  await expect(page.getByText('The first ferry')).toBeVisible()
  await page.getByRole('button', { name: 'Open in Space' }).click()
  await expect(page).toHaveURL(/\/space\//)
  // Wait until the sheet has closed.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // The sheet showed the same words. They only prove that the page has opened because the dialog
  // is already gone.
  await expect(page.getByText('The first ferry')).toBeVisible()
})

test('the oldest artifact comes last, and the button for the next one is disabled', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await page.getByRole('button', { name: 'Where the buoys lie' }).first().click()
  await expect(page.getByText('7/7')).toBeVisible()
  const next = page.getByRole('button', { name: 'Next artifact' })
  await expect(next).toBeDisabled()
  // The locator `..` selects the parent element. Opacity isn't inherited in CSS, so the dimming
  // has to be set on the parent itself and not just on the button.
  await expect(next.locator('..')).toHaveCSS('opacity', '0.35')
})

test('an artifact stays open if it is moved to the trash at the computer', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  const artifact = page.getByRole('button', { name: 'Lamp hours' })
  await artifact.first().click()
  await phone.sees('53.7')
  // The list provides the current revision, which has to be sent along when the page is moved to
  // the trash.
  const { pages } = (await desktop.request('pages.list', {})) as { pages: { id: string; revision: number }[] }
  const trashed = pages.find(({ id }) => id === 'page-hours')
  await desktop.request('pages.mutate', {
    op: 'trash',
    requestId: 'trash',
    pageId: trashed?.id,
    expectedRevision: trashed?.revision,
  })
  // The overview reloads its artifacts when a chat changes.
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.meta.update',
    commandId: 'renamed',
    threadId: 'thread-deploy',
    title: 'Deploy the newest lamp',
  })
  // This waits for the reload to arrive. Without it, the next check could pass simply because
  // nothing has been reloaded yet.
  await expect(artifact).toHaveCount(0)
  await phone.sees('53.7')
  // The open artifact is no longer in the list, but it must still be possible to go on from it.
  await page.getByRole('button', { name: 'Next artifact' }).click()
  await phone.seesNoMore('53.7')
})

test('the only artifact of a hub also stays open if it is moved to the trash', async ({ phone, desktop }) => {
  const { page } = phone
  // The page is created before the phone opens the hub, so it is there from the start. The
  // response contains the ID and the revision that are needed to move it to the trash later.
  const { page: created } = (await desktop.request('pages.mutate', {
    op: 'create',
    requestId: 'create',
    title: 'Lamp oil',
    kind: 'page',
    content: 'Two barrels are left.',
    sourceThreadId: 'thread-hub-visitors',
  })) as { page: { id: string; revision: number } }
  await phone.wasPaired()
  await phone.open('/hubs/hub-visitors')
  const artifact = page.getByRole('button', { name: 'Lamp oil' })
  await artifact.first().click()
  await phone.sees('Two barrels are left.')
  await desktop.request('pages.mutate', {
    op: 'trash',
    requestId: 'trash',
    pageId: created.id,
    expectedRevision: created.revision,
  })
  // The renamed chat isn't the one that the page was created from. The change only serves to
  // trigger the reload.
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.meta.update',
    commandId: 'renamed',
    threadId: 'thread-deploy',
    title: 'Deploy the newest lamp',
  })
  await expect(artifact).toHaveCount(0)
  // A sheet that closes a moment too late would still pass an immediate check. Nothing signals
  // that it stays open, so the test gives it a second to close.
  await page.waitForTimeout(1000)
  await phone.sees('Two barrels are left.')
})

test('folders and files in the library of a hub can be opened', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await phone.page.getByRole('tab', { name: 'Library' }).click()
  await phone.tap('measures')
  await phone.tap('horn.csv')
  // Looks for the content of the file, because its name was already visible in the folder.
  await phone.sees(/day,seconds/)
})

test('when a file is opened from an artifact, the sheet of the artifact closes', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await phone.tap('The keeper’s handbook')
  await phone.tap('Preview file')
  // The content of the file has to appear first, so that the next check isn't made before the file
  // has opened. That check names the dialog, so the preview may be a dialog itself.
  await expect(page.getByText('Lighting the lamp')).toBeVisible()
  await expect(page.getByRole('dialog', { name: 'The keeper’s handbook' })).toHaveCount(0)
})

test('a request to edit a file that a chat has created names the file by its path', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await phone.tap('The keeper’s handbook')
  await phone.fill('Ask Tarn to edit', 'Shorten it')
  await phone.tap('Send edit request')
  // The pattern leaves the folders before `papers` open and only fixes the end of the path.
  await phone.sees(/\(.*papers\/handbook\.docx\)/)
  // The value has to match completely. The path is therefore shown outside the field and isn't
  // mixed into the user's text.
  await expect(phone.field).toHaveValue('Shorten it')
})
