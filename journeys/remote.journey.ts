// The user watches the computer's screen and the agents' browsers on the phone, takes control of them, and stops the
// agents.
import type { Page } from '@playwright/test'
import { expect, type Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

/** At normal speed, the agents are still working while the test watches them. */
test.use({ speed: 1 })

/**
 * In the computer's own pixels. It is the default for `toPhonePoint`, and its middle, 640 by 400,
 * is where the trackpad test expects the right click.
 */
const SCREEN_SIZE = { width: 1280, height: 800 }
/** Positions on the demo computer's screen. */
const LAMP_SWITCH = [478, 172] as const
const NIGHT_LOG_FIELD = [700, 240] as const

/** Converts a position on the computer's screen, or in an agent's browser, to its position on the phone. */
async function toPhonePoint(
  page: Page,
  [x, y]: readonly [number, number],
  name = 'Computer screen',
  { width, height } = SCREEN_SIZE,
): Promise<[number, number]> {
  // `boundingBox` gives null for an image that isn't visible, so callers wait for the image before
  // they ask for a point on it.
  const stage = (await page.getByRole('img', { name }).boundingBox())!
  // The picture keeps its proportions and is centred in its stage, so the smaller ratio applies
  // and distances are measured from the middle. In a stage of 390 by 600 at the origin, the scale
  // is 390 / 1280, about 0.305, and the lamp switch at 478, 172 lands at about 146, 231.
  const scale = Math.min(stage.width / width, stage.height / height)
  return [
    stage.x + stage.width / 2 + (x - width / 2) * scale,
    stage.y + stage.height / 2 + (y - height / 2) * scale,
  ]
}

/** Returns the node names of all elements that change within this time. */
const findChangedElements = (page: Page, ms: number): Promise<string[]> =>
  page.evaluate(async time => {
    // This function runs inside the page. A set keeps each name once, however often elements of
    // that kind change.
    const nodeNames = new Set<string>()
    const observer = new MutationObserver(changes => {
      for (const { target } of changes) nodeNames.add(target.nodeName)
    })
    // Drawing on a canvas changes no node, so new frames go unnoticed here, while changed text,
    // attributes or children are reported.
    observer.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true })
    await new Promise(resolve => setTimeout(resolve, time))
    observer.disconnect()
    // The result is serialised on its way from the page to the test, so it travels as an array.
    return [...nodeNames]
  }, ms)

/**
 * The point is worked out at the moment of the tap, so it fits the current size of the window. It
 * works only for the computer's screen, not for an agent's browser.
 */
const tapScreen = async (page: Page, point: readonly [number, number]) =>
  page.touchscreen.tap(...(await toPhonePoint(page, point)))

/**
 * Expects a phone that is already paired. Once it returns, the image is visible, so `toPhonePoint`
 * can measure it, and taps count as input.
 */
async function takeOverScreen(phone: Phone): Promise<void> {
  await phone.open('/remote-screen')
  await expect(phone.page.getByRole('img', { name: 'Computer screen' })).toBeVisible()
  await phone.tap('Take over')
  // The user is in control only after the computer has responded.
  await phone.sees('Hand back')
}

test('the user clicks a switch on the computer, types there in two languages, and gives control back', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.pair()
  await takeOverScreen(phone)
  await tapScreen(page, LAMP_SWITCH)
  await desktop.untilReceived('computer.input.click')
  const [click] = await desktop.receivedRequests('computer.input.click')
  // The distance is measured in the computer's pixels. A click at 480, 173 is about 2.2 away and
  // passes, one at 480, 175 is about 3.6 away and fails. A missing coordinate becomes NaN, which
  // fails too.
  expect(
    Math.hypot(Number(click?.payload.x) - LAMP_SWITCH[0], Number(click?.payload.y) - LAMP_SWITCH[1]),
  ).toBeLessThan(3)

  // This is the second click that reaches the computer. The count at the end of the test includes
  // it.
  await tapScreen(page, NIGHT_LOG_FIELD)
  await phone.tap('Keyboard')
  await page.keyboard.type('ahoy ')
  const keyboard = await page.context().newCDPSession(page)
  // These are the unfinished stages of a word typed with an input method. They must not reach the
  // computer, only the text that is inserted afterwards.
  for (const text of ['d', 'deng', 'deng ta']) {
    await keyboard.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })
  }
  await keyboard.send('Input.insertText', { text: '灯塔' })
  // The text may arrive in several requests, so their texts are joined, and the check is repeated
  // until they are complete. If a stage such as "deng" had been sent, the joined text could never
  // match.
  await expect(async () => {
    const typed = await desktop.receivedRequests('computer.typeText')
    expect(typed.map(({ payload }) => payload.text).join('')).toBe('ahoy 灯塔')
  }).toPass()
  await phone.tap('Done')

  await phone.tap('Hand back')
  // This third tap comes after control was given back. Seeing the hint first shows that the phone
  // has handled the tap, so the count of two then proves that it wasn't passed on.
  await tapScreen(page, LAMP_SWITCH)
  await phone.sees('Take over first to click')
  expect(await desktop.receivedRequests('computer.input.click')).toHaveLength(2)
})

test('in trackpad mode, "Right click" clicks at the cursor, not at an earlier tap', async ({
  phone,
  desktop,
}) => {
  await phone.wasPaired()
  await takeOverScreen(phone)
  await tapScreen(phone.page, LAMP_SWITCH)
  // The tap on the lamp switch was made before this change of mode, so its position must not carry
  // over to the right click.
  await phone.tap('Touch')
  await phone.tap('More')
  await phone.tap('Right click')
  // The first click is the tap on the lamp switch, so the test waits for two and looks at the
  // second.
  await desktop.untilReceived('computer.input.click', 2)
  const [, rightClick] = await desktop.receivedRequests('computer.input.click')
  expect(rightClick?.payload).toMatchObject({ button: 'right', x: 640, y: 400 })
})

test('switching to another window resets the zoom, so that the whole window is visible', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/remote-screen')
  await expect(page.getByRole('img', { name: 'Computer screen' })).toBeVisible()
  await phone.spread([200, 500], 60, 180)
  // "Reset" is there only while the picture is zoomed. Without seeing it first, its absence at the
  // end would prove nothing.
  await phone.sees('Reset')
  await phone.tap('Switch window')
  await phone.tap('Harbour control')
  await phone.seesNoMore('Reset')
})

test('in landscape, the button that resets the zoom is next to the other controls', async ({ phone }) => {
  const { page } = phone
  const boundingBoxOf = async (name: string) => (await page.getByRole('button', { name }).boundingBox())!
  await page.setViewportSize({ width: 844, height: 390 })
  await phone.wasPaired()
  await takeOverScreen(phone)
  await phone.spread([300, 200], 60, 180)
  // The right edge of "Reset" must lie left of where "Hand back" begins: at x 600 and 70 wide it
  // ends at 670, so "Hand back" has to start beyond that.
  const { x, width } = await boundingBoxOf('Reset')
  expect(x + width).toBeLessThan((await boundingBoxOf('Hand back')).x)
})

test('a drag that is interrupted by a lost connection never reaches the computer, however soon the phone reconnects', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.pair()
  await takeOverScreen(phone)
  const from = await toPhonePoint(page, [300, 110])
  // The mouse is used instead of a tap because the pointer has to stay down while the connection
  // is lost.
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.waitForTimeout(450)
  await page.mouse.move(from[0] + 60, from[1] + 30, { steps: 4 })
  // The order matters: the connection goes while the drag is under way, the pointer is released
  // without one, and the computer is back right afterwards. A drag kept for later would be sent
  // then.
  await desktop.goOffline()
  await page.mouse.up()
  await desktop.goOnline()
  await phone.sees('Take over')
  await expect(page.getByText('Offline')).toHaveCount(0)
  // Nothing signals that a request won't come, so a late drag gets a second to arrive before the
  // list is checked.
  await page.waitForTimeout(1000)
  expect(await desktop.receivedRequests('computer.drag')).toEqual([])
})

test("an agent's browser is shown live, and the emergency stop is confirmed only when all agents have stopped", async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const id = await phone.openChat('lamp flicker')
  await phone.say('Are there any ferries?')
  await expect(page.getByText('I’m looking for boats to North Isle')).toBeVisible()
  await phone.open(`/remote-screen?mode=browser&threadId=${id}`)
  const picture = page.getByRole('img', { name: 'Agent browser' })
  await expect(picture).toBeVisible()

  // A new frame must not change any other element. Retry if something else has changed, because the agent may open
  // another page, with a new title.
  const captureFrame = () => picture.evaluate(canvas => (canvas as HTMLCanvasElement).toDataURL())
  // Each attempt takes one frame, watches the page for half a second, and takes another. It passes
  // only if the picture differs and no element has changed in between.
  await expect(async () => {
    const before = await captureFrame()
    expect(await findChangedElements(page, 500)).toEqual([])
    expect(await captureFrame()).not.toBe(before)
  }).toPass()

  // While the answer is held back, the phone must warn that agents may still be in control.
  // "Stopped" is expected only after the fault has been cleared.
  await desktop.injectFault('computer.setControlEnabled', { kind: 'held', ms: 60_000 })
  await phone.tap('Emergency stop')
  await phone.sees(/^Agents may still be controlling your computer\./)
  await desktop.clearFaults()
  await phone.sees('Stopped')
  await desktop.untilIdle(id)
})

/** Opens a page in the agent's browser, and clicks the button there that opens a dialog. */
async function openPageDialog(phone: Phone, address: string, buttonPoint: [number, number]) {
  const { page } = phone
  await phone.wasPaired()
  const id = await phone.openChat('lamp flicker')
  await phone.say('Are there any ferries?')
  await phone.sees(/I’m looking for boats to North Isle/)
  await phone.open(`/remote-screen?mode=browser&threadId=${id}`)
  await phone.tap('Take over')
  await phone.tap('More')
  await page.getByPlaceholder('Open URL…').fill(address)
  await page.keyboard.press('Enter')
  // The field disappears once the address has been submitted.
  await expect(page.getByPlaceholder('Open URL…')).toHaveCount(0)
  // The end of the host name shows whose page it is, so it must never be cut off.
  const siteEnd = address.replace(/^https:\/\/|\/[^/]*$/g, '').slice(-12)
  // For "harbour.example/ferries", the path is removed and the last 12 characters are kept, which
  // gives "bour.example".
  const site = page.getByRole('button', { name: 'Switch tab' }).getByText(siteEnd)
  // Text that is cut off extends beyond its parent, so the right edges are compared. The extra
  // pixel allows for rounding.
  const isFullyVisible = (end: Element) =>
    end.getBoundingClientRect().right <= end.parentElement!.getBoundingClientRect().right + 1
  expect(await site.evaluate(isFullyVisible)).toBe(true)
  const dialog = page.getByRole('dialog', { name: 'Page dialog' })
  // A tap does nothing until the page with the button is there, so it is repeated. The short
  // timeout leaves room for several attempts, and each one measures the picture again.
  await expect(async () => {
    // The agent's browser has another size than the computer's screen, so the defaults don't fit.
    const button = await toPhonePoint(page, buttonPoint, 'Agent browser', { width: 1024, height: 768 })
    await page.touchscreen.tap(...button)
    await expect(dialog).toBeVisible({ timeout: 2000 })
  }).toPass()
  return dialog
}

test("a page's dialog is hidden while the user annotates the page, and can be answered only while the user is in control", async ({
  phone,
}) => {
  await openPageDialog(phone, 'harbour.example/ferries', [690, 235])
  await phone.tap('More')
  await phone.tap('Send to Tarn')
  await phone.seesNoMore('Page dialog')
  // "Cancel" means something different each time in this test. Here it ends the annotation, which
  // brings the dialog back.
  await phone.tap('Cancel')
  await phone.sees('Page dialog')
  await phone.tap('Hand back')
  // This one belongs to the dialog, but without control it must only lead to the hint. The same
  // tap closes the dialog after control has been taken again.
  await phone.tap('Cancel')
  await phone.sees('Take over first to click')
  await phone.tap('Take over')
  await phone.sees('Hand back')
  await phone.tap('Cancel')
  await phone.seesNoMore('Page dialog')
})

test('a dialog from a background page shows the site that opened it', async ({ phone }) => {
  // The host begins like another site, "lights.example", but its end tells whose page it is. The
  // dialog may therefore shorten the start, never the end.
  const riddles = 'https://lights.example.riddles-for-long-nights-on-the-coast.example/'
  const question = await openPageDialog(phone, riddles, [110, 172])
  await phone.sees('Lights along the coast')
  await expect(question.getByText(/^….*on-the-coast\.example$/)).toBeVisible()
})

test("a page's dialog can be read and answered above a mobile browser's keyboard", async ({ phone }) => {
  const question = await openPageDialog(phone, 'harbour.example/ferries', [690, 235])
  const answer = question.getByPlaceholder('Type response…')
  await answer.click()
  // The lower window stands for the space that a keyboard leaves.
  await phone.page.setViewportSize({ width: 390, height: 364 })
  // The layout adapts after the resize, so the width is polled rather than read once.
  await expect.poll(async () => (await answer.boundingBox())!.width).toBeGreaterThan(120)
  for (const each of [question.getByText(/^Name for the/), answer, question.getByText('Confirm')])
    await expect(each).toBeInViewport({ ratio: 1 })
})

test('an annotated screenshot is added to a new chat, even if the screen has become unavailable', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/remote-screen')
  await expect(page.getByRole('img', { name: 'Computer screen' })).toBeVisible()
  await phone.tap('Annotate')
  // Switching windows would delete the annotations.
  await expect(page.getByRole('button', { name: 'Switch window' })).toBeDisabled()
  // The phone may have asked for the state before, so the test counts those requests and waits for
  // one more, made after the setting has changed.
  const { length } = await desktop.receivedRequests('computer.getState')
  await desktop.request('server.updateSettings', { computerUse: { enabled: false } })
  await desktop.untilReceived('computer.getState', length + 1)
  // The request has been received by now, but the phone still needs a moment to handle the answer.
  await page.waitForTimeout(300)
  const [x, y] = await toPhonePoint(page, LAMP_SWITCH)
  await phone.swipe([x - 20, y], [x + 20, y])
  await page.getByPlaceholder('Add a note for Tarn (optional)').fill('Why is this off?')
  await phone.tap('Send to Tarn')
  await expect(phone.field).toHaveValue('Why is this off?')
  await phone.send()
  await desktop.untilReceived('Why is this off?')
  const [message] = await desktop.receivedRequests('Why is this off?')
  expect(JSON.stringify(message?.payload)).toContain('annotated-screen.svg')
})

test('annotations are sent exactly as drawn, however small the keyboard makes the screenshot', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/remote-screen')
  await phone.tap('Annotate')
  // Measured and drawn at full size. The window shrinks only afterwards, and that must not alter
  // the points.
  const [x, y] = await toPhonePoint(page, LAMP_SWITCH)
  await phone.swipe([x - 20, y], [x + 20, y])
  await page.getByPlaceholder('Add a note for Tarn (optional)').click()
  await page.setViewportSize({ width: 390, height: 210 })
  const screen = page.getByRole('img', { name: 'Computer screen' })
  const isSmallButVisible = async () => {
    const { height } = (await screen.boundingBox())!
    return height > 50 && height < 100
  }
  await expect.poll(isSmallButVisible).toBe(true)
  await phone.tap('Send to Tarn')
  const preview = page.locator('img[src^="blob:"]')
  // A blob address is valid only within the page that made it, so the image is fetched there.
  const svg = await preview.evaluate(async (image: HTMLImageElement) => (await fetch(image.src)).text())
  // The first element is the whole match and is skipped. An image without a line gives null, and
  // the test fails here.
  const [, line, thickness] = /<polyline points="([^"]+)".* stroke-width="([^"]+)"/.exec(svg)!
  const points = line!.split(' ').map(point => point.split(',').map(Number))
  // The swipe was level, so every point has to be within 3 pixels of the switch's height, 172.
  for (const [, height] of points) expect(Math.abs(height! - LAMP_SWITCH[1])).toBeLessThan(3)
  // The swipe reached equally far to both sides of the switch, so its ends add up to twice 478,
  // which is 956. Ends at 412 and 545 give 957, which is 1 off and passes.
  expect(Math.abs(points[0]![0]! + points.at(-1)![0]! - 2 * LAMP_SWITCH[0])).toBeLessThan(6)
  expect(Number(thickness)).toBeLessThan(15)
})

test('when a sleeping computer is back, its screen can be opened without a reload', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/computer')
  await expect(page.getByText('Online').first()).toBeVisible()
  await desktop.goOffline()
  // The phone has to notice the loss first, or the next tap could still find the computer online.
  await expect(page.getByText('Online')).toHaveCount(0)
  await page.getByRole('button', { name: 'View computer screen' }).click()
  await expect(page.getByText(/is offline$/)).toBeVisible()
  await desktop.goOnline()
  await expect(page.getByText(/is connected$/)).toBeVisible({ timeout: 30_000 * timeoutFactor })
  await page.getByRole('button', { name: 'Live screen' }).last().click()
  await expect(page.getByRole('img', { name: 'Computer screen' })).toBeVisible()
})

test("the computer's page notices by itself when screen capture becomes available", async ({
  phone,
  desktop,
}) => {
  // Capture is switched off before the phone is paired, so the page opens with the notice. It
  // later has to vanish without a tap or a reload.
  await desktop.request('server.updateSettings', { computerUse: { capture: false } })
  await phone.wasPaired()
  await phone.open('/computer')
  await phone.sees('Screen capture unavailable')
  await desktop.request('server.updateSettings', { computerUse: { capture: true } })
  await phone.seesNoMore('Screen capture unavailable')
})

test('an activity suggestion is copied completely to the composer, even if it contains many line breaks', async ({
  phone,
}) => {
  await phone.wasPaired()
  await phone.open('/computer')
  await phone.tap('Activity suggestions')
  await phone.tap('Write the night log from notes')
  await expect(phone.page.getByPlaceholder(/^Start a chat on/)).toBeFocused()
  await phone.tap('Start a chat')
  // Without the m flag, `$` matches only at the very end, so the text's last line must have
  // arrived, and nothing may follow it.
  await expect(phone.field).toHaveValue(/ short notes\. One line for each ship\.$/)
})
