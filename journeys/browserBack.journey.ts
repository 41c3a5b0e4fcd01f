// Tests that the browser's Back button closes the topmost menu, sheet or dialog, and leaves the page only if nothing is
// open.
import { onPhones } from './everywhere'
import { expect, simulateSafariCompositionEnd, test } from './phone'

test('Back closes a menu and the drawer before it leaves the page', async ({ phone, page }) => {
  await phone.pair()
  const home = page.url()
  await phone.openChat('lamp flicker')
  const chat = page.url()
  // Without this check, a Back that closes the menu by leaving the chat would go unnoticed.
  const expectStillInChat = () => expect(page).toHaveURL(chat)

  await phone.tap('Chat options')
  await phone.sees('Recap')
  await page.goBack()
  await phone.seesNoMore('Recap')
  await expectStillInChat()

  // In a sheet with several pages, Back leads to the previous page of the sheet.
  await phone.field.click()
  // Model opens the first page of the sheet and Permissions a second one in its place. The first
  // Back therefore has to bring "Choose model" back, and the second closes the sheet without
  // leaving the chat.
  await page.getByRole('button', { name: /^Model: / }).click()
  await page.getByRole('button', { name: /^Permissions: / }).click()
  await phone.seesNoMore('Choose model')
  await page.goBack()
  await phone.sees('Choose model')
  await page.goBack()
  await phone.seesNoMore('Choose model')
  await expectStillInChat()

  // A menu that was closed with Escape doesn't need an extra press of Back later.
  await phone.tap('Chat options')
  await phone.sees('Recap')
  await page.keyboard.press('Escape')
  await phone.seesNoMore('Recap')

  // A single press must lead home, although three menus or sheets were opened in this chat before.
  await page.goBack()
  await expect(page).toHaveURL(home)
  await phone.openDrawer()
  await phone.sees('Two hundred nights')
  await page.goBack()
  await expect(page).toHaveURL(home)
  await phone.seesNoMore('Close sidebar')
})

test('Back asks before it discards a form, and the menu that led to the form adds no history entry', async ({
  phone,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/settings')
  const settings = page.url()
  await phone.open('/automations')
  await phone.tap('Templates')
  await phone.tap('System health check')
  await phone.fill('Name', 'Read the gauge')
  // The form has to treat the first Back after this simulated end of text input like any other, so
  // the question must appear at once.
  await simulateSafariCompositionEnd(page.getByLabel('Name', { exact: true }))
  await page.goBack()
  await phone.sees('Discard your changes?')
  // With the question open, Back only takes the question away. The form keeps its value, so the
  // third Back has to ask once more before Discard can be tapped.
  await page.goBack()
  await phone.seesNoMore('Discard your changes?')
  await expect(page.getByLabel('Name', { exact: true })).toHaveValue('Read the gauge')
  await page.goBack()
  await phone.tap('Discard')
  await phone.seesNoMore('Read the gauge')
  await expect(page).toHaveURL(/\/automations$/)
  // The menu and the form were opened on top of the automations page. One press leads to the
  // settings only if both have given up their history entries.
  await page.goBack()
  await expect(page).toHaveURL(settings)
})

test('Back asks as soon as the first letter is typed, even if the display is slow', async ({
  phone,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/automations')
  await phone.tap('Templates')
  await phone.tap('System health check')
  await phone.sees('New scheduled task')
  const field = page.getByLabel('Name', { exact: true })
  await field.evaluate(input => {
    // From here on no animation frame is ever delivered to the page. Whatever the app needs in
    // order to ask must therefore happen while it handles the input itself, not in a later frame.
    window.requestAnimationFrame = () => 0
    ;(input as HTMLInputElement).focus()
    // Typing and going back run in the same synchronous block, so no timer of the app can run
    // between the two calls.
    document.execCommand('insertText', false, 'R')
    window.history.back()
  })
  // The dialog is only attached, not visible: it can't slide in without animation frames.
  await expect(page.getByText('Discard your changes?')).toBeAttached()
})

test('Back leads to the previous step when creating a Tarnbot, and asks before it discards a form on a page', async ({
  phone,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/tarnbots')
  const tarnbots = page.url()
  await phone.open('/tarnbot-new?skipIntro=1')
  await phone.fill('Name', 'Keeper')
  await phone.tap('Next')
  await phone.sees('What should it help you with most?')
  // Back on the second step returns to the first without a question, and the name entered there
  // must still be filled in.
  await page.goBack()
  await expect(page.getByLabel('Name', { exact: true })).toHaveValue('Keeper')
  // Unlike Back, the Close button leaves all steps at once, so it asks first. Cancel keeps the
  // name, and Discard leads to the page from which the creation was started.
  await phone.tap('Close')
  await phone.tap('Cancel')
  await expect(page.getByLabel('Name', { exact: true })).toHaveValue('Keeper')
  await phone.tap('Close')
  await phone.tap('Discard')
  await expect(page).toHaveURL(tarnbots)

  await phone.open('/automations/edit')
  await phone.fill('Name', 'Read the gauge')
  await phone.tap('Repeats')
  await phone.tap('Weekdays')
  // A choice was made under Repeats just before. Back must neither reopen that choice nor leave
  // the page, but ask about the form, which Cancel then keeps.
  await page.goBack()
  await phone.tap('Cancel')
  await expect(page.getByLabel('Name', { exact: true })).toHaveValue('Read the gauge')
  await phone.tap('Back')
  await phone.tap('Discard')
  // The $ matters: /automations/edit doesn't match, so this passes only once the page with the
  // form has been left.
  await expect(page).toHaveURL(/automations$/)

  await phone.open('/apps/item?id=app:harbour_watch')
  await phone.fill('API key', 'lamp-key-1')
  await page.goBack()
  await phone.tap('Cancel')
  await expect(page.getByLabel('API key', { exact: true })).toHaveValue('lamp-key-1')
  // The Escape key does the same as Back, even in a text field, unless it ends the input of a Chinese word.
  await page.getByLabel('API key', { exact: true }).focus()
  await simulateSafariCompositionEnd(page.getByLabel('API key', { exact: true }))
  // A check for no dialog would pass at once, even if one were about to open. The pause gives a
  // wrongly opened question time to appear.
  await page.waitForTimeout(500)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await page.keyboard.press('Escape')
  await phone.tap('Cancel')
  await phone.tap('Connect')
  await phone.sees('Connected')
  // Once the key has been submitted, nothing is left to discard, so Close leaves without asking.
  await phone.tap('Close')
  await expect(page).toHaveURL(/apps$/)
})

test('Back closes an open folder of the Space before it leaves the Space', async ({ phone, page }) => {
  await phone.pair()
  const home = page.url()
  await phone.tap('Space')
  await phone.tap(/^Harbour, /)
  await phone.openDrawer()
  await phone.sees('Two hundred nights')
  // Escape must close only the drawer. The folder underneath stays open, as the next tap on one of
  // its entries shows.
  await page.keyboard.press('Escape')
  await phone.seesNoMore('Close sidebar')
  await phone.tap(/^灯塔手册, /)
  await phone.sees('每晚')
  // Three presses undo three levels: from the opened entry to the Harbour folder, from there to
  // the top of the Space, and from there home.
  await page.goBack()
  await phone.sees('Back to Space')
  await page.goBack()
  await phone.sees('How the lamp is lit')
  await phone.seesNoMore('Back to Space')
  await page.goBack()
  await expect(page).toHaveURL(home)

  // Leaving a folder through the tab bar doesn't require an extra press of Back later.
  await phone.tap('Space')
  await phone.tap(/^Harbour, /)
  await phone.tap('Computer')
  await expect(page).toHaveURL(/computer$/)
  // Back leads from Computer straight home, so neither the folder nor the Space itself may remain
  // in the history.
  await page.goBack()
  await expect(page).toHaveURL(home)
})

test('Back and the close button lead to the previous chat, even after menus were open and in browsers without the Navigation API', async ({
  phone,
  page,
}) => {
  // In a window this wide, the test can tap other chats and Settings without opening a drawer
  // first.
  await page.setViewportSize({ width: 1024, height: 768 })
  await phone.wasPaired()
  // Opens a menu and closes it with Escape, so that the address stays the same but the history has
  // been touched. Waiting until the dialog is gone keeps it from covering the next click.
  const openAndClose = async (name: string, button?: 'right') => {
    await page.getByRole('button', { name, exact: true }).click({ button })
    await expect(page.getByRole('dialog')).toBeVisible()
    await page.keyboard.press('Escape')
    await expect(page.getByRole('dialog')).toHaveCount(0)
  }
  const choose = (title: RegExp) => page.getByRole('button', { name: title }).click()
  await phone.openChat('tide table')
  await openAndClose('Chat options')
  await choose(/^Why does the lamp flicker/)
  await expect(page).toHaveURL(/thread-welcome$/)
  await phone.tap('Settings')
  await openAndClose('Navigation bar')
  await choose(/^Three eggs/)
  await expect(page).toHaveURL(/thread-eggs$/)
  // The way was tide table, lamp flicker, Settings, eggs. Back goes from eggs to lamp flicker,
  // because the chat has taken the place of Settings.
  await page.goBack()
  await expect(page).toHaveURL(/thread-welcome$/)

  await page.getByRole('link', { name: 'src/dimmer.ts' }).click()
  await phone.sees('dimmer.ts')
  await openAndClose('Lighthouse', 'right')
  // Only recent browsers have the Navigation API.
  await page.addInitScript(() => Object.defineProperty(window, 'navigation', { value: undefined }))
  // The init script takes effect only when a page loads. The reload also drops everything the app
  // held in variables, so Close must find the chat from what outlasts a reload.
  await page.reload()
  await phone.tap('Close')
  await expect(page).toHaveURL(/session\/thread-welcome$/)
})

test('after a reload, Back still leads to chats that have replaced another page', async ({ phone, page }) => {
  await phone.pair()
  const home = page.url()
  // Waits for the new address and for the drawer to be gone, so that the next tap or swipe reaches
  // the page and not the closing drawer.
  const choose = async (name: string | RegExp, address: RegExp) => {
    await phone.tap(name)
    await expect(page).toHaveURL(address)
    await phone.seesNoMore('Close sidebar')
  }
  await phone.tap('Space')
  await phone.sees(/^How the lamp is lit/)
  await phone.openDrawer()
  await choose(/^Three eggs/, /thread-eggs$/)
  // Moves 240 pixels to the right and only 20 down, which opens the drawer: Settings is tapped
  // next without a call of openDrawer.
  await phone.swipe([60, 500], [300, 520])
  await choose('Settings', /settings$/)
  await phone.tap('Space')
  await phone.sees(/^How the lamp is lit/)
  await phone.openDrawer()
  await choose(/^Why does the lamp flicker/, /thread-welcome$/)
  await page.getByRole('link', { name: 'src/dimmer.ts' }).click()
  await phone.sees('dimmer.ts')

  await page.reload()
  await phone.tap('Close')
  await expect(page).toHaveURL(/session\/thread-welcome$/)
  await page.reload()
  // The Space and Settings were each replaced by the chat chosen from the drawer, so the history
  // is home, eggs, lamp flicker. Two presses lead home, even after two reloads.
  await page.goBack()
  await expect(page).toHaveURL(/thread-eggs$/)
  await page.goBack()
  await expect(page).toHaveURL(home)
})

test('in a tab that Chrome has restored, the close button of a file leads to its chat', async ({
  phone,
  page,
}) => {
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await page.getByRole('link', { name: 'src/dimmer.ts' }).click()
  await phone.sees('dimmer.ts')
  // After a restart, Chrome rejects the keys of older history entries.
  await page.addInitScript(() => {
    const { navigation } = window as unknown as { navigation: object }
    const refuse = () => ({ committed: Promise.reject(new DOMException('Invalid key', 'InvalidStateError')) })
    // The assigned property hides the browser's own method of the same name, so every jump to a
    // key fails and Close has to reach the chat in another way.
    Object.assign(navigation, { traverseTo: refuse })
  })
  await page.reload()
  await phone.tap('Close')
  await expect(page).toHaveURL(/session\/thread-welcome$/)
})

test("history entries of an app in the Space don't require extra presses of Back after leaving the app", async ({
  phone,
  page,
}) => {
  await phone.pair()
  const home = page.url()
  await phone.tap('Space')
  await phone.tap(/^Ship counter/)
  const app = page.frameLocator('iframe').frameLocator('iframe')
  await app.getByRole('button').first().waitFor()
  // Both calls add an entry to the history that the tab shares with its frames, although the
  // address of the app itself doesn't change.
  await app.locator('body').evaluate(() => {
    for (const tab of ['#ships', '#tides']) history.pushState(null, '', tab)
  })
  await phone.tap('Back')
  await expect(page).toHaveURL(/space$/)
  await phone.openDrawer()
  await phone.sees('Two hundred nights')
  // The first press closes the drawer and the second leads home. Entries left over from #ships and
  // #tides would take up presses in between.
  await page.goBack()
  await phone.seesNoMore('Close sidebar')
  await page.goBack()
  await expect(page).toHaveURL(home)
})

onPhones(
  "the phone's back button closes a folder, a form, a step of creating a Tarnbot and a page of its model settings",
  async ({ phone }) => {
    await phone.pair()
    // This presses the button of the phone through the app, not the browser's Back as in the tests
    // above.
    const pressBack = () => phone.app.pressBack()
    await phone.open('/space')
    await phone.tap(/^Harbour, /)
    await phone.sees('Back to Space')
    pressBack()
    await phone.seesNoMore('Back to Space')
    await phone.sees(/^How the lamp is lit, /)

    await phone.open('/automations/edit')
    await phone.fill('Name', 'Read the gauge')
    pressBack()
    await phone.tap('Discard')
    await phone.seesNoMore('Read the gauge')

    await phone.open('/tarnbot-new?skipIntro=1')
    // No name was entered, so the way back to the first step is checked here without any text to
    // keep.
    await phone.tap('Next')
    await phone.sees('What should it help you with most?')
    pressBack()
    await phone.sees('Give it a name')

    await phone.open('/tarnbot-profile/tarnbot-ada/model')
    await phone.tap(/^Agent/)
    // "Models" stands only on the first page of these settings. Its absence shows that the Agent
    // page is open, and its return that Back went up one page instead of leaving.
    await phone.seesNoMore('Models')
    pressBack()
    await phone.sees('Models')
  },
  ['android'],
)
