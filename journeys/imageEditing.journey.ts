// Pictures that are changed where they are looked at: by words, and only where a finger went over them.
import type { Page } from '@playwright/test'
import { everywhere, onPhones } from './everywhere'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

const CREATE_JOB_REQUEST = 'POST /api/tarn/media/jobs'

interface ImageArea {
  left: number
  top: number
  right: number
  bottom: number
}

/** The picture on the screen, as it is drawn. Until it has come, its place bears its name. */
const loadedImage = (page: Page, name: string | RegExp) =>
  page.locator('img').and(page.getByRole('img', { name })).last()

/** Keeps the pixels of the picture, to compare another with them. */
function savePixels(page: Page, name: string | RegExp): Promise<void> {
  return loadedImage(page, name).evaluate(img => {
    const { naturalWidth: width, naturalHeight: height } = img as HTMLImageElement
    const canvas = new OffscreenCanvas(width, height).getContext('2d')!
    canvas.drawImage(img as HTMLImageElement, 0, 0)
    Object.assign(window, { remembered: canvas.getImageData(0, 0, width, height) })
  })
}

/** What differs from the picture that was remembered, in parts of its width and height. */
function changedArea(page: Page, name: string | RegExp): Promise<ImageArea> {
  return loadedImage(page, name).evaluate(img => {
    const before = (window as unknown as { remembered: ImageData }).remembered
    const { width, height } = before
    const canvas = new OffscreenCanvas(width, height).getContext('2d')!
    canvas.drawImage(img as HTMLImageElement, 0, 0)
    const { data } = canvas.getImageData(0, 0, width, height)
    const box = { left: 1, top: 1, right: 0, bottom: 0 }
    for (let index = 0; index < data.length; index++) {
      if (data[index] === before.data[index]) continue
      const x = ((index >> 2) % width) / width
      const y = Math.floor((index >> 2) / width) / height
      box.left = Math.min(box.left, x)
      box.right = Math.max(box.right, x)
      box.top = Math.min(box.top, y)
      box.bottom = Math.max(box.bottom, y)
    }
    return box
  })
}

/** A place on the picture, in points of the screen. */
async function toScreenPoint(
  page: Page,
  name: string | RegExp,
  x: number,
  y: number,
): Promise<[number, number]> {
  const { box, ratio } = await loadedImage(page, name).evaluate(img => {
    const { naturalWidth, naturalHeight } = img as HTMLImageElement
    const { left, top, width, height } = img.getBoundingClientRect()
    return { box: { left, top, width, height }, ratio: naturalHeight / naturalWidth }
  })
  const width = Math.min(box.width, box.height / ratio)
  const [left, top] = [box.left + (box.width - width) / 2, box.top + (box.height - width * ratio) / 2]
  return [left + x * width, top + y * width * ratio]
}

/** The lighthouse of the harbour, with room for the brush around it. */
const TOWER: ImageArea = { left: 0.7, top: 0.3, right: 0.87, bottom: 0.72 }

/** The new picture may come after the words about it. */
async function expectChangeWithin(page: Page, name: string | RegExp, outer: ImageArea): Promise<void> {
  await expect(async () => {
    const inner = await changedArea(page, name)
    expect(inner.right, 'something changed').toBeGreaterThan(inner.left)
    expect(inner.left).toBeGreaterThan(outer.left)
    expect(inner.top).toBeGreaterThan(outer.top)
    expect(inner.right).toBeLessThan(outer.right)
    expect(inner.bottom).toBeLessThan(outer.bottom)
  }).toPass({ timeout: 10_000 * timeoutFactor })
}

test('what an agent drew is painted over by touch, and the agent changes nothing else', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Draw a picture of the harbour')
  const drawn = /^sunset-\w+\.png$/
  await page.getByRole('button', { name: /sunset-\w+\.png/ }).click()
  await savePixels(page, drawn)

  await phone.fill('Describe what to change…', 'Paint the lighthouse blue')
  await page.getByRole('button', { name: 'Select area' }).click()
  await phone.sees('Paint over the area you want to change')
  await phone.swipe(await toScreenPoint(page, drawn, 0.78, 0.4), await toScreenPoint(page, drawn, 0.78, 0.62))
  await page.getByRole('button', { name: 'Done' }).click()
  await phone.sees('This edit may also adjust nearby areas.')
  // The keyboard takes half of the screen.
  await page.setViewportSize({ width: 390, height: 480 })
  await expect(page.getByRole('button', { name: 'Select area (1)' })).toBeVisible()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.setViewportSize({ width: 390, height: 844 })

  await expect(page.getByRole('button', { name: 'Close' })).toHaveCount(0)
  await phone.sees('Here is your edited picture.')
  await expectChangeWithin(page, drawn, TOWER)
})

everywhere(
  'an edit that is asked for while the agent waits for an answer comes after that',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    const threadId = await phone.openChat('lamp flicker')
    await phone.say('Draw a picture of the harbour')
    await phone.tap(/^sunset-\w+\.png/)
    await desktop.request('orchestration.dispatchCommand', {
      type: 'thread.turn.start',
      threadId,
      commandId: 'ask',
      message: { messageId: 'ask', role: 'user', text: 'Ask me a question', attachments: [] },
    })
    await phone.fill('Describe what to change…', 'Paint the lighthouse blue')
    await phone.tap('Send')
    await phone.sees('When should the lamp come on?')
    for (const name of [/^At sunset/, 'Send']) await phone.tap(name)
    const said = async () => (await desktop.thread(threadId))?.messages?.slice(-3).map(({ text }) => text)
    await expect
      .poll(said)
      .toEqual([
        expect.stringMatching(/^Your choice: \*\*At sunset/),
        'Edit this image: Paint the lighthouse blue',
        'Here is your edited picture.',
      ])
  },
)

test.describe('while a picture takes its time', () => {
  test.use({ speed: 1 })

  test('an edit that was left alone, and lost the computer, brings its picture once; one that fails can be tried again', async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    const lighthouse = 'The lighthouse at dusk'
    await phone.wasPaired()
    await phone.open('/images')
    await page.getByRole('button', { name: lighthouse }).click()
    await phone.sees('1 of 3')
    const original = `${lighthouse}.png`
    await savePixels(page, original)
    await page.getByRole('button', { name: 'Select area' }).click()
    await page.mouse.move(...(await toScreenPoint(page, original, 0.72, 0.4)))
    await page.mouse.down()
    await page.mouse.move(...(await toScreenPoint(page, original, 0.72, 0.6)), { steps: 12 })
    await page.mouse.up()
    await page.getByRole('button', { name: 'Undo' }).click()
    await phone.sees('Paint over the area you want to change')
    await page.getByRole('button', { name: 'Redo' }).click()
    await page.getByRole('button', { name: 'Done' }).click()
    await phone.fill('Describe what to change…', 'Paint the lighthouse green')
    await page.keyboard.press('Enter')
    await phone.sees('Started editing')

    await page.getByRole('button', { name: 'Close' }).click()
    await desktop.goOffline()
    await page.waitForTimeout(3000)
    await desktop.goOnline()
    await expect(page.getByRole('button', { name: 'Paint the lighthouse green' })).toContainText('2')
    await page.getByRole('button', { name: lighthouse }).click()
    await phone.sees('4 of 4')
    const green = 'Paint the lighthouse green.png'
    await expectChangeWithin(page, green, { left: 0.6, top: 0.3, right: 0.84, bottom: 0.7 })
    expect(await desktop.receivedRequests(CREATE_JOB_REQUEST)).toHaveLength(1)

    await phone.fill('Describe what to change…', 'This shall fail')
    await page.getByRole('button', { name: 'Send', exact: true }).click()
    await phone.sees('The picture couldn’t be created.')
    await page.getByRole('button', { name: 'Version 2' }).click()
    await phone.sees('2 of 4')
    await phone.seesNoMore('The picture couldn’t be created.')
  })
})

test('a new version comes into sight at the end of the others', async ({ phone, page }) => {
  await page.setViewportSize({ width: 320, height: 640 })
  await phone.wasPaired()
  await phone.open('/images')
  await page.getByRole('button', { name: 'The lighthouse at dusk' }).click()
  for (const made of [4, 5]) {
    await phone.fill('Describe what to change…', 'Paint the lighthouse green')
    await page.getByRole('button', { name: 'Send', exact: true }).click()
    // The computer paints what the gallery shows first, and a busy one takes its time for that.
    await expect(page.getByText(`${made} of ${made}`)).toBeInViewport({ timeout: 30_000 * timeoutFactor })
  }
  await expect(page.getByRole('button', { name: 'Version 5' })).toBeInViewport({ ratio: 1 })
})

test('on a turned phone the picture keeps its height beside the controls, and is painted where the finger is', async ({
  phone,
  page,
}) => {
  const original = 'The lighthouse at dusk.png'
  await page.setViewportSize({ width: 844, height: 390 })
  await phone.wasPaired()
  await phone.open('/images')
  await phone.tap('The lighthouse at dusk')
  await phone.sees('1 of 3')
  await expect(async () => {
    const [[, top], [, bottom]] = [
      await toScreenPoint(page, original, 0, 0),
      await toScreenPoint(page, original, 1, 1),
    ]
    expect(bottom - top).toBeGreaterThan(300)
  }).toPass()
  await savePixels(page, original)
  await phone.tap('Select area')
  await phone.swipe(
    await toScreenPoint(page, original, 0.72, 0.4),
    await toScreenPoint(page, original, 0.72, 0.6),
  )
  await phone.tap('Done')
  await phone.fill('Describe what to change…', 'Paint the lighthouse green')
  await phone.tap('Send')
  await phone.sees('4 of 4')
  await expectChangeWithin(page, 'Paint the lighthouse green.png', {
    left: 0.6,
    top: 0.3,
    right: 0.84,
    bottom: 0.7,
  })
})

onPhones(
  'a finger marks what is to change, and the words for it stand above the keyboard',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/images')
    await phone.tap('The lighthouse at dusk')
    await phone.fill('Describe what to change…', 'Paint the lighthouse green')
    const [, y] = await phone.app.waitUntilTappable('Send')
    expect(y).toBeLessThan(615)
    await phone.tap('Select area')
    await phone.sees('Paint over the area you want to change')
    const [, brushes] = await phone.app.waitUntilTappable('Small')
    const hint = phone.app.bottomEdgeOf('Paint over the area you want to change')
    expect(hint, 'the hint ends above the panel with the brushes').toBeLessThan(brushes - 40)
    await phone.swipe([280, 330], [280, 420])
    await phone.seesNoMore('Paint over the area you want to change')
    await phone.tap('Done')
    await phone.sees('Select area (1)')
    await phone.tap('Send')
    await phone.sees('4 of 4')
    expect(await desktop.receivedRequests(CREATE_JOB_REQUEST)).toHaveLength(1)
  },
)
