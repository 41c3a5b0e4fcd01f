// At a laptop, with a mouse and a real keyboard: what people do there without thinking does here what it does elsewhere.
import { statSync } from 'node:fs'
import path from 'node:path'
import type { Page } from '@playwright/test'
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
