// At a laptop, with a mouse and a real keyboard: what people do there without thinking does here what it does elsewhere.
import { statSync } from 'node:fs'
import path from 'node:path'
import type { Page } from '@playwright/test'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { sunsetPicture } from '../packages/demo-desktop/src/samples/pictures.ts'
import { expect, test } from './phone'

test.use({ hasTouch: false, viewport: { width: 1280, height: 800 } })

/** Leaves a picture on the clipboard, as a program for screenshots does; with a text, as one for tables does. */
async function copy(page: Page, text?: string): Promise<void> {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.evaluate(
    async ([picture, text]) => {
      const blob = await (await fetch(`data:image/png;base64,${picture}`)).blob()
      await navigator.clipboard.write([
        new ClipboardItem({ 'image/png': blob, ...(text && { 'text/plain': text }) }),
      ])
    },
    [sunsetPicture().toString('base64'), text] as const,
  )
  await page.context().clearPermissions()
}

/** What lies in this folder, dropped as the system's file manager does it. */
async function drop(page: Page, ...names: string[]): Promise<void> {
  const hand = await page.context().newCDPSession(page)
  const files = names.map(name => path.join(import.meta.dirname, name))
  const data = { items: [], files, dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await hand.send('Input.dispatchDragEvent', { type, x: 900, y: 200, data })
  await hand.detach()
}

/** All that was said in any chat, oldest first. */
async function said(desktop: DemoDesktop): Promise<string[]> {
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
  await expect.poll(() => said(desktop)).toContain('灯塔\nand its keeper')
  expect(await said(desktop)).toContain('Count the ships')

  await page.getByRole('button', { name: 'New chat', exact: true }).click()
  await expect(page).toHaveURL(/\/$/)
  await expect(phone.field).toBeFocused()
  await page.getByRole('button', { name: 'New chat', exact: true }).click()
  await expect(phone.field).toBeFocused()
})

test('Enter takes the first row of an open list, and presses the button under an answer in one’s own words', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.click()
  await page.keyboard.type('/comp')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await phone.sees('Made room in the conversation')
  await expect(phone.field).toHaveValue('')
  expect(await desktop.received('provider.compactThread')).toHaveLength(1)

  await page.keyboard.type('ask me what @Ad')
  await page.keyboard.press('Enter')
  await page.keyboard.type('should do')
  await page.keyboard.press('Enter')
  await page.getByRole('radio', { name: 'Other' }).click()
  await page.keyboard.type('Paint the tower')
  await expect(page.getByRole('button', { name: 'Send', exact: true })).toBeEnabled()
  await page.keyboard.press('Enter')
  await phone.seesNoMore('Type your answer')
  await expect.poll(() => said(desktop)).toContain('ask me what @Ada should do')
})

test('the focus stays with whoever goes through the page with the keys, or types elsewhere', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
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

test('what is pasted and dropped goes with the message of the chat in front', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.start()
  // The home stays beneath the chat, with a field of its own.
  await page.getByRole('button', { name: /lamp flicker/ }).click()
  await expect(page).toHaveURL(/thread-/)
  await copy(page)
  await page.keyboard.press('Control+V')
  await phone.sees('Remove Pasted image.png')
  await drop(page, 'README.md', '../journeys')
  await phone.sees('Folders can’t be attached, only files.')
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

test('what is meant for another place is not attached, and no dropped file takes the app away', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.click()
  await copy(page, 'High\tLow')
  await page.keyboard.press('Control+V')
  await expect(phone.field).toHaveValue('High\tLow')

  await copy(page)
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  await expect(page.getByPlaceholder('Search chats and history')).toBeFocused()
  await page.keyboard.press('Control+V')

  await phone.tap('Add photos, files or apps')
  await phone.sees('Add to chat')
  await page.keyboard.press('Control+V')
  await drop(page, 'README.md')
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
  await drop(page, 'phone.ts')
  await phone.sees('Remove phone.ts')
  await expect(page.getByLabel(/^Remove /)).toHaveCount(1)
})

test.describe('under a finger', () => {
  test.use({ hasTouch: true })

  test('Enter makes a new line, and a message that leaves puts the keyboard away', async ({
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
    await expect.poll(() => said(desktop)).toContain('Count\nthe ships')
    await expect(phone.field).toBeVisible()
    await expect(phone.field).not.toBeFocused()
  })
})
