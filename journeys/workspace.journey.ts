// One user with two phones: changes on one phone are shown on the other. A phone also shows its chats before it has
// connected to the computer.

import { randomUUID } from 'node:crypto'
import type { WebSocketRoute } from '@playwright/test'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { expect, Phone, test } from './phone'

/**
 * Takes the first chat whose title contains the given text, with matching case. A missing chat
 * throws here, so a test stops with a clear message instead of opening an address with undefined
 * ids.
 */
async function findChat(desktop: DemoDesktop, title: string) {
  const thread = (await desktop.threads()).find(each => each.title.includes(title))
  if (!thread) throw new Error(`The desktop has no chat about ${title}`)
  return thread
}

test('a message that is sent on one phone appears on both', async ({ phone, desktop, browser }) => {
  // A page from `browser.newPage()` gets a browser context of its own, so the second phone shares
  // no storage with the first. The test has opened this page itself and therefore closes it at the
  // end.
  const other = new Phone(await browser.newPage(), desktop)
  await phone.pair()
  await other.pair()
  const { id, projectId } = await findChat(desktop, 'lamp flicker')
  const address = `/project/${projectId}/session/${id}`
  await phone.open(address)
  await other.open(address)
  await phone.say('Is it the wiring?')
  for (const { page } of [phone, other]) {
    await expect(page.getByText('Is it the wiring?', { exact: true })).toBeVisible()
  }
  // Two visible copies could still come from a message that was stored twice, so the desktop's own
  // count must be exactly one.
  await expect.poll(() => desktop.countMessages('Is it the wiring?')).toBe(1)
  await other.page.close()
})

test.describe('with an agent at normal speed', () => {
  test.use({ speed: 1 })

  test('a chat that is started on one phone appears on the other, where its reply is streamed', async ({
    phone,
    desktop,
    browser,
  }) => {
    const other = new Phone(await browser.newPage(), desktop)
    await phone.pair()
    await other.pair()
    await phone.say('Tell it slowly')
    await other.openDrawer()
    await other.page.getByRole('button', { name: /^Tell it slowly/ }).click()
    const { id } = await findChat(desktop, 'Tell it slowly')
    // Reads the chat again on every call, because the reply grows between the calls.
    const readLastReply = async () =>
      (await desktop.thread(id))?.messages.findLast(({ role }) => role === 'assistant')
    await expect.poll(async () => (await readLastReply())?.text.length).toBeGreaterThan(100)
    // Characters 60 to 89 exist for certain once the reply is longer than 100, and they stay the
    // same while more text is added behind them.
    const soFar = (await readLastReply())?.text.slice(60, 90) ?? ''
    await expect(other.page.getByText(soFar)).toBeVisible()
    // Checked after the text was seen on the other phone. If the reply is still streaming now,
    // that phone showed it before it was complete.
    expect((await readLastReply())?.streaming).toBe(true)
    await other.page.close()
  })
})

test('renaming, pinning and archiving a chat updates both phones', async ({ phone, desktop, browser }) => {
  const other = new Phone(await browser.newPage(), desktop)
  await phone.pair()
  await other.pair()
  // The old title is kept here because the test later checks that it has disappeared.
  const { id: threadId, title } = await findChat(desktop, 'lamp flicker')
  const command = (fields: object) =>
    desktop.request('orchestration.dispatchCommand', { commandId: randomUUID(), threadId, ...fields })
  await command({ type: 'thread.meta.update', title: 'The tower at night' })
  for (const each of [phone, other]) {
    // The drawers stay open from here on. The checks after pinning and archiving read their rows
    // without opening them again.
    await each.openDrawer()
    await expect(each.page.getByText('The tower at night').first()).toBeVisible()
    await expect(each.page.getByText(title)).toHaveCount(0)
  }
  const placement = { sectionId: null, destination: 'pinned', beforeThreadId: null, sectionCreatedAt: null }
  await command({ type: 'sidebar-section.thread.place', ...placement })
  // Pinned chats come first, sorted by their last use.
  for (const { page } of [phone, other])
    await expect(page.getByTestId(/^drawer-recent-row/).first()).toContainText('The tower at night')
  await command({ type: 'thread.archive' })
  // Both phones showed this title a moment ago, so a count of zero means that archiving removed
  // it.
  for (const { page } of [phone, other]) await expect(page.getByText('The tower at night')).toHaveCount(0)
  await other.page.close()
})

test('a phone that starts while the computer is away shows its lists and the last turns of a chat', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.pair()
  const { id, projectId } = await findChat(desktop, 'lamp flicker')
  await phone.open(`/project/${projectId}/session/${id}`)
  await phone.say('Remember this')
  const message = page.getByText('Remember this', { exact: true })
  await expect(message).toBeVisible()
  await expect.poll(() => desktop.countMessages('Remember this')).toBe(1)
  // The phone saves the turns a few seconds after the last change.
  await page.waitForTimeout(4000)
  // Cuts off the connections but not the page itself, which must still load. Both routes have to
  // be in place before the reload, or the phone could fetch the chat from the computer again.
  await page.route(/\/(ws|api)\//, route => route.abort())
  await page.routeWebSocket(/\/ws\?/, socket => socket.close())
  await page.reload()
  // The locator is evaluated anew, so it looks for the message in the reloaded page.
  await expect(message).toBeVisible()
})

test("swiping opens and closes the drawer, and scrolling doesn't", async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  // Stands for the drawer: the button is absent while the drawer is closed.
  const newChatButton = page.getByRole('button', { name: 'New chat', exact: true })
  // Moves 30 to the side and 300 down, which counts as scrolling. The next swipe moves 240 to the
  // side and 30 down, and opens the drawer.
  await phone.swipe([100, 300], [130, 600])
  await expect(newChatButton).toHaveCount(0)
  await phone.swipe([60, 400], [300, 430])
  await expect(newChatButton).toBeInViewport()
  await phone.swipe([300, 400], [60, 430])
  await expect(newChatButton).toHaveCount(0)
})

test("a chat in a project that the phone doesn't know yet opens when the project has loaded", async ({
  phone,
  page,
  desktop,
}) => {
  await phone.pair()
  const [thread] = await desktop.threads()
  const address = `/project/${thread?.projectId}/session/${thread?.id}`
  // Simulates a browser that was killed before it saved its lists. The storage is cleared when the next page loads,
  // because the current page saves its lists when it closes.
  await page.addInitScript(() => localStorage.clear())
  let isSilent = true
  const unanswered: WebSocketRoute[] = []
  // While `isSilent` is set, a socket is neither connected to the server nor closed, so the page
  // waits for answers that don't come.
  await page.routeWebSocket(/\/ws\?/, socket => {
    if (isSilent) unanswered.push(socket)
    else socket.connectToServer()
  })
  await phone.open(address)
  // Leaves the page time to go elsewhere by mistake before the address is checked.
  await page.waitForTimeout(1500)
  expect(new URL(page.url()).pathname).toBe(address)
  await expect(page.locator('#composer-input')).toHaveCount(0)
  // Must change before the sockets are closed. A page that reconnects at once would otherwise get
  // another silent socket.
  isSilent = false
  for (const socket of unanswered) await socket.close()
  await expect(phone.field).toBeVisible()
  expect(new URL(page.url()).pathname).toBe(address)
})
