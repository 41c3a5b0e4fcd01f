// Pictures that are changed where they are looked at: by words, and only where a finger went over them.
import type { Page } from '@playwright/test'
import { expect, test } from './phone'

interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** The picture on the screen, as it is drawn. */
const shown = (page: Page, name: string | RegExp) => page.getByRole('img', { name }).last()

/** Keeps the pixels of the picture, to compare another with them. */
function remember(page: Page, name: string | RegExp): Promise<void> {
  return shown(page, name).evaluate(img => {
    const { naturalWidth: width, naturalHeight: height } = img as HTMLImageElement
    const canvas = new OffscreenCanvas(width, height).getContext('2d')!
    canvas.drawImage(img as HTMLImageElement, 0, 0)
    Object.assign(window, { remembered: canvas.getImageData(0, 0, width, height) })
  })
}

/** What differs from the picture that was remembered, in parts of its width and height. */
function changed(page: Page, name: string | RegExp): Promise<Box> {
  return shown(page, name).evaluate(img => {
    const before = (window as unknown as { remembered: ImageData }).remembered
    const { width, height } = before
    const canvas = new OffscreenCanvas(width, height).getContext('2d')!
    canvas.drawImage(img as HTMLImageElement, 0, 0)
    const { data } = canvas.getImageData(0, 0, width, height)
    const box = { left: 1, top: 1, right: 0, bottom: 0 }
    for (let at = 0; at < data.length; at++) {
      if (data[at] === before.data[at]) continue
      const x = ((at >> 2) % width) / width
      const y = Math.floor((at >> 2) / width) / height
      box.left = Math.min(box.left, x)
      box.right = Math.max(box.right, x)
      box.top = Math.min(box.top, y)
      box.bottom = Math.max(box.bottom, y)
    }
    return box
  })
}

/** A place on the picture, in points of the screen. */
async function placeOn(page: Page, name: string | RegExp, x: number, y: number): Promise<[number, number]> {
  const { box, ratio } = await shown(page, name).evaluate(img => {
    const { naturalWidth, naturalHeight } = img as HTMLImageElement
    const { left, top, width, height } = img.getBoundingClientRect()
    return { box: { left, top, width, height }, ratio: naturalHeight / naturalWidth }
  })
  const width = Math.min(box.width, box.height / ratio)
  const [left, top] = [box.left + (box.width - width) / 2, box.top + (box.height - width * ratio) / 2]
  return [left + x * width, top + y * width * ratio]
}

/** The lighthouse of the harbour, with room for the brush around it. */
const TOWER: Box = { left: 0.7, top: 0.3, right: 0.87, bottom: 0.72 }

function expectWithin(inner: Box, outer: Box): void {
  expect(inner.right, 'something changed').toBeGreaterThan(inner.left)
  expect(inner.left).toBeGreaterThan(outer.left)
  expect(inner.top).toBeGreaterThan(outer.top)
  expect(inner.right).toBeLessThan(outer.right)
  expect(inner.bottom).toBeLessThan(outer.bottom)
}

test('what an agent drew is painted over by touch, and the agent changes nothing else', async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  await phone.openChat('lamp flicker')
  await phone.say('Draw a picture of the harbour')
  const drawn = /^sunset-\w+\.png$/
  await page.getByRole('button', { name: /sunset-\w+\.png/ }).click()
  await remember(page, drawn)

  await phone.fill('Describe what to change…', 'Paint the lighthouse blue')
  await page.getByRole('button', { name: 'Select area' }).click()
  await phone.sees('Paint over the area you want to change')
  await phone.swipe(await placeOn(page, drawn, 0.78, 0.4), await placeOn(page, drawn, 0.78, 0.62))
  await page.getByRole('button', { name: 'Done' }).click()
  await phone.sees('This edit may also adjust nearby areas.')
  // The keyboard takes half of the screen.
  await page.setViewportSize({ width: 390, height: 480 })
  await expect(page.getByRole('button', { name: 'Select area (1)' })).toBeVisible()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.setViewportSize({ width: 390, height: 844 })

  await expect(page.getByRole('button', { name: 'Close' })).toHaveCount(0)
  await phone.sees('Here is your picture, changed.')
  expectWithin(await changed(page, drawn), TOWER)
})
