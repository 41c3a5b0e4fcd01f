// Tests editing an image in the viewer, with a prompt and an area that the user paints over.
import type { Page } from '@playwright/test'
import { onPhones, withEveryDesktop } from './everywhere'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

/**
 * Used to count how often an edit was requested, so that a request repeated after a lost
 * connection is noticed.
 */
const CREATE_JOB_REQUEST = 'POST /api/tarn/media/jobs'

/**
 * The edges are fractions from 0 to 1, measured from the top left corner, so they don't depend on
 * the size at which the image is shown.
 */
interface ImageArea {
  left: number
  top: number
  right: number
  bottom: number
}

/**
 * Returns the image once it has loaded. Before that, a placeholder with the same label is shown, which isn't an `img`
 * element.
 */
const loadedImage = (page: Page, name: string | RegExp) =>
  page.locator('img').and(page.getByRole('img', { name })).last()

/** Saves the pixels of the image, for a later comparison with `changedArea`. */
function savePixels(page: Page, name: string | RegExp): Promise<void> {
  // Runs in the page and draws the image at its natural size, so the result doesn't depend on the
  // layout.
  return loadedImage(page, name).evaluate(img => {
    const { naturalWidth: width, naturalHeight: height } = img as HTMLImageElement
    const canvas = new OffscreenCanvas(width, height).getContext('2d')!
    canvas.drawImage(img as HTMLImageElement, 0, 0)
    // The pixels stay in the page, so they are lost if it is reloaded, and a second call replaces
    // them.
    Object.assign(window, { remembered: canvas.getImageData(0, 0, width, height) })
  })
}

/** Returns the area in which the image differs from the saved pixels, as fractions of its width and height. */
function changedArea(page: Page, name: string | RegExp): Promise<ImageArea> {
  return loadedImage(page, name).evaluate(img => {
    // `savePixels` must have been called in the same page before. Both images are compared
    // position by position, so they need the same natural size.
    const before = (window as unknown as { remembered: ImageData }).remembered
    const { width, height } = before
    const canvas = new OffscreenCanvas(width, height).getContext('2d')!
    canvas.drawImage(img as HTMLImageElement, 0, 0)
    const { data } = canvas.getImageData(0, 0, width, height)
    // Starts with the edges swapped, so that the first difference sets all of them. If nothing
    // differs, `right` stays smaller than `left`, which `expectChangeWithin` recognizes as no
    // change.
    const box = { left: 1, top: 1, right: 0, bottom: 0 }
    for (let index = 0; index < data.length; index++) {
      if (data[index] === before.data[index]) continue
      // Each pixel has four values, so `index >> 2` is its number. In an image of 100 × 50 pixels,
      // index 1000 belongs to pixel 250, which is in column 50 of row 2: x is 0.5 and y is 0.04.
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

/** Converts a position in the image, given as fractions of its width and height, to screen coordinates. */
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
  // The element may be larger than the picture in it, which is centered and keeps its proportions.
  // In a box of 400 × 300 at the origin, a ratio of 0.5 gives a width of 400, a height of 200 and
  // a top edge of 50. The middle of the image is then at (200, 150). With a ratio of 1, the width
  // is limited to 300 and the left edge is at 50.
  const width = Math.min(box.width, box.height / ratio)
  const [left, top] = [box.left + (box.width - width) / 2, box.top + (box.height - width * ratio) / 2]
  return [left + x * width, top + y * width * ratio]
}

/** The lighthouse in the picture of the harbour, with a margin for the width of the brush. */
const TOWER: ImageArea = { left: 0.7, top: 0.3, right: 0.87, bottom: 0.72 }

/** Expects changes only within `outer`. Tries repeatedly, because the new image may arrive after the agent's reply. */
async function expectChangeWithin(page: Page, name: string | RegExp, outer: ImageArea): Promise<void> {
  // The whole block is repeated, because `changedArea` only looks once. As long as the old image
  // is still shown, nothing differs and the first expectation fails.
  await expect(async () => {
    const inner = await changedArea(page, name)
    expect(inner.right, 'something changed').toBeGreaterThan(inner.left)
    expect(inner.left).toBeGreaterThan(outer.left)
    expect(inner.top).toBeGreaterThan(outer.top)
    expect(inner.right).toBeLessThan(outer.right)
    expect(inner.bottom).toBeLessThan(outer.bottom)
  }).toPass({ timeout: 10_000 * timeoutFactor })
}

test("the user can paint over a part of an agent's image, and the edit changes nothing else", async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Draw a picture of the harbour')
  // The button that opens the viewer may have a longer label, but the image itself has to be named
  // exactly like the file.
  const imageName = /^sunset-\w+\.png$/
  await page.getByRole('button', { name: /sunset-\w+\.png/ }).click()
  // Has to happen before the edit, because the original is compared with the edited image at the
  // end.
  await savePixels(page, imageName)

  await phone.fill('Describe what to change…', 'Paint the lighthouse blue')
  await page.getByRole('button', { name: 'Select area' }).click()
  await phone.sees('Paint over the area you want to change')
  // Paints a vertical stroke inside `TOWER`. At 0.78, it leaves 0.08 on the left and 0.09 on the
  // right for the width of the brush, and 0.1 above and below.
  await phone.swipe(
    await toScreenPoint(page, imageName, 0.78, 0.4),
    await toScreenPoint(page, imageName, 0.78, 0.62),
  )
  await page.getByRole('button', { name: 'Done' }).click()
  await phone.sees('This edit may also adjust nearby areas.')
  // Simulates an open keyboard, which covers almost half of the display.
  await page.setViewportSize({ width: 390, height: 480 })
  // The painted area must still be counted after the display has become smaller, and the prompt
  // must still be possible to send.
  await expect(page.getByRole('button', { name: 'Select area (1)' })).toBeVisible()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.setViewportSize({ width: 390, height: 844 })

  await expect(page.getByRole('button', { name: 'Close' })).toHaveCount(0)
  await phone.sees('Here is your edited picture.')
  // The viewer has closed, so this now finds the last matching image in the chat. The saved pixels
  // are still available because the page wasn't reloaded.
  await expectChangeWithin(page, imageName, TOWER)
})

// Runs the test twice, because the prompt must come back in exactly one place: in the viewer while
// it is open, otherwise in the message field.
for (const hasLeft of [false, true])
  test(`a refused edit of an agent's image is offered again ${hasLeft ? 'in the chat if the viewer was closed' : 'only in the viewer'}`, async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    await phone.say('Draw a picture of the harbour')
    await page.getByRole('button', { name: /sunset-\w+\.png/ }).click()
    await phone.fill('Describe what to change…', 'Paint the lighthouse blue')
    await desktop.refuse('orchestration.dispatchCommand', 'The keeper sleeps.')
    // Holds back the refusal until the viewer is closed. Otherwise, it could arrive while the
    // viewer is still open, and both runs would test the same case.
    if (hasLeft) await desktop.stall()
    await page.getByRole('button', { name: 'Send', exact: true }).click()
    if (!hasLeft) await expect(page.getByRole('button', { name: 'Retry' })).toBeVisible()
    await page.getByRole('button', { name: 'Close' }).click()
    if (hasLeft) await desktop.resume()
    // In the chat, the prompt gets a prefix that says what it refers to. If the viewer has already
    // offered to retry, the field has to stay empty.
    await expect(phone.field).toHaveValue(hasLeft ? 'Edit this image: Paint the lighthouse blue' : '')
  })

withEveryDesktop(
  'an edit that is requested while the agent waits for an answer starts after the answer',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    // Only a new chat has room for the picture above the message field.
    await phone.open('/?projectId=project-lighthouse')
    await phone.say('Draw a picture of the harbour')
    await phone.tap(/^sunset-\w+\.png/)
    // The chat was only created by the first message, so its ID is taken from the request that the
    // phone sent.
    const threadId = (await desktop.receivedRequests('thread.create'))[0]?.payload.threadId as string
    // The question is triggered from the computer while the viewer stays open on the phone, so the
    // edit below is sent to an agent that is waiting.
    await desktop.request('orchestration.dispatchCommand', {
      type: 'thread.turn.start',
      threadId,
      commandId: 'ask',
      message: { messageId: 'ask', role: 'user', text: 'Ask me a question', attachments: [] },
    })
    await phone.fill('Describe what to change…', 'Paint the lighthouse blue')
    await phone.tap('Send')
    await phone.sees('When should the lamp come on?')
    // The answer has to be chosen first and is then sent with a separate button.
    for (const name of [/^At sunset/, 'Send']) await phone.tap(name)
    // The last three messages show the order: the answer comes first, then the edit, and finally
    // its picture.
    const readLastMessages = async () =>
      (await desktop.thread(threadId))?.messages?.slice(-3).map(({ text }) => text)
    await expect
      .poll(readLastMessages)
      .toEqual([
        expect.stringMatching(/^Your choice: \*\*At sunset/),
        'Edit this image: Paint the lighthouse blue',
        'Here is your edited picture.',
      ])
  },
)

test.describe('with image generation at normal speed', () => {
  // The test closes the viewer and cuts the connection while the image is being created, so this
  // must not be over too soon.
  test.use({ speed: 1 })

  test('an edit adds its image once, even if the viewer was closed and the connection was lost, and a failed edit shows an error', async ({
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
    // The intermediate steps make this a stroke of several points, as a moving finger would draw
    // it.
    await page.mouse.move(...(await toScreenPoint(page, original, 0.72, 0.6)), { steps: 12 })
    await page.mouse.up()
    // Undoing the only stroke leaves nothing painted, so the hint returns. Without “Redo”, the
    // edit would have no area.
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
    // Three versions and the new one make four. An image that was added twice would make it five.
    await phone.sees('4 of 4')
    const green = 'Paint the lighthouse green.png'
    // The stroke is at 0.72, so this allows 0.12 to each side, and 0.1 above and below the painted
    // part.
    await expectChangeWithin(page, green, { left: 0.6, top: 0.3, right: 0.84, bottom: 0.7 })
    // The app must wait for the running job after the connection is back, and not request another
    // one.
    expect(await desktop.receivedRequests(CREATE_JOB_REQUEST)).toHaveLength(1)

    await phone.fill('Describe what to change…', 'This shall fail')
    await page.getByRole('button', { name: 'Send', exact: true }).click()
    await phone.sees('The picture couldn’t be created.')
    await page.getByRole('button', { name: 'Version 2' }).click()
    // There are still four versions, because a failed edit doesn't add one.
    await phone.sees('2 of 4')
    await phone.seesNoMore('The picture couldn’t be created.')

    // "Retry" repeats the edit of this version, so the error is hidden while another one is shown.
    await phone.fill('Describe what to change…', 'This shall fail')
    await page.getByRole('button', { name: 'Send', exact: true }).click()
    await phone.sees('The picture couldn’t be created.')
    const { width } = page.viewportSize()!
    // Wheel events go to the element under the mouse, so it has to be over the image first.
    // Scrolling by the width of the window then moves on by one version.
    await page.mouse.move(width / 2, 300)
    await page.mouse.wheel(width, 0)
    await phone.sees('3 of 4')
    await phone.seesNoMore('The picture couldn’t be created.')
    await page.mouse.wheel(-width, 0)
    // Back at version 2, for which the edit failed, the error has to be shown again.
    await phone.sees('The picture couldn’t be created.')
  })
})

test('a new version is added after the others and scrolled into view', async ({ phone, page }) => {
  await page.setViewportSize({ width: 320, height: 640 })
  await phone.wasPaired()
  await phone.open('/images')
  await page.getByRole('button', { name: 'The lighthouse at dusk' }).click()
  // The image starts with three versions, so the two edits lead to four and then five.
  for (const versionCount of [4, 5]) {
    await phone.fill('Describe what to change…', 'Paint the lighthouse green')
    await page.getByRole('button', { name: 'Send', exact: true }).click()
    // The demo desktop first has to create the images of the gallery, which takes a while on a busy machine.
    await expect(page.getByText(`${versionCount} of ${versionCount}`)).toBeInViewport({
      timeout: 30_000 * timeoutFactor,
    })
  }
  // With a ratio of 1, the button has to be visible completely. A part of it at the edge isn't
  // enough.
  await expect(page.getByRole('button', { name: 'Version 5' })).toBeInViewport({ ratio: 1 })
})

test('in landscape, the image keeps its height beside the controls and is painted where the finger is', async ({
  phone,
  page,
}) => {
  const original = 'The lighthouse at dusk.png'
  await page.setViewportSize({ width: 844, height: 390 })
  await phone.wasPaired()
  await phone.open('/images')
  await phone.tap('The lighthouse at dusk')
  await phone.sees('1 of 3')
  // The opposite corners of the image give its upper and lower edge on the screen. This is
  // repeated until the layout has settled, as the window is only 390 pixels high.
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
  // The position of the stroke and the limits are the same as in the upright test above. If the
  // finger's position were converted wrongly in this layout, the change would lie outside of them.
  await expectChangeWithin(page, 'Paint the lighthouse green.png', {
    left: 0.6,
    top: 0.3,
    right: 0.84,
    bottom: 0.7,
  })
})

onPhones(
  'the user can paint over an area by touch, and the prompt stays above the keyboard',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/images')
    await phone.tap('The lighthouse at dusk')
    await phone.fill('Describe what to change…', 'Paint the lighthouse green')
    // Only the vertical position matters here: the button has to stay above the keyboard that the
    // text field has opened.
    const [, y] = await phone.app.waitUntilTappable('Send')
    expect(y).toBeLessThan(615)
    await phone.tap('Select area')
    await phone.sees('Paint over the area you want to change')
    const [, brushes] = await phone.app.waitUntilTappable('Small')
    const hint = phone.app.bottomEdgeOf('Paint over the area you want to change')
    // `brushes` is the position of a button within the panel, not the upper edge of the panel, so
    // some distance is subtracted.
    expect(hint, 'the hint ends above the panel with the brushes').toBeLessThan(brushes - 40)
    await phone.swipe([280, 330], [280, 420])
    // The hint disappears once something is painted, so this shows that the touch was recognized
    // as a stroke.
    await phone.seesNoMore('Paint over the area you want to change')
    await phone.tap('Done')
    await phone.sees('Select area (1)')
    await phone.tap('Send')
    await phone.sees('4 of 4')
    expect(await desktop.receivedRequests(CREATE_JOB_REQUEST)).toHaveLength(1)
  },
)

test('in a wide window, a new image is shown completely', async ({ phone, page }) => {
  await page.setViewportSize({ width: 1024, height: 768 })
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Draw the harbour')
  await expect(page.getByRole('button', { name: /Tap to edit/ })).toBeVisible()
  const image = loadedImage(page, /\.png/)
  // Compares the proportions of the element with those of the image. An image of 800 × 400 in a
  // square element would give 0.5, while 1 means that nothing has to be cropped or distorted.
  const getDistortion = () =>
    image.evaluate(img => {
      const { naturalWidth, naturalHeight, clientWidth, clientHeight } = img as HTMLImageElement
      return clientWidth / clientHeight / (naturalWidth / naturalHeight)
    })
  // The precision of 1 digit allows a difference of less than 0.05, which covers rounding to whole
  // pixels. Polling covers the time until the layout is final.
  await expect.poll(getDistortion).toBeCloseTo(1, 1)
})
