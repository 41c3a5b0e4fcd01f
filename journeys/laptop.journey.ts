// At a laptop, with a mouse and a real keyboard: what people do there without thinking does here what it does elsewhere.
import { statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Locator, Page } from '@playwright/test'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { createSunsetPng } from '../packages/demo-desktop/src/samples/pictures.ts'
import { expect, test } from './phone'

test.use({ hasTouch: false, viewport: { width: 1280, height: 800 } })

/** Leaves a picture on the clipboard, as a program for screenshots does; with a text, as one for tables does. */
async function copyImage(page: Page, text?: string): Promise<void> {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.evaluate(
    async ([picture, text]) => {
      const blob = await (await fetch(`data:image/png;base64,${picture}`)).blob()
      await navigator.clipboard.write([
        new ClipboardItem({ 'image/png': blob, ...(text && { 'text/plain': text }) }),
      ])
    },
    [createSunsetPng().toString('base64'), text] as const,
  )
  await page.context().clearPermissions()
}

/** Named from this folder on, dropped as the system's file manager does it. */
async function dropFiles(page: Page, ...names: string[]): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const files = names.map(name => path.resolve(import.meta.dirname, name))
  const data = { items: [], files, dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, x: 900, y: 200, data })
  await session.detach()
}

/** All that was said in any chat, oldest first. */
async function sentMessages(desktop: DemoDesktop): Promise<string[]> {
  const threads = await Promise.all((await desktop.threads()).map(({ id }) => desktop.thread(id)))
  const messages = threads.flatMap(thread => thread?.messages ?? [])
  return messages.filter(({ role }) => role === 'user').map(({ text }) => text)
}

test('whoever comes to the app types, sends with Enter and types on, also in Chinese', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.start()
  await expect(phone.field).toBeVisible()
  // The page is heard before its field.
  await expect(phone.field).not.toBeFocused()
  await page.keyboard.type('Count the ships')
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/session/)
  await expect(phone.field).toBeFocused()

  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', { text: 'dengta', selectionStart: 6, selectionEnd: 6 })
  await page.keyboard.press('Enter')
  await keyboard.send('Input.insertText', { text: '灯塔' })
  await page.keyboard.press('Shift+Enter')
  await page.keyboard.type('and its keeper')
  await page.keyboard.press('Enter')
  await page.keyboard.type('The next one')
  await expect(phone.field).toHaveValue('The next one')
  await expect.poll(() => sentMessages(desktop)).toContain('灯塔\nand its keeper')
  expect(await sentMessages(desktop)).toContain('Count the ships')

  await page.getByRole('button', { name: 'New chat', exact: true }).click()
  await expect(page).toHaveURL(/\/$/)
  await expect(phone.field).toBeFocused()
  await page.getByRole('button', { name: 'New chat in Logbook' }).click()
  await expect(phone.field).toBeFocused()
  await page.getByText('Logbook', { exact: true }).first().click({ button: 'right' })
  await page.getByRole('button', { name: 'New chat', exact: true }).last().click()
  await expect(phone.field).toBeFocused()
  await page.keyboard.type('Who keeps it')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.keyboard.type(' and since when')
  await expect(page).toHaveURL(/session/)
  await page.keyboard.type('?')
  await expect(phone.field).toHaveValue(' and since when?')
})

test('Enter takes the best row of an open list, and presses the button under an answer in one’s own words', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.click()
  await desktop.injectFault('provider.compactThread', { kind: 'late', ms: 1000 })
  await page.keyboard.type('/context')
  await page.keyboard.press('Enter')
  await expect(phone.field).toHaveValue('/compact ')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await page.keyboard.type('ask me what @Ad')
  await phone.sees('Made room in the conversation')
  expect(await desktop.receivedRequests('provider.compactThread')).toHaveLength(1)
  await page.keyboard.press('Enter')
  await page.keyboard.type('should do')
  await page.keyboard.press('Enter')
  await page.getByRole('radio', { name: 'Other' }).click()
  await page.keyboard.type('Paint the tower')
  await expect(page.getByRole('button', { name: 'Send', exact: true })).toBeEnabled()
  await page.keyboard.press('Enter')
  await phone.seesNoMore('Type your answer')
  await expect.poll(() => sentMessages(desktop)).toContain('ask me what @Ada should do')
})

test('in an open list the arrows choose, Escape leaves the words, and so does Enter where no row is called so', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.click()
  // Found by the folder that it lies in.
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
  await expect(phone.field).toHaveAttribute(
    'aria-activedescendant',
    (await highlightedRow.getAttribute('id'))!,
  )
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/$/)
  expect(await desktop.receivedRequests('provider.compactThread')).toEqual([])
})

test('the focus stays with whoever goes through the page with the keys, or types elsewhere', async ({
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
  await expect(file).toBeFocused()
  const start = page.getByRole('button', { name: 'New chat', exact: true })
  await start.focus()
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/$/)
  await page.mouse.move(900, 300)
  await page.keyboard.press('Tab')
  await expect(phone.field).not.toBeFocused()
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  const search = page.getByPlaceholder('Search chats and history')
  await page.mouse.move(900, 400)
  await page.keyboard.type('lamp')
  await expect(search).toHaveValue('lamp')
})

test('the tab bar’s menu makes way for what is chosen from the list beside it', async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  const home = page.url()
  const menu = page.getByTestId('tab-more-menu')
  // The second time its chat is open already.
  for (const _ of ['open', 'stay']) {
    await page.getByRole('tab', { name: 'More' }).click()
    await expect(menu).toBeVisible()
    await page.getByRole('button', { name: /^Why does the lamp flicker/ }).click()
    await expect(page).toHaveURL(/thread-welcome$/)
    await expect(menu).toHaveCount(0)
  }
  await page.goBack()
  await expect(page).toHaveURL(home)
})

test('what is pasted and dropped goes with the message of the chat in front', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.start()
  // The home stays beneath the chat, with a field of its own.
  await page.getByRole('button', { name: /lamp flicker/ }).click()
  await expect(page).toHaveURL(/thread-/)
  await copyImage(page)
  await page.keyboard.press('ControlOrMeta+V')
  await phone.sees('Remove Pasted image.png')
  await dropFiles(page, 'README.md', '../journeys')
  await phone.sees('You can attach files, but not folders.')
  await phone.tap('OK')
  await phone.seesNoMore('OK')
  await page.keyboard.type('What are these?')
  await phone.send()
  const sent = async () => {
    const threads = await Promise.all((await desktop.threads()).map(({ id }) => desktop.thread(id)))
    const messages = threads.flatMap(thread => thread?.messages ?? [])
    return messages.find(({ text }) => text === 'What are these?')?.attachments
  }
  await expect.poll(sent).toMatchObject([
    { name: 'Pasted image.png', mimeType: 'image/png' },
    { name: 'README.md', sizeBytes: statSync(`${import.meta.dirname}/README.md`).size },
  ])
  await page.goBack()
  await expect(page).toHaveURL(/\/$/)
  await phone.seesNoMore(/^Remove /)
})

test('what is typed while the files of a first message are still prepared belongs to the next one', async ({
  phone,
}, info) => {
  const { page } = phone
  const log = info.outputPath('log.bin')
  writeFileSync(log, new Uint8Array(9_000_000))
  await phone.wasPaired()
  await phone.start()
  await expect(phone.field).toBeVisible()
  const cpuSession = await page.context().newCDPSession(page)
  await cpuSession.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await dropFiles(page, log)
  await page.keyboard.type('What is this?')
  await page.keyboard.press('Enter')
  await page.keyboard.type('And who wrote it?', { delay: 30 })
  await cpuSession.detach()
  await expect(page).toHaveURL(/session/)
  await expect(phone.field).toHaveValue('And who wrote it?')
  await page.getByRole('button', { name: 'New chat', exact: true }).click()
  await expect(page).toHaveURL(/\/$/)
  await expect(phone.field).toHaveValue('')
})

test('what is meant for another place is not attached, and no dropped file takes the app away', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.click()
  await copyImage(page, 'High\tLow')
  await page.keyboard.press('ControlOrMeta+V')
  await expect(phone.field).toHaveValue('High\tLow')

  await copyImage(page)
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  await expect(page.getByPlaceholder('Search chats and history')).toBeFocused()
  await page.keyboard.press('ControlOrMeta+V')

  await phone.tap('Add photos, files or apps')
  await phone.sees('Add to chat')
  await page.keyboard.press('ControlOrMeta+V')
  await dropFiles(page, 'README.md')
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
  // Had one of them been attached, it would stand before this one.
  await dropFiles(page, 'phone.ts')
  await phone.sees('Remove phone.ts')
  await expect(page.getByLabel(/^Remove /)).toHaveCount(1)
})

test('a page that an agent wrote takes what is dropped on it, or stays as it is', async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  const dropped = page.frameLocator('iframe').frameLocator('iframe').locator('p')
  const dropScript = `addEventListener('drop', ({ dataTransfer }) => {
    document.querySelector('p').textContent = dataTransfer.files[0].name
  })`
  for (const [script, shown] of [
    [dropScript, 'phone.ts'],
    ['', 'Drop your tide table'],
  ]) {
    const content = `<p>Drop your tide table</p><script>${script}</script>`
    const made = await desktop.request('pages.mutate', {
      op: 'create',
      requestId: `tides ${shown}`,
      title: 'Tides',
      kind: 'app',
      content,
    })
    await phone.open(`/space/${(made as { page: { id: string } }).page.id}?kind=app`)
    await expect(dropped).toHaveText('Drop your tide table')
    await dropFiles(page, 'phone.ts')
    await expect(dropped).toHaveText(shown!)
    expect(page.context().pages()).toHaveLength(1)
  }
})

/** From the first letter of one text to the last of another, after a rest as long as a finger's that asks for a menu. */
async function selectByDragging(page: Page, from: Locator, to: Locator) {
  const LONG_PRESS_MS = 700
  const [first, last] = [(await from.boundingBox())!, (await to.boundingBox())!]
  await page.mouse.move(first.x + 1, first.y + 10)
  await page.mouse.down()
  await page.waitForTimeout(LONG_PRESS_MS)
  await page.mouse.move(last.x + last.width - 1, last.y + last.height - 6, { steps: 20 })
  await page.mouse.up()
}

test('what an agent says is selected by dragging, and copied as it reads', async ({
  phone,
  desktop,
  page,
}) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  const readClipboard = () => page.evaluate(() => navigator.clipboard.readText())
  const readSelection = () => page.evaluate(() => String(getSelection()).trim())
  await phone.wasPaired()
  const id = await phone.openChat('lamp flicker')
  const between = page.getByText('The dimmer reads the clock in UTC')
  const reply = page.getByText('The dimmer read the clock in UTC')
  const file = page.getByRole('link', { name: 'src/dimmer.ts' })
  await expect(file).toBeVisible()
  const address = page.url()

  await selectByDragging(page, between, reply)
  await page.keyboard.press('ControlOrMeta+c')
  const words = await readClipboard()
  expect(words.split('\n')[0]).toBe(
    'The dimmer reads the clock in UTC and the sunset table is in local time. Let me put that right.',
  )
  expect(words.split('\n').at(-1)).toMatch(/^The dimmer read .* the change is in src\/dimmer\.ts\.$/)

  const copyByMenu = async () => {
    await reply.click({ button: 'right', position: { x: 50, y: 10 } })
    await page.getByRole('button', { name: 'Copy', exact: true }).click()
    await expect(page.getByRole('dialog')).toHaveCount(0)
    return readClipboard()
  }
  const said = page.getByText('The lamp flickers after sunset')
  await said.click()
  expect(await copyByMenu()).toContain('**local time**; the change is in `src/dimmer.ts`.')
  await reply.click({ clickCount: 3 })
  expect(await copyByMenu()).toMatch(/^The dimmer read .* the change is in src\/dimmer\.ts\.\s*$/)

  // What is selected already would be dragged itself.
  await said.click()
  const name = (await file.boundingBox())!
  await page.mouse.move(name.x + 4, name.y + 8)
  await page.mouse.down()
  await page.mouse.move(name.x + name.width - 4, name.y + 8, { steps: 10 })
  await page.mouse.up()
  await page.keyboard.press('ControlOrMeta+c')
  expect(await readClipboard()).toBe('src/dimmer.ts')
  expect(page.url()).toBe(address)
  await file.click()
  await page.waitForURL('**/file?**')
  const lines = [page.getByText(/^import .* from/), page.getByText(/^export const dawn/)] as const
  // The page still slides in.
  await lines[1].click()
  await selectByDragging(page, ...lines)
  await page.keyboard.press('ControlOrMeta+c')
  expect(await readClipboard()).toMatch(/^import .*\s+export const dawn = 6$/)

  await page.goBack()
  await phone.say('Tell me slowly')
  const title = page.getByText('Night 1', { exact: true })
  await expect(page.getByText(/^At the harbour wall/)).toBeVisible()
  // New words still fade in.
  await page.waitForTimeout(500)
  await title.dblclick({ position: { x: 10, y: 10 } })
  expect(await readSelection()).toBe('Night')
  await desktop.untilIdle(id)
  await expect(page.getByRole('button', { name: 'Copy response' })).toBeVisible()
  expect(await readSelection()).toBe('Night')
  await page.context().clearPermissions()
})

test('a picture is saved as a file, and Escape closes it, but first the painting on it', async ({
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
  // A laptop's sheet for sharing saves nothing.
  await page.evaluate(() => Object.assign(navigator, { canShare: () => true, share: async () => {} }))
  const saving = page.waitForEvent('download')
  await phone.tap('Save')
  expect((await saving).suggestedFilename()).toMatch(/^sunset-/)
  await phone.tap('Select area')
  await phone.sees('Done')
  await page.keyboard.press('Escape')
  await phone.sees('Select area')
  await page.getByLabel('Describe what to change…').click()
  await page.keyboard.press('Escape')
  await page.waitForURL(`**/session/${id}`)
})

test.describe('under a finger', () => {
  test.use({ hasTouch: true })

  test('Enter makes a new line, a message that leaves puts the keyboard away, and nothing selects its words', async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.start()
    await phone.field.waitFor()
    await page.keyboard.type('nobody hears this')
    await phone.field.tap()
    await page.keyboard.type('Count')
    await page.keyboard.press('Enter')
    await page.keyboard.type('the ships')
    await phone.send()
    await expect(page).toHaveURL(/session/)
    await expect.poll(() => sentMessages(desktop)).toContain('Count\nthe ships')
    await expect(phone.field).toBeVisible()
    await expect(phone.field).not.toBeFocused()
    await page.getByTestId('transcript').getByText('the ships').dblclick()
    expect(await page.evaluate(() => String(getSelection()))).toBe('')
  })
})
