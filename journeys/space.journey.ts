// What came out of the work: found, read, and changed by asking for it.
import { everywhere } from './everywhere'
import { expect, test } from './phone'

everywhere(
  'things of the space are found in folders and by name, and open as what they are',
  async ({ phone }) => {
    await phone.wasPaired()
    await phone.open('/space')
    await phone.tap(/^Harbour, /)
    await phone.tap(/^灯塔手册, /)
    await phone.sees('每晚')
    await phone.open('/space/page-festival?kind=slides')
    await phone.sees('Saturday, 12 June')
    await phone.tap('Next slide')
    await phone.sees('2 / 4')
    await phone.open('/space/page-hours')
    await phone.sees('53.7')
  },
)

test('a wish for a page is sent in the chat that made it, and the page has changed', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/space')
  await page.getByRole('button', { name: /^How the lamp is lit, / }).click()
  await expect(page.getByText('half an hour')).toBeVisible()
  await page.getByLabel('Ask Tarn to edit').fill('Never use vinegar on the lens.')
  await page.getByRole('button', { name: 'Send edit request' }).click()
  // The chat that made it, with the page quoted; nothing is sent before the user does so.
  await expect(page.getByText('[Document] “How the lamp is lit” (page:page-evening)')).toBeVisible()
  await expect(phone.field).toHaveValue('Never use vinegar on the lens.')
  await phone.send()
  await expect(page.getByText('I’ve updated')).toBeVisible()
  await phone.open('/space/page-evening')
  await expect(page.getByText('Never use vinegar on the lens.')).toBeVisible()
  await page.getByRole('button', { name: 'More options' }).click()
  await page.getByText('Version history').click()
  await expect(page.getByText('Version 4 · Tarn')).toBeVisible()
})

test("an agent's suggestion is accepted, and a note put to the page", async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/space/page-evening')
  await page.getByRole('button', { name: '1 AI draft edit' }).click()
  await page.getByRole('button', { name: 'Accept edit' }).click()
  await expect(page.getByText('No pending AI drafts.')).toBeVisible()
  await page.getByRole('button', { name: 'Close', exact: true }).last().click()
  await expect(page.getByText('nine hours')).toBeVisible()
  await expect(page.getByRole('button', { name: '1 AI draft edit' })).toHaveCount(0)

  await page.getByRole('button', { name: 'More options' }).click()
  await page.getByText('Comments', { exact: true }).click()
  await expect(page.getByText('With the soft cloth only.')).toBeVisible()
  await page.getByLabel('Add an annotation or note…').fill('Ask the keeper.')
  await page.getByRole('button', { name: 'Add annotation' }).click()
  await expect(page.getByText('Ask the keeper.', { exact: true })).toBeVisible()
  await expect(page.getByLabel('Add an annotation or note…')).toHaveValue('')

  // It was answered at the computer meanwhile: the answer shows before it goes, too.
  const { comments } = (await desktop.request('pages.textComments', { pageId: 'page-evening' })) as {
    comments: { id: string; thread: string }[]
  }
  const { id: commentId, thread = '' } = comments.find(each => each.thread.includes('Ask the keeper.')) ?? {}
  const { messages } = JSON.parse(thread)
  const answered = JSON.stringify({ messages: [...messages, { id: 'answer', body: 'He says at dusk.' }] })
  await desktop.request('pages.textCommentMutate', {
    op: 'save',
    pageId: 'page-evening',
    commentId,
    thread: answered,
  })
  const removal = page.getByRole('button', { name: 'Delete', exact: true }).last()
  await removal.click()
  await expect(page.getByText('This has changed on your computer in the meantime.')).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(page.getByText('He says at dusk.')).toBeVisible()
  await removal.click()
  await expect(page.getByText('He says at dusk.')).toHaveCount(0)
})

test('a document is made, renamed, pinned and thrown away', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/space')
  await page.getByRole('button', { name: 'New', exact: true }).first().click()
  await page.getByText('New document').click()
  await page.getByRole('textbox').last().fill('Knots')
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await expect(page.getByText('This document is empty.')).toBeVisible()
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await page.getByRole('button', { name: 'More actions Knots' }).click()
  await page.getByText('Pin', { exact: true }).click()
  await page.getByRole('button', { name: 'More actions Knots' }).click()
  await expect(page.getByText('Unpin', { exact: true })).toBeVisible()
  await page.getByText('Move to trash', { exact: true }).click()
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Move to trash' }).click()
  await expect(page.getByText('Knots')).toHaveCount(0)
})

test('what a document of a chat names is found where that chat works', async ({ desktop, phone }) => {
  const { page } = phone
  const made = (await desktop.request('pages.mutate', {
    op: 'create',
    requestId: 'night',
    title: 'The night',
    kind: 'page',
    sourceThreadId: 'thread-welcome',
    content: 'It was [calm](docs/night-log.md).\n\n![The harbour](pictures/harbour.png)',
  })) as { page: { id: string } }
  // It outlives the chat's place in the lists.
  const archive = { type: 'thread.archive', commandId: 'away', threadId: 'thread-welcome' }
  await desktop.request('orchestration.dispatchCommand', archive)
  await phone.wasPaired()
  await phone.open(`/space/${made.page.id}`)
  await expect(page.getByRole('img', { name: 'The harbour' })).toBeVisible()
  await page.getByRole('link', { name: 'calm' }).click()
  await expect(page.getByText('22:10 lamp steady')).toBeVisible()
})
