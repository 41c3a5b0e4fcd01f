// From the drawer a thumb reaches every project and every chat there ever was.
import { randomUUID } from 'node:crypto'
import type { Locator } from '@playwright/test'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { onPhones } from './everywhere'
import { expect, test } from './phone'

/** A page that still begins may take a finger for one that rests, and open the menu of the text under it. */
const SWIPE_BESIDE_TEXT = [
  [60, 150],
  [300, 170],
] as const

/** So many new chats that the phone's list no longer holds the old ones. */
async function createManyChats(desktop: DemoDesktop): Promise<void> {
  const [template] = await desktop.threads()
  for (let night = 1; night <= 65; night++) {
    await desktop.request('orchestration.dispatchCommand', {
      type: 'thread.create',
      commandId: randomUUID(),
      threadId: randomUUID(),
      projectId: template?.projectId,
      title: `Night ${night}`,
      modelSelection: template?.modelSelection,
    })
  }
}

test('an old chat is found by a word that was said in it, and renamed by holding its row', async ({
  phone,
  desktop,
}) => {
  await createManyChats(desktop)
  const { page } = phone
  await phone.pair()
  await phone.openDrawer()
  // A list that grows shorter scrolls by itself, and the field keeps its letters.
  await page.mouse.move(150, 500)
  const heading = page.getByText('Projects', { exact: true })
  await expect(async () => {
    await page.mouse.wheel(0, 600)
    expect((await heading.boundingBox())?.y).toBeLessThan(100)
  }).toPass()
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  await page.keyboard.type('hinge of the lamp')
  const row = page.getByRole('button', { name: /^Two hundred nights/ })
  await expect(row).toContainText('hinge of the lamp room door')
  await expect(page.getByText('Projects', { exact: true })).toHaveCount(0)

  await row.click({ delay: 700 })
  await page.getByText('Rename', { exact: true }).click()
  const name = page.getByRole('textbox', { name: 'Rename chat' })
  await name.fill('The squeaking hinge')
  await name.press('Enter')
  const renamed = page.getByRole('button', { name: /^The squeaking hinge/ })
  await expect(renamed).toBeVisible()
  await expect
    .poll(async () => (await desktop.threads()).map(each => each.title))
    .toContain('The squeaking hinge')
  await renamed.click()
  // Once the page stands still.
  await page.getByRole('heading', { name: 'The squeaking hinge' }).click({ trial: true })
  await phone.swipe([60, 400], [300, 430])
  await expect(page.getByText('Projects', { exact: true })).toBeVisible()
})

test('a swipe opens the drawer also while it still closes', async ({ phone }) => {
  const { page } = phone
  await page.clock.install()
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  const close = page.getByRole('button', { name: 'Close sidebar' })
  await phone.swipe(...SWIPE_BESIDE_TEXT)
  await expect(close).toBeAttached()
  const heading = page.getByText('Projects', { exact: true })
  // Once it stands still.
  await heading.click({ trial: true })
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000)
  await phone.swipe([300, 400], [100, 400])
  await page.clock.runFor(50)
  await phone.swipe([60, 400], [300, 430])
  await page.clock.runFor(2000)
  await expect(close).toBeAttached()
})

test('a swipe over a list opens the drawer, and moves what scrolls sideways', async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  const textsByPath = {
    '/tarnbots': 'The night watch',
    '/computer': 'Recent chats',
    '/space': 'Harbour festival',
  }
  for (const [path, words] of Object.entries(textsByPath)) {
    await phone.open(path)
    // Once it stands still. The drawer, which comes first, may know it, too.
    await page.getByText(words, { exact: true }).last().click({ trial: true })
    await phone.swipe([60, 400], [300, 430])
    await expect(page.getByRole('button', { name: 'Close sidebar' })).toBeAttached()
  }
  // Each slide scrolls up and down within the deck.
  await phone.open('/space/page-festival?kind=slides')
  await page.getByText('Saturday, 12 June').click({ trial: true })
  await phone.swipe([330, 400], [60, 410])
  await expect(page.getByText('2 / 4')).toBeVisible()
})

test('a swipe opens the drawer wherever it has nothing else to move', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('Everything a reply can contain')
  // A chat that nobody has pulled goes back to its end whenever a formula or a picture finds its size.
  await expect(async () => {
    await page.mouse.move(195, 400)
    await page.mouse.wheel(0, -300)
    await expect(page.getByRole('button', { name: 'Jump to latest' })).toBeVisible({ timeout: 1000 })
  }).toPass()
  const close = page.getByRole('button', { name: 'Close sidebar' })
  const swipeOver = async (element: Locator) => {
    await element.scrollIntoViewIfNeeded()
    // Once it stands still.
    await element.click({ trial: true })
    const { x, y, height } = (await element.boundingBox())!
    await phone.swipe([x + 5, y + height / 2], [x + 200, y + height / 2 + 5])
  }
  // A table that fits, and the empty field.
  for (const still of [page.getByText('Winter', { exact: true }), phone.field]) {
    await swipeOver(still)
    await expect(close).toBeAttached()
    await close.click()
    await expect(close).toHaveCount(0)
  }
  await phone.write('The caret goes along')
  for (const moving of [phone.field, page.getByText('Below 5 lux the eye')]) {
    await swipeOver(moving)
    await expect(close).toHaveCount(0)
  }
})

test('a project is pinned, muted and folded away, and stays so after a reload', async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  await phone.openDrawer()
  const project = page.getByRole('button', { name: 'Lighthouse', exact: true })
  const openProjectMenu = () => project.first().click({ button: 'right' })
  await openProjectMenu()
  await page.getByText('Pin', { exact: true }).click()
  await expect(page.getByRole('button', { name: 'Collapse pinned' })).toBeVisible()
  await openProjectMenu()
  await page.getByText('Notifications: Muted').click()
  await project.first().click()
  await expect(page.getByRole('button', { name: /^Deploy the new lamp/ })).toHaveCount(0)
  await expect(page.getByTestId(/^drawer-project-waiting/)).toHaveCount(0)

  await page.reload()
  await phone.openDrawer()
  await expect(page.getByRole('button', { name: 'Collapse pinned' })).toBeVisible()
  await expect(page.getByRole('button', { name: /^Deploy the new lamp/ })).toBeVisible()
  // The strip that tells of other chats at work leaves out what is muted.
  await expect(page.getByText('Awaiting approval: Deploy the new lamp')).toHaveCount(0)
})

test('the chat on screen is deleted from the drawer, or at the computer under its open menu', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  await phone.swipe(...SWIPE_BESIDE_TEXT)
  await page.getByRole('button', { name: /^Why does the lamp flicker/ }).click({ button: 'right' })
  await page.getByText('Delete', { exact: true }).click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect(page).toHaveURL(`${desktop.origin}/`)
  const row = page.getByRole('button', { name: /^The fog horn stays silent/ })
  await row.click({ button: 'right' })
  const gone = (await desktop.threads()).find(({ title }) => title.startsWith('The fog horn'))
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.delete',
    commandId: randomUUID(),
    threadId: gone?.id,
  })
  await expect(row).toHaveCount(0)
  await page.getByText('Archive', { exact: true }).click()
  await expect(page.getByText('Could not archive the chat')).toBeVisible()
})

test('a chat in which somebody writes at the computer, while the phone asks whether to delete it, stays at first', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/')
  await phone.openDrawer()
  const row = page.getByRole('button', { name: /^The fog horn stays silent/ })
  const tapDelete = async () => {
    await row.click({ button: 'right' })
    await page.getByText('Delete', { exact: true }).click()
  }
  const confirmButton = page.getByRole('button', { name: 'Delete', exact: true })
  await tapDelete()
  await expect(confirmButton).toBeVisible()
  const { id: threadId } =
    (await desktop.threads()).find(({ title }) => title.startsWith('The fog horn')) ?? {}
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: randomUUID(),
    threadId,
    message: { messageId: randomUUID(), role: 'user', text: 'The horn’s number is 4711', attachments: [] },
  })
  await confirmButton.click()
  await expect(page.getByText('This has changed on your computer in the meantime.')).toBeVisible()
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await tapDelete()
  await confirmButton.click()
  await expect(row).toHaveCount(0)
  await expect.poll(async () => (await desktop.threads()).some(({ id }) => id === threadId)).toBe(false)
})

test('the oldest chat of a project is found on its page, and a new one works on a copy of its own', async ({
  phone,
  desktop,
}) => {
  await createManyChats(desktop)
  const { page } = phone
  await phone.pair()
  // A project whose chats are all too old for the drawer leads to them.
  await phone.openDrawer()
  await page.getByTestId('drawer-project-toggle-project-logbook').click()
  await expect(page).toHaveURL(/\/projects\/project-logbook$/)
  await phone.open('/projects/project-lighthouse')
  await page.getByText('All chats', { exact: true }).click()
  const earlier = page.getByRole('button', { name: 'Show earlier chats' })
  const oldest = page.getByText('Paint the tower', { exact: true })
  await expect(earlier).toBeVisible()
  await expect(oldest).toHaveCount(0)
  await earlier.click()
  await expect(page.getByText('Night 10', { exact: true })).toBeVisible()
  await earlier.click()
  await oldest.click()
  await expect(page.getByText('What colours has the tower been since 1900?')).toBeVisible()

  await phone.open('/projects/project-lighthouse')
  await page.getByText('New chat on a new copy').click()
  await phone.say('Which branch is this?')
  const copies = async () => (await desktop.threads()).filter(({ worktreePath }) => worktreePath)
  await expect.poll(async () => (await copies()).length).toBe(1)
  await expect(page).toHaveURL(/\/session\//)
})

onPhones(
  'what scrolls sideways keeps the finger, and a swipe beside it opens the drawer',
  async ({ phone }) => {
    // Nothing scrolls up here: the code has to stand on the display.
    phone.device.screen.height = 1600
    await phone.wasPaired()
    await phone.openChat('Everything a reply can contain')
    // So slowly that the drawer could take the finger before anything scrolls, but far enough that its very first move
    // is no rest, which opens a menu.
    await phone.pull(/^export function/, 150, 3)
    await phone.pull('Winter', 150, 3)
    await phone.sees('Close sidebar')
  },
)
