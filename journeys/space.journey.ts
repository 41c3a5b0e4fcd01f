// The documents that agents have created: the user finds them, reads them, and asks for changes.
import { everywhere } from './everywhere'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

everywhere(
  'documents are found in folders, and slides and tables open in their own viewers',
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

test('a request to edit a document is sent in the chat that created it, and changes the document', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/space')
  await page.getByRole('button', { name: /^How the lamp is lit, / }).click()
  await expect(page.getByText('half an hour')).toBeVisible()
  await page.getByLabel('Ask Tarn to edit').fill('Never use vinegar on the lens.')
  await page.getByRole('button', { name: 'Send edit request' }).click()
  // The chat that created the document opens, and quotes the document. Nothing is sent until the user taps Send.
  await expect(page.getByText('[Document] “How the lamp is lit” (page:page-evening)')).toBeVisible()
  await expect(phone.field).toHaveValue('Never use vinegar on the lens.')
  await phone.send()
  await expect(page.getByText('I’ve updated')).toBeVisible()
  await phone.open('/space/page-evening')
  await expect(page.getByText('Never use vinegar on the lens.')).toBeVisible()
  await page.getByRole('button', { name: 'More options' }).click()
  await page.getByText('Version history').click()
  // A plain desktop lists only the versions before the current one.
  const latestVersion = process.env.DESKTOP === 'plain' ? 3 : 4
  await expect(page.getByText(`Version ${latestVersion} · Tarn`)).toBeVisible()
})

test('the user accepts an edit that an agent has suggested, and comments on the document', async ({
  phone,
  desktop,
}) => {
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

  // Someone answers the comment at the computer. The user has to see this answer before the comment can be deleted.
  const { comments } = (await desktop.request('pages.textComments', { pageId: 'page-evening' })) as {
    comments: { id: string; thread: string }[]
  }
  const { id: commentId, thread = '' } = comments.find(each => each.thread.includes('Ask the keeper.')) ?? {}
  const { messages } = JSON.parse(thread)
  const threadWithAnswer = JSON.stringify({
    messages: [...messages, { id: 'answer', body: 'He says at dusk.' }],
  })
  await desktop.request('pages.textCommentMutate', {
    op: 'save',
    pageId: 'page-evening',
    commentId,
    thread: threadWithAnswer,
  })
  const removal = page.getByRole('button', { name: 'Delete', exact: true }).last()
  await removal.click()
  await expect(page.getByText('This has changed on your computer in the meantime.')).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(page.getByText('He says at dusk.')).toBeVisible()
  await removal.click()
  await expect(page.getByText('He says at dusk.')).toHaveCount(0)
})

test('a document can be created, pinned and moved to the trash', async ({ phone }) => {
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
  // The row has one icon for the type of the document. The other one shows that the document is pinned.
  await expect(page.getByRole('button', { name: /^Knots, / }).locator('svg')).toHaveCount(2)
  await page.getByRole('button', { name: 'More actions Knots' }).click()
  await expect(page.getByText('Unpin', { exact: true })).toBeVisible()
  await page.getByText('Move to trash', { exact: true }).click()
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Move to trash' }).click()
  await expect(page.getByText('Knots')).toHaveCount(0)
})

test('links and images in a document refer to the folder in which its chat works', async ({
  desktop,
  phone,
}) => {
  const { page } = phone
  const response = (await desktop.request('pages.mutate', {
    op: 'create',
    requestId: 'night',
    title: 'The night',
    kind: 'page',
    sourceThreadId: 'thread-welcome',
    content: 'It was [calm](docs/night-log.md).\n\n![The harbour](pictures/harbour.png)',
  })) as { page: { id: string } }
  // This must also work after the chat was archived, when the lists no longer contain it.
  const archive = { type: 'thread.archive', commandId: 'away', threadId: 'thread-welcome' }
  await desktop.request('orchestration.dispatchCommand', archive)
  await phone.wasPaired()
  await phone.open(`/space/${response.page.id}`)
  await expect(page.getByRole('img', { name: 'The harbour' })).toBeVisible()
  await page.getByRole('link', { name: 'calm' }).click()
  await expect(page.getByText('22:10 lamp steady')).toBeVisible()
})

test('a folder opens at its top, and the list of folders returns to its earlier position', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  for (let night = 1; night <= 30; night++)
    for (const spaceId of [null, 'space-harbour']) {
      const title = `Night ${night} ${spaceId ? 'in the harbour' : 'at sea'}`
      await desktop.request('pages.mutate', { op: 'create', requestId: title, title, kind: 'page', spaceId })
    }
  // In a low window, the folders are further down.
  await page.setViewportSize({ width: 390, height: 500 })
  await phone.wasPaired()
  await phone.open('/space')
  const folder = page.getByRole('button', { name: /^Harbour, / }).first()
  await folder.scrollIntoViewIfNeeded()
  await page.mouse.move(200, 250)
  await page.mouse.wheel(0, 150)
  const position = () => folder.evaluate(element => Math.round(element.getBoundingClientRect().top))
  await page.waitForTimeout(500)
  const before = await position()
  await folder.click()
  const back = page.getByRole('button', { name: 'Back to Space' })
  await expect(back).toBeInViewport()
  await page.mouse.wheel(0, 1500)
  await expect(back).not.toBeInViewport()
  await page.goBack()
  await expect.poll(position).toBe(before)

  await phone.tap('Search Space')
  await phone.fill('Search Space', 'Night')
  await phone.fill('Search Space', '')
  await phone.sees('Search Space')
  await phone.tap('Close search')
  await expect.poll(position).toBe(before)
})

test('a list that is too long to be stored on the phone says offline that it is incomplete', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  for (let night = 1; night <= 120; night++) {
    const title = `Night ${night} ${'of a long winter '.repeat(16)}`
    await desktop.request('pages.mutate', {
      op: 'create',
      requestId: title,
      title,
      kind: 'page',
      content: '',
    })
  }
  await phone.wasPaired()
  await phone.open('/space')
  await expect(page.getByText(/^Night 120 /)).toBeVisible()
  const note = page.getByText('Only some items are available offline.')
  await expect(note).toHaveCount(0)
  await page.route(/\/(api|ws)\//, route => route.abort())
  await page.routeWebSocket(/\/ws\?/, socket => socket.close())
  await page.reload()
  await expect(note).toBeVisible({ timeout: 20_000 * timeoutFactor })
})
