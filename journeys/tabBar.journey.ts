// Navigation with one thumb: the tab bar, its menu, and the list that opens when a tab is held.
import { everywhere, onPhones } from './everywhere'
import { expect, test } from './phone'

everywhere(
  'holding a tab opens its recent chats, and one can be selected without lifting the finger',
  async ({ phone }) => {
    await phone.pair()
    await phone.seesWorkspace()
    // The finger stays down from here until `lift`, so opening the list and choosing a row are one
    // gesture.
    await phone.touch('Chat')
    await phone.sees('Recent chats')
    await phone.glideTo(/^Why does the lamp flicker/)
    await phone.lift()
    // The list has to be gone first. Its row begins with the same words as the chat, so the next
    // check could otherwise be met by the list.
    await phone.seesNoMore('Recent chats')
    await phone.sees(/^Why does the lamp flicker/)
  },
)

everywhere(
  'dragging from a tab to “More” opens the menu, and a page can be selected in the same gesture',
  async ({ phone }) => {
    await phone.pair()
    await phone.seesWorkspace()
    await phone.touch('Chat', 'More')
    await phone.sees('Settings')
    await phone.glideTo('Projects')
    await phone.lift()
    await phone.sees('Logbook')
    await phone.tap('Chat')
    await phone.sees('What should we build?')
  },
)

everywhere('the “+” menu selects the project for a new chat', async ({ phone }) => {
  await phone.pair()
  await phone.write('How was the harvest?')
  await phone.tap('Add photos, files or apps')
  await phone.tap('Project: No project')
  await phone.tap('Logbook')
  // The menu is opened a second time because its entry carries the choice: "Project: No project"
  // has become "Project: Logbook".
  await phone.tap('Add photos, files or apps')
  await phone.sees('Project: Logbook')
})

onPhones("a sheet that was open doesn't block the page that opens next", async ({ phone }) => {
  await phone.pair()
  await phone.tap('Add photos, files or apps')
  await phone.sees('Add to chat')
  // The sheet is deliberately left open here. If it still covered the next page, the task couldn't
  // be tapped.
  await phone.open('/tasks')
  await phone.tap('Oil the hinges')
  await phone.sees('Mark as done')
})

test('a pinned page is in the tab bar from the first frame, also after a reload', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/settings')
  await phone.tap('Navigation bar')
  // The tab bar is full, so remove a tab first.
  await page.getByRole('checkbox', { name: 'Space' }).click()
  // Two entries have the name “Projects”. The first one is for coordinated projects.
  await page.getByRole('checkbox', { name: 'Projects' }).last().click()
  await page.getByRole('button', { name: 'Close' }).last().click()
  const tab = page.getByRole('tab', { name: 'Projects' })
  await expect(tab).toBeVisible()
  // The count with the new tab included, read after that tab is visible. It is the number that the
  // first frame has to reach after the reload.
  const tabs = await page.getByRole('tab').count()
  // An init script runs before the scripts of the page at the next load. It must be registered
  // before the reload to see the very first tab bar.
  await page.addInitScript(() => {
    // Looks again in every animation frame until a tab bar exists, stores its number of tabs on
    // the root element, and then stops. A tab that is added later doesn't change the stored
    // number: a bar that starts with 4 tabs and grows to 5 leaves "4".
    const recordFirstTabCount = () => {
      const bar = document.querySelector('[role="tablist"]')
      if (bar)
        document.documentElement.dataset.firstBar = bar.querySelectorAll('[role="tab"]').length.toString()
      else requestAnimationFrame(recordFirstTabCount)
    }
    requestAnimationFrame(recordFirstTabCount)
  })
  await page.reload()
  await expect(tab).toBeVisible()
  // Data attributes hold strings, so the number is turned into one for the comparison.
  expect(await page.evaluate(() => document.documentElement.dataset.firstBar)).toBe(`${tabs}`)
})

test('holding the tab of the scheduled tasks lists them, even while the computer is offline', async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/settings')
  await phone.tap('Navigation bar')
  await page.getByRole('checkbox', { name: 'Space' }).click()
  await page.getByRole('checkbox', { name: 'Scheduled' }).click()
  await page.getByRole('button', { name: 'Close' }).last().click()
  await phone.open('/automations')
  await phone.sees('Tides for the ferry')
  // The tasks have been shown once before the computer goes offline. What the held tab lists
  // afterwards can only come from the phone.
  await desktop.goOffline()
  await page.goBack()
  await phone.touch('Scheduled')
  await phone.sees('Tides for the ferry')
  await phone.lift()
})

test('the tab bar works with the keyboard, and Escape closes its menu', async ({ phone, page }) => {
  await phone.pair()
  const more = page.getByRole('tab', { name: /^More/ })
  await more.focus()
  await page.keyboard.press('Enter')
  await expect(page.getByRole('button', { name: 'Settings', exact: true })).toBeVisible()
  await page.keyboard.press('Escape')
  // The menu must leave the document, not just become invisible.
  await expect(page.getByTestId('tab-more-menu')).toHaveCount(0)
  await more.press('Enter')
  await page.getByRole('button', { name: 'Settings', exact: true }).press('Enter')
  await expect(page).toHaveURL(/\/settings$/)
})

test('the Chat tab returns to the last open chat, unless that chat was deleted', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.wasPaired()
  const id = await phone.openChat('lamp flicker')
  const chat = page.url()
  await phone.tap('More')
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await phone.tap('Chat')
  await expect(page).toHaveURL(chat)
  await phone.tap('More')
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.delete',
    threadId: id,
    commandId: crypto.randomUUID(),
  })
  // The computer handles the deletion first. Without this wait, the tap on "Chat" could come while
  // the chat still exists.
  await expect.poll(async () => (await desktop.threads()).some(thread => thread.id === id)).toBe(false)
  // A plain desktop reports the deletion one second late.
  await page.waitForTimeout(1500)
  await phone.tap('Chat')
  await expect(page.getByText('What should we build?')).toBeVisible()
})

test('the Chat tab does not return to a chat that was deleted before it could be sent', async ({
  phone,
  page,
}) => {
  let isOffline = false
  // The flag is read for each new connection. One that is already open isn't affected, which is
  // why the page is reloaded after the flag is set. The route is registered before pairing because
  // it applies only to sockets that are opened later.
  await page.routeWebSocket(/\/ws\?/, socket => (isOffline ? socket.close() : socket.connectToServer()))
  await phone.pair()
  await phone.seesWorkspace()
  isOffline = true
  await page.reload()
  await phone.say('Paint the boat')
  // The chat has an address of its own although no message could be sent. This is what the Chat
  // tab could wrongly return to.
  await expect(page).toHaveURL(/\/session\//)
  await phone.tap('Space')
  await expect(page).toHaveURL(/\/space$/)
  await phone.openDrawer()
  await page.getByRole('button', { name: /^Paint the boat/ }).click({ button: 'right' })
  await page.getByText('Delete', { exact: true }).click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect(page.getByRole('button', { name: /^Paint the boat/ })).toHaveCount(0)
  await page.keyboard.press('Escape')
  await phone.tap('Chat')
  await expect(page.getByText('What should we build?')).toBeVisible()
})

everywhere(
  'Back returns through the opened chats one by one, and skips the other pages',
  async ({ phone }) => {
    await phone.pair()
    await phone.seesWorkspace()
    await phone.openChat('Three eggs')
    await phone.say('Please delegate that')
    await phone.sees(/^finished/)
    await phone.tap('Check the fog horn')
    await phone.sees('Please run the tests for the fog horn.')
    await phone.tap('Add photos, files or apps')
    await phone.tap('Connectors')
    await phone.sees('GitHub')
    await phone.tap('Chat')
    await phone.sees('Chat options')
    await phone.tap('Space')
    await phone.sees(/^How the lamp is lit/)
    await phone.tap('Chat')
    await phone.sees('Please run the tests for the fog horn.')
    // The chats were opened in the order home, "Three eggs", fog horn. Connectors and Space came
    // in between or afterwards, but Back goes from the fog horn straight to "Three eggs", and then
    // home.
    await phone.tap('Back')
    await phone.sees('Please delegate that')
    await phone.tap('Back')
    await phone.sees(/^What should we build/)
  },
)

test('each tab keeps its state, and only the visible page is accessible', async ({ phone, page }) => {
  // Sets the two tabs before the app starts. The script runs again at every load, so the choice
  // would also survive a reload.
  await page.addInitScript(() => localStorage.setItem('tarn:tarn.mobile.tabs', '["projects","settings"]'))
  await phone.pair()
  const search = page.getByPlaceholder('Search projects')
  const home = page.getByText('What should we build?')
  await phone.tap('Projects')
  await search.fill('logb')
  await phone.tap('Chat')
  await expect(home).toBeVisible()
  await expect(page).toHaveURL(/:\d+\/$/)
  // A search by role skips elements that are hidden from accessibility tools. The count is
  // therefore 0 even if the field still exists in the page, and its text must be there again
  // below.
  await expect(page.getByRole('textbox', { name: 'Search projects' })).toHaveCount(0)
  await phone.tap('Projects')
  await expect(search).toHaveValue('logb')
  await expect(home).toBeHidden()

  // The router reorders its pages with each of the following taps.
  const appearance = page.getByText('Appearance', { exact: true })
  await phone.tap('Settings')
  // The position before scrolling. If it is 250, the wheel moves it to 150, and it must still be
  // 150 after a visit to another tab.
  const top = (await appearance.boundingBox())!.y
  await appearance.hover()
  await page.mouse.wheel(0, 100)
  await expect.poll(async () => (await appearance.boundingBox())!.y).toBe(top - 100)
  await phone.tap('Projects')
  await expect(search).toHaveValue('logb')
  await page.waitForTimeout(300)
  await phone.tap('Settings')
  await expect.poll(async () => (await appearance.boundingBox())!.y).toBe(top - 100)
  await phone.tap('Projects')
  await expect(search).toBeVisible()
  await page.waitForTimeout(300)

  // Two taps in quick succession: the second one comes before the app has handled the first.
  await page.evaluate(() => {
    const [chat, projects] = document.querySelectorAll<HTMLElement>('[role="tab"]')
    chat?.click()
    projects?.click()
  })
  await page.waitForTimeout(300)
  await expect(page).toHaveURL(/\/projects$/)
  await expect(search).toBeVisible()
  await page.goBack()
  await expect(home).toBeVisible()
  await expect(search).toBeHidden()
})

test('the highlight stays on the current tab after a double tap, and after a tap that the app ignores', async ({
  phone,
  page,
}) => {
  await phone.pair()
  await phone.seesWorkspace()
  // Finds the highlight by its place on the screen, not by any state of the app. It takes the
  // middle of the highlight, for example 140 if it reaches from 100 to 180, and returns the label
  // of the tab at this point, 31 pixels below the top of the bar. If no tab is there, the result
  // is undefined.
  const highlightedTab = () =>
    page.evaluate(() => {
      const bar = document.querySelector('[role="tablist"]')!
      const { left, right } = bar
        .parentElement!.querySelector(':scope > :first-child > *')!
        .getBoundingClientRect()
      return document
        .elementsFromPoint((left + right) / 2, bar.getBoundingClientRect().top + 31)
        .find(element => element.role === 'tab')?.ariaLabel
    })
  // Clicks at the centre with the real mouse. With `taps` set to 2, the browser gets a double
  // click.
  const tapAt = async (name: string, taps: number) => {
    const { x, y, width, height } = (await page.getByRole('tab', { name, exact: true }).boundingBox())!
    await page.mouse.click(x + width / 2, y + height / 2, { clickCount: taps, delay: 30 })
  }
  await expect.poll(highlightedTab).toBe('Chat')
  await tapAt('Space', 2)
  // Waits instead of polling, because a poll would end at the first correct value and miss a
  // highlight that jumps back later.
  await page.waitForTimeout(1000)
  expect(await highlightedTab()).toBe('Space')

  // After this event, the app ignores the next tap: the path below is still "/space". The
  // highlight must not move to "Chat" in that case either.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await page.waitForTimeout(300)
  await tapAt('Chat', 1)
  await page.waitForTimeout(1000)
  expect(new URL(page.url()).pathname).toBe('/space')
  expect(await highlightedTab()).toBe('Space')
})
