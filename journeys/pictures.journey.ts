// Images from the user and from the agent appear in the chat immediately, and can be opened, swiped and closed.
import type { Page } from '@playwright/test'
import { decodePng } from '../packages/demo-desktop/src/pictures/png.ts'
import { createSunsetPng } from '../packages/demo-desktop/src/samples/sunsetPng.ts'
import { onPhones } from './everywhere'
import { expect, test } from './phone'

/**
 * All files carry the same picture, so the tests can tell them apart only by name.
 */
const photoFile = (name: string) => ({ name, mimeType: 'image/png', buffer: createSunsetPng() })

test('black lines on a transparent background are visible in the image viewer, which is black', async ({
  phone,
  page,
}) => {
  // The path fills only the left half, from 0 to 150 of 300. The right half stays transparent and
  // shows whatever the viewer puts behind it.
  const drawing =
    '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="300"><path d="M0 0h150v300H0z"/></svg>'
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  // Starts to listen before the tap, because a chooser that opens during the tap would otherwise
  // be missed. The promise is awaited only afterwards.
  const choosing = page.waitForEvent('filechooser')
  await page.getByText('Files', { exact: true }).click()
  await (await choosing).setFiles([
    { name: 'ink.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) },
  ])
  await phone.say('Hello')
  await page.getByTestId('transcript').getByRole('button', { name: 'ink.svg' }).click()
  const brightnessAt = async (x: number) =>
    decodePng(await page.screenshot({ clip: { x, y: 420, width: 1, height: 1 } })).pixels[0]
  // On a display 390 wide, x = 300 lies right of the middle, in the transparent half, and x = 90
  // in the black one. The bright side has to come first: it is polled until the drawing is there,
  // whereas a black pixel alone could also be the bare viewer.
  await expect.poll(() => brightnessAt(300)).toBeGreaterThan(100)
  expect(await brightnessAt(90)).toBe(0)
})

/** Checks the decoded image, because the element exists even if the image fails to load. */
const expectImageLoaded = (page: Page, name: string) => {
  // Right after "Send", the composer still shows the image for a moment, too.
  const image = page.getByTestId('transcript').getByRole('img', { name })
  // The natural width is 0 until the image has loaded, so polling for the picture's real width
  // also waits for it.
  return expect.poll(() => image.evaluate(img => (img as HTMLImageElement).naturalWidth)).toBe(720)
}

test('photos from the user and images from the agent are shown in the chat and can be opened', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  const choosing = page.waitForEvent('filechooser')
  await page.getByText('Photos', { exact: true }).click()
  await (await choosing).setFiles([photoFile('lamp.png'), photoFile('horn.png')])
  // Requests made while a progress bar is still shown must not get into the list below.
  await expect(page.getByRole('progressbar')).toHaveCount(0)

  // The phone shows its own copies, and never requests these photos from the computer.
  const fetched: string[] = []
  // Keeps only the path, without the query, so that the comparisons below can be exact. The
  // listener outlives the reload, and the last check relies on that.
  page.on('request', request => fetched.push(new URL(request.url()).pathname))
  await phone.say('Draw a picture like these')
  await expectImageLoaded(page, 'lamp.png')
  await expectImageLoaded(page, 'horn.png')

  await page.getByRole('button', { name: 'horn.png' }).click()
  await expect(page.getByText('2 / 2')).toBeVisible()
  // The finger moves 270 pixels to the right, which leads back from the second picture to the
  // first.
  await phone.swipe([60, 400], [330, 400])
  await expect(page.getByText('1 / 2')).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).click()

  const generatedImage = page.getByRole('button', { name: /sunset-\w+\.png/ })
  await expect(generatedImage).toBeVisible()
  // Checked only once the agent's image is visible, when both photos have long been loaded in the
  // chat.
  expect(fetched.filter(path => path.startsWith('/attachments/'))).toEqual([])
  await expect.poll(() => fetched).toContain('/api/local-image')
  await generatedImage.click()
  const saving = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Save' }).click()
  expect((await saving).suggestedFilename()).toMatch(/^sunset-\w+\.png$/)

  // After a reload, the photos come from the computer.
  await page.getByRole('button', { name: 'Close' }).click()
  // Reloading earlier could open the viewer's address again instead of the chat.
  await expect(page).not.toHaveURL(/viewer/)
  await page.reload()
  await expectImageLoaded(page, 'lamp.png')
  // The list still holds the requests from before the reload, but the check above found no such
  // path among them.
  expect(fetched.some(path => path.startsWith('/attachments/'))).toBe(true)
})

test('holding the “+” button opens the photo picker only when the finger is lifted, because browsers require it', async ({
  phone,
  page,
}) => {
  const HOLD_MS = 700
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.sees('Add photos, files or apps')
  let isOpen = false
  page.on('filechooser', () => {
    isOpen = true
  })
  // The finger stays down until `lift`, so the check in between happens in the middle of the hold.
  await phone.touch('Add photos, files or apps')
  await page.waitForTimeout(HOLD_MS)
  expect(isOpen).toBe(false)
  const choosing = page.waitForEvent('filechooser')
  await phone.lift()
  await (await choosing).setFiles([photoFile('lamp.png')])
  await phone.sees('Remove lamp.png')
})

onPhones(
  'a photo and a file from the phone reach the agent, and the photo can be saved under its name',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    const id = await phone.openChat('lamp flicker')
    const attach = async (from: 'Photos' | 'Files', name: string, mimeType: string) => {
      // The bytes are a PNG whatever type is claimed, so this covers names and delivery, not the
      // decoding of other formats.
      phone.device.filesToPick = [{ name, mimeType, bytes: createSunsetPng(), width: 720, height: 480 }]
      await phone.tap('Add photos, files or apps')
      await phone.tap(from)
      // Waits until this file is attached before the next one replaces `filesToPick`.
      await phone.sees(`Remove ${name}`)
    }
    await attach('Photos', 'lamp.jpg', 'image/jpeg')
    await attach('Files', '灯塔.pdf', 'application/pdf')
    await phone.say('What are these?')
    await phone.sees(/^I have lamp.jpg .*灯塔.pdf/)
    // Takes the newest message of the user, since the chat may contain earlier ones.
    const sent = (await desktop.thread(id))?.messages.findLast(({ role }) => role === 'user')
    expect(sent?.attachments?.map(({ name }) => name)).toEqual(['lamp.jpg', '灯塔.pdf'])

    await phone.tap('lamp.jpg')
    await phone.tap('Save')
    // The folder may be any, but exactly one file must be shared, under its original name.
    await expect.poll(() => phone.device.sharedContent).toEqual([expect.stringMatching(/\/lamp\.jpg$/)])
  },
)
