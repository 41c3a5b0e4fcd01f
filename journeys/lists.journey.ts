// Tests chats that are in no list, changes that still wait for the computer, and searches without a connection.

import { cutConnection } from './chatOptions'
import { everywhere } from './everywhere'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

everywhere('a chat that is in no list still has its title and its menu', async ({ phone }) => {
  await phone.wasPaired()
  // Tapping the project here takes it off the projects page, as the checks below confirm. Its
  // chats can then be reached by their URLs.
  await phone.open('/settings/workspace')
  await phone.tap('Lighthouse')
  await phone.open('/projects')
  await phone.sees('Logbook')
  await phone.seesNoMore('Lighthouse')
  // The order matters: the steps after the loop archive the chat that was opened last, which is
  // `thread-welcome`.
  for (const [chat, title] of [
    ['thread-old', 'An old idea'],
    ['thread-welcome', 'Why does the lamp flicker?'],
  ] as const) {
    await phone.open(`/project/project-lighthouse/session/${chat}`)
    await phone.sees(title)
    await phone.tap('Chat options')
    await phone.tap('Rename')
    await phone.sees('Rename chat')
    await phone.tap('Cancel')
  }
  // Archive the chat, then open it by its URL.
  for (const name of ['Chat options', 'Archive', 'Archive']) await phone.tap(name)
  await phone.sees(/^What should we build/)
  await phone.open('/project/project-lighthouse/session/thread-welcome')
  await phone.sees('Archived')
  await phone.sees('Why does the lamp flicker?')
})

everywhere('a to-do that waits for the computer can be canceled', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/tasks')
  await phone.sees('To do')
  // Don't use `cutConnection` here. It waits for the notice about the lost connection, which this page shows only after
  // a while.
  await desktop.injectFault('GET /ws/negotiate', { kind: 'unheard' }, 10_000)
  // The fault is set first, so that the phone can't simply reconnect after its connections are
  // dropped.
  await desktop.dropConnections()
  await phone.fill('New to-do', 'Wind the clock')
  await phone.tap('Add')
  await phone.sees('Waiting for your computer')
  await phone.tap('Cancel this message')
  await phone.seesNoMore('Waiting for your computer')
})

test('a canceled to-do that had already arrived does not return to the text field', async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/tasks')
  await phone.sees('To do')
  // The open connection isn't dropped here. The to-do therefore reaches the desktop, but the phone
  // gets no answer and can't know whether it arrived.
  await desktop.injectFault('GET /ws/negotiate', { kind: 'unheard' }, 10_000)
  await desktop.injectFault('todo.create', { kind: 'unanswered' }, 1)
  await phone.fill('New to-do', 'Wind the clock')
  await phone.tap('Add')
  await phone.tap('Cancel this message')
  const field = page.getByRole('textbox', { name: 'New to-do' })
  // The text returns at once, while the phone can't yet ask what became of the to-do.
  await expect(field).toHaveValue('Wind the clock')
  await desktop.clearFaults('GET /ws/negotiate')
  // The phone asks only after it has reconnected, and after a pause.
  await page.getByText(/^This to-do couldn’t be cancelled/).waitFor({ timeout: 30_000 * timeoutFactor })
  await phone.tap('OK')
  // The to-do exists after all, so its text must leave the field again. Otherwise the user could
  // easily add it twice.
  await expect(field).toHaveValue('')
  await phone.sees('Wind the clock')
})

everywhere("messages in chats can't be searched without a connection", async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/')
  await phone.sees('Needs your approval')
  await cutConnection(phone, desktop)
  await phone.openDrawer()
  await phone.tap('Search')
  await phone.fill('Search conversations', 'omelette')
  // Without the computer, "Nothing matches." would claim too much, because only the phone's own
  // data was searched.
  await phone.sees('No matches on this phone. Your computer couldn’t be searched.')
  await phone.seesNoMore('Nothing matches.')
  await desktop.clearFaults('GET /ws/negotiate')
  // Nothing is typed again: the search has to repeat itself once the connection is back.
  await phone.sees('Three eggs and an onion')
})

for (const [address, field] of [
  ['/hubs/hub-season', 'Search threads'],
  ['/settings', 'Search settings'],
  ['/tarnbot-profile/tarnbot-ada/model', 'Find a model'],
] as const)
  test(`after scrolling down on ${address}, a search shows its results from the first one`, async ({
    phone,
    page,
  }) => {
    // The low window makes sure that there is something to scroll.
    await page.setViewportSize({ width: 390, height: 500 })
    await phone.wasPaired()
    await phone.open(address)
    await phone.sees(field)
    // Which element scrolls differs between pages, so this takes the largest offset of all
    // elements. A result of 0 means that none of them is scrolled down.
    const scrollOffset = () =>
      page.evaluate(() => Math.max(...[...document.querySelectorAll('*')].map(({ scrollTop }) => scrollTop)))
    // The wheel acts on what is under the pointer, so the pointer goes to about the middle of the
    // 390 × 500 window.
    await page.mouse.move(200, 250)
    await expect(async () => {
      await page.mouse.wheel(0, 500)
      // Without a real offset here, the final check for 0 would pass even if the search never
      // scrolled back.
      expect(await scrollOffset()).toBeGreaterThan(100)
    }).toPass()
    // On a busy machine, the browser handles the last turn of the wheel late.
    await page.waitForTimeout(500)
    await phone.fill(field, 'e')
    await expect.poll(scrollOffset).toBe(0)
  })
