import type { Page } from '@playwright/test'
import { onPhones } from './everywhere'
import { expect, test } from './phone'

/** A browser gives a page just opened its fingers only after a moment. Nobody pinches that soon, but a quick machine does. */
const waitForTouchEvents = (page: Page) => page.waitForTimeout(500)

test('a flowchart is drawn, follows the colours of the phone, and opens to be read up close', async ({
  phone,
}) => {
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
  // The second follows so fast that it could be taken for a double tap, which would undo the first.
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

test('the whole display answers to fingers on a drawing that is only a strip', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Show me some charts')
  const charts = page.getByRole('button', { name: 'Expand diagram' })
  await expect(charts).toHaveCount(8)
  await charts.first().click()
  const full = page.getByTestId('markdown-diagram-full')
  await full.waitFor()
  // Too early for the drawing, but never meant for the app around it.
  await phone.spread([195, 780], 60, 150)
  expect(await page.evaluate(() => visualViewport?.scale)).toBe(1)
  await waitForTouchEvents(page)
  const before = (await full.boundingBox())!
  expect(before.y + before.height).toBeLessThan(740)
  await phone.spread([195, 780], 60, 150)
  await expect.poll(async () => (await full.boundingBox())!.width).toBeGreaterThan(1.2 * before.width)
  expect(await page.evaluate(() => visualViewport?.scale)).toBe(1)
})

test('charts are drawn, and one that no phone could paint stays as it was written', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Show me some charts')
  await expect(page.getByText('0-319999')).toBeVisible()
  await expect(page.getByTestId('markdown-diagram')).toHaveCount(8)
  await expect(page.getByTestId('markdown-diagram-svg').last().getByText('Time & date')).toBeVisible()
})

test('a plan that stays open over midnight marks the new day', async ({ phone }) => {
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

onPhones('phones draw diagrams and open them', async ({ phone }) => {
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Show me the project plan')
  // A reply that just ended may be drawn anew under the finger.
  await phone.seesNoMore('Stop')
  await phone.tap('Expand diagram')
  await phone.tap('Close')
  await phone.seesNoMore('Close')
})
