// The computer in the hand: its screen and its agents' browsers are watched, taken over and stopped from the phone.
import type { Page } from '@playwright/test'
import { expect, type Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

/** An agent is at work for as long as somebody watches it. */
test.use({ speed: 1 })

const SCREEN_SIZE = { width: 1280, height: 800 }
/** On the demo computer's screen. */
const LAMP_SWITCH = [478, 172] as const
const NIGHT_LOG_FIELD = [700, 240] as const

/** Where a pixel of the computer's screen, or of an agent's browser, is seen on the phone. */
async function toPhonePoint(
  page: Page,
  [x, y]: readonly [number, number],
  name = 'Computer screen',
  { width, height } = SCREEN_SIZE,
): Promise<[number, number]> {
  const stage = (await page.getByRole('img', { name }).boundingBox())!
  const scale = Math.min(stage.width / width, stage.height / height)
  return [
    stage.x + stage.width / 2 + (x - width / 2) * scale,
    stage.y + stage.height / 2 + (y - height / 2) * scale,
  ]
}

/** The kinds of elements that change. */
const findChangedElements = (page: Page, ms: number): Promise<string[]> =>
  page.evaluate(async time => {
    const nodeNames = new Set<string>()
    const observer = new MutationObserver(changes => {
      for (const { target } of changes) nodeNames.add(target.nodeName)
    })
    observer.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true })
    await new Promise(resolve => setTimeout(resolve, time))
    observer.disconnect()
    return [...nodeNames]
  }, ms)

const tapScreen = async (page: Page, place: readonly [number, number]) =>
  page.touchscreen.tap(...(await toPhonePoint(page, place)))

async function takeOverScreen(phone: Phone): Promise<void> {
  await phone.open('/remote-screen')
  await expect(phone.page.getByRole('img', { name: 'Computer screen' })).toBeVisible()
  await phone.tap('Take over')
}

test('a switch on the computer is flipped, a note typed there in two languages, and control handed back', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.pair()
  await takeOverScreen(phone)
  await tapScreen(page, LAMP_SWITCH)
  await desktop.untilReceived('computer.input.click')
  const [click] = await desktop.receivedRequests('computer.input.click')
  expect(
    Math.hypot(Number(click?.payload.x) - LAMP_SWITCH[0], Number(click?.payload.y) - LAMP_SWITCH[1]),
  ).toBeLessThan(3)

  await tapScreen(page, NIGHT_LOG_FIELD)
  await phone.tap('Keyboard')
  await page.keyboard.type('ahoy ')
  const keyboard = await page.context().newCDPSession(page)
  for (const text of ['d', 'deng', 'deng ta']) {
    await keyboard.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })
  }
  await keyboard.send('Input.insertText', { text: '灯塔' })
  await expect(async () => {
    const typed = await desktop.receivedRequests('computer.typeText')
    expect(typed.map(({ payload }) => payload.text).join('')).toBe('ahoy 灯塔')
  }).toPass()
  await phone.tap('Done')

  await phone.tap('Hand back')
  await tapScreen(page, LAMP_SWITCH)
  await phone.sees('Take over first to click')
  expect(await desktop.receivedRequests('computer.input.click')).toHaveLength(2)
})

test('another window is seen whole, also from a screen that was zoomed', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/remote-screen')
  await expect(page.getByRole('img', { name: 'Computer screen' })).toBeVisible()
  await phone.spread([200, 500], 60, 180)
  await phone.sees('Reset')
  await phone.tap('Switch window')
  await phone.tap('Harbour control')
  await phone.seesNoMore('Reset')
})

test('on a turned phone the way back from a zoom stands beside the controls', async ({ phone }) => {
  const { page } = phone
  const placeOf = async (name: string) => (await page.getByRole('button', { name }).boundingBox())!
  await page.setViewportSize({ width: 844, height: 390 })
  await phone.wasPaired()
  await takeOverScreen(phone)
  await phone.sees('Hand back')
  await phone.spread([300, 200], 60, 180)
  const { x, width } = await placeOf('Reset')
  expect(x + width).toBeLessThan((await placeOf('Hand back')).x)
})

test('a drag whose link is cut never reaches the computer, however soon it is back', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.pair()
  await takeOverScreen(phone)
  const from = await toPhonePoint(page, [300, 110])
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.waitForTimeout(450)
  await page.mouse.move(from[0] + 60, from[1] + 30, { steps: 4 })
  await desktop.goOffline()
  await page.mouse.up()
  await desktop.goOnline()
  await phone.sees('Take over')
  await expect(page.getByText('Offline')).toHaveCount(0)
  await page.waitForTimeout(1000)
  expect(await desktop.receivedRequests('computer.drag')).toEqual([])
})

test('an agent’s browser is watched live, and a stop is only said when everything stands still', async ({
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

  // New pictures draw nothing but themselves. The agent may open another page meanwhile, whose title is new.
  const captureFrame = () => picture.evaluate(canvas => (canvas as HTMLCanvasElement).toDataURL())
  await expect(async () => {
    const before = await captureFrame()
    expect(await findChangedElements(page, 500)).toEqual([])
    expect(await captureFrame()).not.toBe(before)
  }).toPass()

  await desktop.injectFault('computer.setControlEnabled', { kind: 'held', ms: 60_000 })
  await phone.tap('Emergency stop')
  await phone.sees(/^Agents may still be controlling your computer\./)
  await desktop.clearFaults()
  await phone.sees('Stopped')
  await desktop.untilIdle(id)
})

/** Opens a page in the agent's browser and presses where it asks something. */
async function openPageDialog(phone: Phone, address: string, place: [number, number]) {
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
  await expect(page.getByPlaceholder('Open URL…')).toHaveCount(0)
  // Its end says whose page it is, and is never cut off.
  const siteEnd = address.replace(/^https:\/\/|\/[^/]*$/g, '').slice(-12)
  const site = page.getByRole('button', { name: 'Switch tab' }).getByText(siteEnd)
  const isFullyVisible = (end: Element) =>
    end.getBoundingClientRect().right <= end.parentElement!.getBoundingClientRect().right + 1
  expect(await site.evaluate(isFullyVisible)).toBe(true)
  const dialog = page.getByRole('dialog', { name: 'Page dialog' })
  await expect(async () => {
    const button = await toPhonePoint(page, place, 'Agent browser', { width: 1024, height: 768 })
    await page.touchscreen.tap(...button)
    await expect(dialog).toBeVisible({ timeout: 2000 })
  }).toPass()
  return dialog
}

test('what a page asks can wait: it is marked for the agent, and taken over again before it is answered', async ({
  phone,
}) => {
  await openPageDialog(phone, 'harbour.example/ferries', [690, 235])
  await phone.tap('More')
  await phone.tap('Send to Tarn')
  await phone.seesNoMore('Page dialog')
  await phone.tap('Cancel')
  await phone.sees('Page dialog')
  await phone.tap('Hand back')
  await phone.tap('Cancel')
  await phone.sees('Take over first to click')
  await phone.tap('Take over')
  await phone.sees('Hand back')
  await phone.tap('Cancel')
  await phone.seesNoMore('Page dialog')
})

test('a page that asks from behind another one is named by its own site', async ({ phone }) => {
  const riddles = 'https://lights.example.riddles-for-long-nights-on-the-coast.example/'
  const question = await openPageDialog(phone, riddles, [110, 172])
  await phone.sees('Lights along the coast')
  await expect(question.getByText(/^….*on-the-coast\.example$/)).toBeVisible()
})

test('what a page asks is read and answered above a browser’s keyboard', async ({ phone }) => {
  const question = await openPageDialog(phone, 'harbour.example/ferries', [690, 235])
  const answer = question.getByPlaceholder('Type response…')
  await answer.click()
  await phone.page.setViewportSize({ width: 390, height: 364 })
  await expect.poll(async () => (await answer.boundingBox())!.width).toBeGreaterThan(120)
  for (const each of [question.getByText(/^Name for the/), answer, question.getByText('Confirm')])
    await expect(each).toBeInViewport({ ratio: 1 })
})

test('a marked picture of the screen goes into a new chat, also when that screen is gone meanwhile', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/remote-screen')
  await expect(page.getByRole('img', { name: 'Computer screen' })).toBeVisible()
  await phone.tap('Annotate')
  // The marks would be gone.
  await expect(page.getByRole('button', { name: 'Switch window' })).toBeDisabled()
  const { length } = await desktop.receivedRequests('computer.getState')
  await desktop.request('server.updateSettings', { computerUse: { enabled: false } })
  await desktop.untilReceived('computer.getState', length + 1)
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

test('marks are sent as they were drawn, however little a browser’s keyboard leaves of the picture', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/remote-screen')
  await phone.tap('Annotate')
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
  const sent = await preview.evaluate(async (shown: HTMLImageElement) => (await fetch(shown.src)).text())
  const [, line, thickness] = /<polyline points="([^"]+)".* stroke-width="([^"]+)"/.exec(sent)!
  const places = line!.split(' ').map(place => place.split(',').map(Number))
  for (const [, height] of places) expect(Math.abs(height! - LAMP_SWITCH[1])).toBeLessThan(3)
  expect(Math.abs(places[0]![0]! + places.at(-1)![0]! - 2 * LAMP_SWITCH[0])).toBeLessThan(6)
  expect(Number(thickness)).toBeLessThan(15)
})

test('a computer that sleeps is waited for, and is there again without a reload', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/computer')
  await expect(page.getByText('Online').first()).toBeVisible()
  await desktop.goOffline()
  await expect(page.getByText('Online')).toHaveCount(0)
  await page.getByRole('button', { name: 'View computer screen' }).click()
  await expect(page.getByText(/is offline$/)).toBeVisible()
  await desktop.goOnline()
  await expect(page.getByText(/is connected$/)).toBeVisible({ timeout: 30_000 * timeoutFactor })
  await page.getByRole('button', { name: 'Live screen' }).last().click()
  await expect(page.getByRole('img', { name: 'Computer screen' })).toBeVisible()
})

test('the page of the computer finds out by itself that its screen may be shown', async ({
  phone,
  desktop,
}) => {
  await desktop.request('server.updateSettings', { computerUse: { capture: false } })
  await phone.wasPaired()
  await phone.open('/computer')
  await phone.sees('Screen capture unavailable')
  await desktop.request('server.updateSettings', { computerUse: { capture: true } })
  await phone.seesNoMore('Screen capture unavailable')
})

test('an idea of the computer stands whole in the field, wherever its author put its end', async ({
  phone,
}) => {
  await phone.wasPaired()
  await phone.open('/computer')
  await phone.tap('Activity suggestions')
  await phone.tap('Write the night log from notes')
  await phone.tap('Start a chat')
  await expect(phone.field).toHaveValue(/ short notes\. One line for each ship\.$/)
})
