import type { Page } from '@playwright/test'
import { onPhones } from './everywhere'
import { expect, test } from './phone'

/**
 * Waits until a page that was just opened receives touches. Browsers need a moment for this, which no user notices, but
 * a fast test does.
 */
const waitForTouchEvents = (page: Page) => page.waitForTimeout(500)

test("a flowchart follows the phone's color scheme, and can be zoomed in full screen", async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Draw me a diagram of it')
  const drawing = page.getByTestId('markdown-diagram-svg').first()
  await expect(drawing.getByText('Light the lamp')).toBeVisible()
  await expect(page.getByTestId('markdown-diagram')).toHaveCount(3)
  await expect(page.getByTestId('markdown-diagram-svg').last().getByText('Search the logs')).toBeVisible()
  await expect(page.getByText('Lamp --> ((')).toBeVisible()

  const outline = drawing.locator('rect').last()
  const before = await outline.getAttribute('stroke')
  await page.emulateMedia({ colorScheme: 'dark' })
  await expect(outline).not.toHaveAttribute('stroke', before ?? '')

  await page.getByRole('button', { name: 'Expand diagram' }).first().click()
  const full = page.getByTestId('markdown-diagram-full')
  await waitForTouchEvents(page)
  const widthOf = async () => (await full.boundingBox())!.width
  const width = await widthOf()
  // The second gesture follows so quickly that it could be taken for a double tap, which would reset the zoom.
  await phone.spread([195, 400], 60, 150)
  await phone.spread([195, 400], 60, 150)
  await expect.poll(widthOf).toBeGreaterThan(1.7 * width)
  const { x } = (await full.boundingBox())!
  await phone.swipe([250, 400], [200, 400])
  await expect.poll(async () => (await full.boundingBox())!.x).toBeLessThan(x - 20)
  expect(await page.evaluate(() => visualViewport?.scale)).toBe(1)
  await page.getByRole('button', { name: 'Close' }).click()
  await expect(full).toHaveCount(0)
})

test('after the phone is rotated, a part of a zoomed diagram is still on the display', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Show me the project plan')
  const expand = page.getByRole('button', { name: 'Expand diagram' }).first()
  await expand.waitFor()
  await page.setViewportSize({ width: 844, height: 390 })
  await expand.click()
  const full = page.getByTestId('markdown-diagram-full')
  await waitForTouchEvents(page)
  for (let times = 0; times < 3; times++) await phone.spread([422, 200], 60, 300)
  for (let times = 0; times < 3; times++) await phone.swipe([800, 200], [50, 200])
  await expect.poll(async () => (await full.boundingBox())!.x).toBeLessThan(-1500)
  const { width } = (await full.boundingBox())!
  await page.setViewportSize({ width: 390, height: 844 })
  // Wait for the new layout. Until then, the diagram is where it was before.
  await expect.poll(async () => (await full.boundingBox())!.width).toBeLessThan(width)
  await expect(full).toBeInViewport()
})

test('a flat diagram can be zoomed with fingers anywhere on the display', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Show me some charts')
  const charts = page.getByRole('button', { name: 'Expand diagram' })
  await expect(charts).toHaveCount(8)
  await charts.first().click()
  const full = page.getByTestId('markdown-diagram-full')
  await full.waitFor()
  // This gesture comes too early for the diagram. It still must not zoom the app itself.
  await phone.spread([195, 780], 60, 150)
  expect(await page.evaluate(() => visualViewport?.scale)).toBe(1)
  await waitForTouchEvents(page)
  const before = (await full.boundingBox())!
  expect(before.y + before.height).toBeLessThan(740)
  await phone.spread([195, 780], 60, 150)
  await expect.poll(async () => (await full.boundingBox())!.width).toBeGreaterThan(1.2 * before.width)
  expect(await page.evaluate(() => visualViewport?.scale)).toBe(1)
})

test('charts are drawn, and a chart that is too large for any phone is shown as text', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Show me some charts')
  await expect(page.getByText('0-319999')).toBeVisible()
  await expect(page.getByTestId('markdown-diagram')).toHaveCount(8)
  await expect(page.getByTestId('markdown-diagram-svg').last().getByText('Time & date')).toBeVisible()
})

test('a Gantt chart that stays open past midnight marks the new day', async ({ phone }) => {
  const { page } = phone
  await page.clock.install()
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Show me the project plan')
  const today = page.getByTestId('markdown-diagram-svg').first().locator('path[stroke-width="2"]')
  const before = (await today.getAttribute('d')) ?? ''
  await page.clock.fastForward('24:00:00')
  await expect(today).not.toHaveAttribute('d', before)
})

onPhones('the phone apps draw diagrams and open them in full screen', async ({ phone }) => {
  await phone.wasPaired()
  // Only a new chat has room for the diagram above the message field.
  await phone.open('/?projectId=project-lighthouse')
  await phone.say('Show me the project plan')
  // Wait until the agent has finished. The reply may then be rendered again, which would interrupt a tap.
  await phone.seesNoMore('Stop')
  await phone.tap('Expand diagram')
  await phone.tap('Close')
  await phone.seesNoMore('Close')
})
