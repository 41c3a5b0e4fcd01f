// Tests the drawer, which leads to all projects and chats, even very old ones.
import { randomUUID } from 'node:crypto'
import type { Locator } from '@playwright/test'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { onPhones } from './everywhere'
import { expect, test } from './phone'

/**
 * Start and end of a swipe that avoids the chat's messages. While a page is loading, it may take a swipe for a long
 * press and open the menu of the message under the finger.
 */
const SWIPE_BESIDE_TEXT = [
  [60, 150],
  [300, 170],
] as const

/** Creates so many chats that the older ones are no longer in the phone's list. */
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

test('an old chat is found by a word from its messages, and can be renamed after a long press', async ({
  phone,
  desktop,
}) => {
  await createManyChats(desktop)
  const { page } = phone
  await phone.pair()
  await phone.openDrawer()
  // Scroll down before searching. The search shortens the list, which then scrolls automatically, and the search field
  // must not lose any letters.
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
  // Wait until the page has stopped moving.
  await page.getByRole('heading', { name: 'The squeaking hinge' }).click({ trial: true })
  await phone.swipe([60, 400], [300, 430])
  await expect(page.getByText('Projects', { exact: true })).toBeVisible()
})

test('a swipe opens the drawer even while it is closing', async ({ phone }) => {
  const { page } = phone
  await page.clock.install()
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  const close = page.getByRole('button', { name: 'Close sidebar' })
  await phone.swipe(...SWIPE_BESIDE_TEXT)
  await expect(close).toBeAttached()
  const heading = page.getByText('Projects', { exact: true })
  // Wait until the drawer has stopped moving.
  await heading.click({ trial: true })
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000)
  await phone.swipe([300, 400], [100, 400])
  await page.clock.runFor(50)
  await phone.swipe([60, 400], [300, 430])
  await page.clock.runFor(2000)
  await expect(close).toBeAttached()
})

test('a swipe over a list opens the drawer, but a swipe over slides changes the slide', async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  const textsByPath = {
    '/tarnbots': 'The night watch',
    '/computer': 'Recent chats',
    '/space': 'Harbour festival',
  }
  for (const [path, text] of Object.entries(textsByPath)) {
    await phone.open(path)
    // Wait until the page has stopped moving. The drawer may contain the same text, but comes first in the document, so
    // take the last match.
    await page.getByText(text, { exact: true }).last().click({ trial: true })
    await phone.swipe([60, 400], [300, 430])
    await expect(page.getByRole('button', { name: 'Close sidebar' })).toBeAttached()
  }
  // Each slide can scroll vertically, which must not prevent a swipe to the next slide.
  await phone.open('/space/page-festival?kind=slides')
  await page.getByText('Saturday, 12 June').click({ trial: true })
  await phone.swipe([330, 400], [60, 410])
  await expect(page.getByText('2 / 4')).toBeVisible()
})

test('a swipe opens the drawer unless the content below the finger can move sideways', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('Everything a reply can contain')
  // Scroll up first. A chat that the user hasn't scrolled jumps back to its end whenever a formula or an image changes
  // its size.
  await expect(async () => {
    await page.mouse.move(195, 400)
    await page.mouse.wheel(0, -300)
    await expect(page.getByRole('button', { name: 'Jump to latest' })).toBeVisible({ timeout: 1000 })
  }).toPass()
  const close = page.getByRole('button', { name: 'Close sidebar' })
  const swipeOver = async (element: Locator) => {
    await element.scrollIntoViewIfNeeded()
    // Wait until the element has stopped moving.
    await element.click({ trial: true })
    const { x, y, height } = (await element.boundingBox())!
    await phone.swipe([x + 5, y + height / 2], [x + 200, y + height / 2 + 5])
  }
  // A table that fits the display and an empty field can't move sideways.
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

test('a project can be collapsed, and stays pinned and muted after a reload', async ({ phone }) => {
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
  // The bar that shows the activity of other chats leaves out muted projects.
  await expect(page.getByText('Awaiting approval: Deploy the new lamp')).toHaveCount(0)
})

test("deleting the open chat leads home, and a chat that was deleted at the computer can't be archived", async ({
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
  const chat = (await desktop.threads()).find(({ title }) => title.startsWith('The fog horn'))
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.delete',
    commandId: randomUUID(),
    threadId: chat?.id,
  })
  await expect(row).toHaveCount(0)
  await page.getByText('Archive', { exact: true }).click()
  await expect(page.getByText('Could not archive the chat')).toBeVisible()
})

test("deleting a worker's chat leads home if it is open on the page of its coordinated project", async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/hub-chat/hub-season?threadId=thread-tests')
  await expect(phone.field).toBeVisible()
  await phone.swipe(...SWIPE_BESIDE_TEXT)
  await page.getByRole('button', { name: /^Tests for the tide table/ }).click({ button: 'right' })
  await page.getByText('Delete', { exact: true }).click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect(page).toHaveURL(`${desktop.origin}/`)
})

test("a chat isn't deleted if a message arrived while the phone asked for confirmation", async ({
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

test("the oldest chat is found on the project's page, and a new chat can work on its own copy of the project", async ({
  phone,
  desktop,
}) => {
  await createManyChats(desktop)
  const { page } = phone
  await phone.pair()
  // If all chats of a project are too old for the drawer, the project opens its own page instead.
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

test('while the computer is off, pulling down the list only tries to reconnect', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.pair()
  await phone.openDrawer()
  const heading = page.getByText('Projects', { exact: true })
  await heading.click({ trial: true })
  const readTop = async () => (await heading.boundingBox())?.y
  const top = await readTop()
  await desktop.goOffline()
  await page.getByText('Reconnecting…').waitFor({ state: 'attached' })
  await phone.swipe([150, 300], [150, 500])
  // During a refresh, the list stays pulled down.
  await expect.poll(readTop).toBe(top)
})

onPhones('a swipe scrolls wide code sideways, and opens the drawer elsewhere', async ({ phone }) => {
  // The simulated phone can't scroll, so the display has to be high enough to show the code.
  phone.device.screen.height = 1600
  await phone.wasPaired()
  await phone.openChat('Everything a reply can contain')
  // The distance is short, so the finger moves slowly and the drawer could take over before the code scrolls. But the
  // first step is long enough not to count as a long press, which would open a menu.
  await phone.pull(/^export function/, 150, 3)
  await phone.pull('Winter', 150, 3)
  await phone.sees('Close sidebar')
})
