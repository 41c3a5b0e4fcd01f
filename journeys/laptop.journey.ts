// Tests the app on a laptop with a mouse and a real keyboard, where it should behave as users expect from other
// programs.
import { statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Locator, Page } from '@playwright/test'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { createSunsetPng } from '../packages/demo-desktop/src/samples/sunsetPng.ts'
import { expect, test } from './phone'

// The group for touchscreens at the end overrides only `hasTouch` and keeps this window size.
test.use({ hasTouch: false, viewport: { width: 1280, height: 800 } })

/**
 * Copies an image to the clipboard, as screenshot tools do. With `text`, the clipboard also contains text, as when
 * copying from a spreadsheet.
 */
async function copyImage(page: Page, text?: string): Promise<void> {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.evaluate(
    async ([picture, text]) => {
      // The picture travels as base64, because a value passed to `evaluate` has to be
      // serializable. The data address turns it back into a blob.
      const blob = await (await fetch(`data:image/png;base64,${picture}`)).blob()
      // Without a text, the spread adds nothing, and the clipboard holds only the picture.
      await navigator.clipboard.write([
        new ClipboardItem({ 'image/png': blob, ...(text && { 'text/plain': text }) }),
      ])
    },
    [createSunsetPng().toString('base64'), text] as const,
  )
  // The permissions serve only to fill the clipboard. The app has to handle the paste that follows
  // without them.
  await page.context().clearPermissions()
}

/** Drops files onto the page, as the system's file manager does. `names` are paths relative to this folder. */
async function dropFiles(page: Page, ...names: string[]): Promise<void> {
  // Uses the browser's own protocol, because events made by a script can't carry files from the
  // disk or trigger what the browser does with a drop. The events must come in the order of a real
  // drag. The point is to the right of the list of chats, over the open page.
  const session = await page.context().newCDPSession(page)
  // An absolute path passes through `resolve` unchanged, so tests can also drop a file from their
  // output folder.
  const files = names.map(name => path.resolve(import.meta.dirname, name))
  const data = { items: [], files, dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, x: 900, y: 200, data })
  await session.detach()
}

/** Returns all messages that the user has sent, from every chat. */
async function sentMessages(desktop: DemoDesktop): Promise<string[]> {
  const threads = await Promise.all((await desktop.threads()).map(({ id }) => desktop.thread(id)))
  // A thread that can't be read counts as having no messages.
  const messages = threads.flatMap(thread => thread?.messages ?? [])
  return messages.filter(({ role }) => role === 'user').map(({ text }) => text)
}

test('the user can type right after opening the app, send with Enter and keep typing, also in Chinese', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.start()
  await expect(phone.field).toBeVisible()
  // The page accepts typed text before its field has the focus.
  await expect(phone.field).not.toBeFocused()
  // Typed while the field has no focus, so the page itself must pass the characters on, including
  // the first one.
  await page.keyboard.type('Count the ships')
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/session/)
  await expect(phone.field).toBeFocused()

  const keyboard = await page.context().newCDPSession(page)
  // Leaves a composition open, as when typing Chinese by sound. The Enter that follows belongs to
  // the input method and must not send "dengta". `insertText` then puts the chosen characters in
  // its place.
  await keyboard.send('Input.imeSetComposition', { text: 'dengta', selectionStart: 6, selectionEnd: 6 })
  await page.keyboard.press('Enter')
  await keyboard.send('Input.insertText', { text: '灯塔' })
  await page.keyboard.press('Shift+Enter')
  await page.keyboard.type('and its keeper')
  await page.keyboard.press('Enter')
  // Typed right after sending, without a pause. The field must hold just this text, neither mixed
  // with the sent message nor emptied afterwards.
  await page.keyboard.type('The next one')
  await expect(phone.field).toHaveValue('The next one')
  await expect.poll(() => sentMessages(desktop)).toContain('灯塔\nand its keeper')
  // No polling is needed, because this message was sent before the one that has just been found.
  expect(await sentMessages(desktop)).toContain('Count the ships')

  await page.getByRole('button', { name: 'New chat', exact: true }).click()
  await expect(page).toHaveURL(/\/$/)
  await expect(phone.field).toBeFocused()
  await page.getByRole('button', { name: 'New chat in Logbook' }).click()
  await expect(phone.field).toBeFocused()
  // The third way to start a chat, through the menu of the project. After each way, the field must
  // have the focus without a click.
  await page.getByText('Logbook', { exact: true }).first().click({ button: 'right' })
  await page.getByRole('button', { name: 'New chat', exact: true }).last().click()
  await expect(phone.field).toBeFocused()
  await page.keyboard.type('Who keeps it')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  // Typed while the app moves from the home page to the new chat. The field there must continue
  // with this text, and the question mark is added after the address has changed.
  await page.keyboard.type(' and since when')
  await expect(page).toHaveURL(/session/)
  await page.keyboard.type('?')
  await expect(phone.field).toHaveValue(' and since when?')
})

test("Enter accepts the best suggestion, and sends the user's own answer to a question", async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.click()
  // Delays the answer by a second, so that the command is still running when Enter is pressed
  // again and the next message is typed.
  await desktop.injectFault('provider.compactThread', { kind: 'late', ms: 1000 })
  // No command has this name, but "/compact" is suggested for it. The first Enter only fills it
  // in, with a space after it, and the second one runs it.
  await page.keyboard.type('/context')
  await page.keyboard.press('Enter')
  await expect(phone.field).toHaveValue('/compact ')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await page.keyboard.type('ask me what @Ad')
  await phone.sees('Made room in the conversation')
  // The additional Enter must not have started the command a second time, and the text typed
  // meanwhile must still be in the field.
  expect(await desktop.receivedRequests('provider.compactThread')).toHaveLength(1)
  await page.keyboard.press('Enter')
  await page.keyboard.type('should do')
  await page.keyboard.press('Enter')
  await page.getByRole('radio', { name: 'Other' }).click()
  // No click into the field is needed, because choosing "Other" must move the focus there.
  await page.keyboard.type('Paint the tower')
  await expect(page.getByRole('button', { name: 'Send', exact: true })).toBeEnabled()
  await page.keyboard.press('Enter')
  await phone.seesNoMore('Type your answer')
  await expect.poll(() => sentMessages(desktop)).toContain('ask me what @Ada should do')
})

test('arrow keys select a suggestion, and Escape keeps the typed text, as does Enter if no suggestion has that name', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.click()
  // This suggestion is found only by the name of its folder.
  await page.keyboard.type('I was @home')
  await phone.sees('@Night log')
  await page.keyboard.press('Enter')
  await expect.poll(() => sentMessages(desktop)).toContain('I was @home')

  await page.keyboard.type('mail @Ad')
  await phone.sees('@Ada')
  await page.keyboard.press('Escape')
  await phone.seesNoMore('@Ada')
  await page.keyboard.press('Enter')
  await expect.poll(() => sentMessages(desktop)).toContain('mail @Ad')

  await page.keyboard.type('/c')
  await page.keyboard.press('ArrowDown')
  const highlightedRow = page.getByTestId('slash-command-clear')
  // The focus stays in the field while the arrow keys move through the list, so screen readers
  // learn the selected row from this attribute. It must hold the id of that very row.
  await expect(phone.field).toHaveAttribute(
    'aria-activedescendant',
    (await highlightedRow.getAttribute('id'))!,
  )
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/$/)
  // Both commands match "/c". An empty list shows that Enter ran the selected one and not the
  // other.
  expect(await desktop.receivedRequests('provider.compactThread')).toEqual([])
})

test("the composer doesn't take the focus from users who navigate by keyboard or type elsewhere", async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.click()
  await page.keyboard.type('@Ad')
  await page.getByRole('button', { name: /^Ada/ }).last().waitFor()
  await page.keyboard.press('Enter')
  const file = page.getByRole('link', { name: 'src/dimmer.ts' })
  await file.focus()
  await page.keyboard.press('Enter')
  await page.waitForURL('**/file?**')
  await page.goBack()
  // The link was opened by keyboard, so going back must return the focus to it and not to the
  // message field.
  await expect(file).toBeFocused()
  const start = page.getByRole('button', { name: 'New chat', exact: true })
  await start.focus()
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/$/)
  // Moving the mouse alone must not count as a switch to the mouse, which would let the field take
  // the focus.
  await page.mouse.move(900, 300)
  await page.keyboard.press('Tab')
  await expect(phone.field).not.toBeFocused()
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  const search = page.getByPlaceholder('Search chats and history')
  await page.mouse.move(900, 400)
  // The search field is in use, so the typed text must stay there, although the mouse is over the
  // page with the message field.
  await page.keyboard.type('lamp')
  await expect(search).toHaveValue('lamp')
})

test('the menu of the tab bar closes when a chat is selected in the list beside it', async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  const home = page.url()
  const menu = page.getByTestId('tab-more-menu')
  // The second time, the chat is already open.
  for (const _ of ['open', 'stay']) {
    await page.getByRole('tab', { name: 'More' }).click()
    await expect(menu).toBeVisible()
    await page.getByRole('button', { name: /^Why does the lamp flicker/ }).click()
    await expect(page).toHaveURL(/thread-welcome$/)
    await expect(menu).toHaveCount(0)
  }
  // A single step back must lead home, although the chat was selected twice. The second selection
  // may therefore add nothing to the history.
  await page.goBack()
  await expect(page).toHaveURL(home)
})

test('pasted and dropped files are attached to the message in the open chat', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.start()
  // The home page stays mounted behind the chat, and has a message field of its own.
  await page.getByRole('button', { name: /lamp flicker/ }).click()
  await expect(page).toHaveURL(/thread-/)
  await copyImage(page)
  await page.keyboard.press('ControlOrMeta+V')
  await phone.sees('Remove Pasted image.png')
  // Drops a file together with a folder, since "../journeys" leads to this folder itself. The file
  // is attached, and the folder causes the message.
  await dropFiles(page, 'README.md', '../journeys')
  await phone.sees('You can attach files, but not folders.')
  await phone.tap('OK')
  await phone.seesNoMore('OK')
  await page.keyboard.type('What are these?')
  await phone.send()
  // Finds the message by its text in any chat. The result is undefined until the message has
  // arrived, so the caller polls.
  const readSentAttachments = async () => {
    const threads = await Promise.all((await desktop.threads()).map(({ id }) => desktop.thread(id)))
    const messages = threads.flatMap(thread => thread?.messages ?? [])
    return messages.find(({ text }) => text === 'What are these?')?.attachments
  }
  // Compares the number and order of the attachments as well, so a folder attached as a third one
  // would fail here.
  await expect.poll(readSentAttachments).toMatchObject([
    { name: 'Pasted image.png', mimeType: 'image/png' },
    { name: 'README.md', sizeBytes: statSync(`${import.meta.dirname}/README.md`).size },
  ])
  await page.goBack()
  await expect(page).toHaveURL(/\/$/)
  // The home page has a field of its own, and the files must not have been added there too.
  await phone.seesNoMore(/^Remove /)
})

test('text that is typed while the files of a first message are being prepared belongs to the next message', async ({
  phone,
}, info) => {
  const { page } = phone
  const log = info.outputPath('log.bin')
  // Nine million bytes on a processor slowed down four times take long enough to prepare that the
  // next text is typed meanwhile.
  writeFileSync(log, new Uint8Array(9_000_000))
  await phone.wasPaired()
  await phone.start()
  await expect(phone.field).toBeVisible()
  const cpuSession = await page.context().newCDPSession(page)
  await cpuSession.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await dropFiles(page, log)
  await page.keyboard.type('What is this?')
  await page.keyboard.press('Enter')
  // 17 characters at 30 milliseconds each take about half a second, so the typing is spread over
  // the preparation instead of arriving at once.
  await page.keyboard.type('And who wrote it?', { delay: 30 })
  // Ending the session also ends the slowdown.
  await cpuSession.detach()
  await expect(page).toHaveURL(/session/)
  await expect(phone.field).toHaveValue('And who wrote it?')
  await page.getByRole('button', { name: 'New chat', exact: true }).click()
  await expect(page).toHaveURL(/\/$/)
  // The text moved to the new chat and must not remain as a draft on the home page.
  await expect(phone.field).toHaveValue('')
})

test('the next message still calls its app if it was started before the first message opened the new chat', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.start()
  await expect(phone.field).toBeVisible()
  await page.evaluate(() => {
    const { fetch } = window
    const canReadFiles = new Promise(resolve => addEventListener('canReadFiles', resolve))
    // Holds back only the reading of attached files and passes other requests on at once. The
    // first message thus stays in preparation until the test sends the event, however fast the
    // machine is.
    window.fetch = async (...request) => {
      if (String(request[0]).startsWith('blob:')) await canReadFiles
      return fetch(...request)
    }
  })
  await dropFiles(page, 'README.md')
  await page.keyboard.type('What is this?')
  await page.keyboard.press('Enter')
  await page.keyboard.type(' @GitH')
  await phone.sees('GitHub')
  // Accepts the suggestion while the first message is still waiting, so the mention belongs to a
  // draft that has yet to move to the new chat.
  await page.keyboard.press('Enter')
  await page.keyboard.type('what is open?')
  await page.evaluate(() => dispatchEvent(new Event('canReadFiles')))
  await expect(page).toHaveURL(/session/)
  await expect(phone.field).toHaveValue('@GitHub what is open?')
  await phone.send()
  await expect
    .poll(async () => {
      const threads = await Promise.all((await desktop.threads()).map(({ id }) => desktop.thread(id)))
      const messages = threads.flatMap(thread => thread?.messages ?? [])
      // The text alone would look right even if the link to the app had been lost in the move, so
      // the mention itself is checked.
      return messages.find(({ text }) => text === '@GitHub what is open?')?.mentions
    })
    .toEqual([{ name: 'github', path: 'connector://tarn_apps' }])
})

test("content for another field isn't attached, and a dropped file never replaces the app", async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.click()
  await copyImage(page, 'High\tLow')
  await page.keyboard.press('ControlOrMeta+V')
  // The clipboard holds a picture and a text, as from a spreadsheet. The text has to win, with its
  // tab kept.
  await expect(phone.field).toHaveValue('High\tLow')

  await copyImage(page)
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  await expect(page.getByPlaceholder('Search chats and history')).toBeFocused()
  // The search field has the focus, so the picture isn't meant for the chat behind it.
  await page.keyboard.press('ControlOrMeta+V')

  await phone.tap('Add photos, files or apps')
  await phone.sees('Add to chat')
  await page.keyboard.press('ControlOrMeta+V')
  await dropFiles(page, 'README.md')
  // `dispatchEvent` returns false if a listener called `preventDefault`. Without that call, the
  // browser would open the dropped file in place of the app.
  const isOpenedByBrowser = await page.evaluate(() => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File(['High'], 'tide.txt'))
    return document.body.dispatchEvent(
      new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }),
    )
  })
  expect(isOpenedByBrowser).toBe(false)
  await page.keyboard.press('Escape')
  await phone.seesNoMore('Add to chat')
  // If one of the earlier files had been attached, it would also be listed.
  await dropFiles(page, 'phone.ts')
  await phone.sees('Remove phone.ts')
  await expect(page.getByLabel(/^Remove /)).toHaveCount(1)
})

test('a page written by an agent can handle dropped files, and otherwise stays unchanged', async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  // The agent's page is in a frame inside another frame, so the paragraph is reached through both.
  const dropped = page.frameLocator('iframe').frameLocator('iframe').locator('p')
  const dropScript = `addEventListener('drop', ({ dataTransfer }) => {
    document.querySelector('p').textContent = dataTransfer.files[0].name
  })`
  for (const [script, expectedText] of [
    [dropScript, 'phone.ts'],
    ['', 'Drop your tide table'],
  ]) {
    // The first script shows the name of the dropped file. With the empty one, nobody handles the
    // drop, and the page must keep its text.
    const content = `<p>Drop your tide table</p><script>${script}</script>`
    const response = await desktop.request('pages.mutate', {
      op: 'create',
      requestId: `tides ${expectedText}`,
      title: 'Tides',
      kind: 'app',
      content,
    })
    await phone.open(`/space/${(response as { page: { id: string } }).page.id}?kind=app`)
    await expect(dropped).toHaveText('Drop your tide table')
    await dropFiles(page, 'phone.ts')
    await expect(dropped).toHaveText(expectedText!)
    // A file opened by the browser could also appear in a new tab, which the text in the frame
    // wouldn't reveal.
    expect(page.context().pages()).toHaveLength(1)
  }
})

/**
 * Selects text by dragging from the start of one element to the end of another. First holds the mouse button as long as
 * a long press, which opens a menu only for touches.
 */
async function selectByDragging(page: Page, from: Locator, to: Locator) {
  const LONG_PRESS_MS = 700
  const [first, last] = [(await from.boundingBox())!, (await to.boundingBox())!]
  // Starts just inside the upper left corner, in the first line, and ends just inside the lower
  // right corner, in the last one. For a box from 100 to 400, the drag ends at 399. The
  // intermediate steps produce the movements from which the browser extends the selection.
  await page.mouse.move(first.x + 1, first.y + 10)
  await page.mouse.down()
  await page.waitForTimeout(LONG_PRESS_MS)
  await page.mouse.move(last.x + last.width - 1, last.y + last.height - 6, { steps: 20 })
  await page.mouse.up()
}

test('a reply can be selected by dragging, and is copied as it is displayed', async ({
  phone,
  desktop,
  page,
}) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  const readClipboard = () => page.evaluate(() => navigator.clipboard.readText())
  const readSelection = () => page.evaluate(() => String(getSelection()).trim())
  await phone.wasPaired()
  const id = await phone.openChat('lamp flicker')
  // The two texts differ only in "reads" and "read", which is enough to tell the remark before the
  // change from the final reply.
  const between = page.getByText('The dimmer reads the clock in UTC')
  const reply = page.getByText('The dimmer read the clock in UTC')
  const file = page.getByRole('link', { name: 'src/dimmer.ts' })
  await expect(file).toBeVisible()
  const address = page.url()

  await selectByDragging(page, between, reply)
  await page.keyboard.press('ControlOrMeta+c')
  const copiedText = await readClipboard()
  expect(copiedText.split('\n')[0]).toBe(
    'The dimmer reads the clock in UTC and the sunset table is in local time. Let me put that right.',
  )
  expect(copiedText.split('\n').at(-1)).toMatch(/^The dimmer read .* the change is in src\/dimmer\.ts\.$/)

  // The same menu item copies different things: the Markdown source if nothing is selected,
  // otherwise the selected text as displayed.
  const copyByMenu = async () => {
    await reply.click({ button: 'right', position: { x: 50, y: 10 } })
    await page.getByRole('button', { name: 'Copy', exact: true }).click()
    await expect(page.getByRole('dialog')).toHaveCount(0)
    return readClipboard()
  }
  const userMessage = page.getByText('The lamp flickers after sunset')
  // A click elsewhere removes the selection left by the drag, so that the menu copies the source
  // with its asterisks and backticks.
  await userMessage.click()
  expect(await copyByMenu()).toContain('**local time**; the change is in `src/dimmer.ts`.')
  // A triple click selects the paragraph, so this time the copy contains no Markdown characters.
  await reply.click({ clickCount: 3 })
  expect(await copyByMenu()).toMatch(/^The dimmer read .* the change is in src\/dimmer\.ts\.\s*$/)

  // Clear the selection first. Otherwise, the selected text itself would be dragged.
  await userMessage.click()
  const name = (await file.boundingBox())!
  await page.mouse.move(name.x + 4, name.y + 8)
  await page.mouse.down()
  await page.mouse.move(name.x + name.width - 4, name.y + 8, { steps: 10 })
  await page.mouse.up()
  await page.keyboard.press('ControlOrMeta+c')
  expect(await readClipboard()).toBe('src/dimmer.ts')
  // Dragging across a link selects its text and must not open it. Only the plain click below does.
  expect(page.url()).toBe(address)
  await file.click()
  await page.waitForURL('**/file?**')
  const lines = [page.getByText(/^import .* from/), page.getByText(/^export const dawn/)] as const
  // Wait until the page has finished sliding in.
  await lines[1].click()
  await selectByDragging(page, ...lines)
  await page.keyboard.press('ControlOrMeta+c')
  expect(await readClipboard()).toMatch(/^import .*\s+export const dawn = 6$/)

  await page.goBack()
  await phone.say('Tell me slowly')
  const title = page.getByText('Night 1', { exact: true })
  await expect(page.getByText(/^At the harbour wall/)).toBeVisible()
  // Wait until the new words have faded in.
  await page.waitForTimeout(500)
  // Selects a word while the reply is still being written. The words that follow must not replace
  // the element that holds the selection.
  await title.dblclick({ position: { x: 10, y: 10 } })
  expect(await readSelection()).toBe('Night')
  await desktop.untilIdle(id)
  // The copy button appears with the finished reply. Checking once more after that shows that this
  // last change kept the selection too.
  await expect(page.getByRole('button', { name: 'Copy response' })).toBeVisible()
  expect(await readSelection()).toBe('Night')
  await page.context().clearPermissions()
})

test('an image can be saved as a file, and Escape first ends the selection of an area, then closes the image', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const id = await phone.openChat('lamp flicker')
  await phone.say('Draw a picture')
  await desktop.untilReceived('Draw a picture')
  await desktop.untilIdle(id)
  await page.getByRole('button', { name: /^sunset-\w+\.png/ }).click()
  // Simulates a laptop that can share files. Its share sheet can't save them, so "Save" must not use it.
  await page.evaluate(() => Object.assign(navigator, { canShare: () => true, share: async () => {} }))
  // Starts listening before the tap, because the download could begin before a later listener
  // exists.
  const saving = page.waitForEvent('download')
  await phone.tap('Save')
  expect((await saving).suggestedFilename()).toMatch(/^sunset-/)
  await phone.tap('Select area')
  await phone.sees('Done')
  await page.keyboard.press('Escape')
  await phone.sees('Select area')
  // Puts the focus into a text field, where Escape must still close the image and lead back to the
  // chat.
  await page.getByLabel('Describe what to change…').click()
  await page.keyboard.press('Escape')
  await page.waitForURL(`**/session/${id}`)
})

test.describe('on a touchscreen', () => {
  test.use({ hasTouch: true })

  test('Enter adds a line, sending a message closes the keyboard, and a double tap selects no text', async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.start()
    await phone.field.waitFor()
    // On a touchscreen, text typed before the field is tapped must be ignored. Otherwise, it would
    // be part of the message that is compared below.
    await page.keyboard.type('nobody hears this')
    await phone.field.tap()
    await page.keyboard.type('Count')
    await page.keyboard.press('Enter')
    await page.keyboard.type('the ships')
    await phone.send()
    await expect(page).toHaveURL(/session/)
    await expect.poll(() => sentMessages(desktop)).toContain('Count\nthe ships')
    await expect(phone.field).toBeVisible()
    // Without the focus, the phone's keyboard closes and leaves room for the reply.
    await expect(phone.field).not.toBeFocused()
    await page.getByTestId('transcript').getByText('the ships').dblclick()
    expect(await page.evaluate(() => String(getSelection()))).toBe('')
  })
})
