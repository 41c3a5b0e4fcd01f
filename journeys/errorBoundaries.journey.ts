// What can't be drawn says so, and leaves the rest of the app to the user.
import { expect, test } from './phone'

test.describe('within a page', () => {
  test.use({ gallery: true })

  test('an odd row, an odd sheet and an odd page cost themselves alone', async ({ phone, page }) => {
    await phone.wasPaired()
    await phone.open('/gallery?section=faults')
    await expect(page.getByText('Couldn’t display this.')).toHaveCount(1)

    await page.getByRole('button', { name: 'Open a broken sheet' }).click()
    await expect(page.getByRole('dialog').getByText('Couldn’t display this.')).toBeVisible()
    await page.keyboard.press('Escape')

    await page.getByRole('button', { name: 'Break this page' }).click()
    await expect(page.getByText('Couldn’t display this page')).toBeVisible()
    await phone.seesWorkspace()
    await page.getByRole('button', { name: 'Try again' }).click()
    await expect(page.getByRole('button', { name: 'Break this page' })).toBeVisible()
    await page.getByRole('button', { name: 'Break this page' }).click()
    await page.getByRole('button', { name: 'Home' }).click()
    await expect(phone.field).toBeVisible()
  })
})

test('an app whose own frame breaks says so, and starts again', async ({ phone, page }) => {
  await phone.pair()
  await phone.seesWorkspace()
  let replacements = 0
  await page.route('**/*.js', async route => {
    const response = await route.fetch()
    const code = await response.text()
    // Said once in the app's code, while the frame around all screens is drawn.
    const body = code.replace('"persistent frame"', () => {
      replacements++
      return '(()=>{throw Error("on purpose")})()'
    })
    await route.fulfill({ response, body, headers: { ...response.headers(), 'cache-control': 'no-store' } })
  })
  await phone.open('/settings')
  await expect(page.getByText('Something went wrong.')).toBeVisible()
  expect(replacements).toBe(1)
  // Another file may be on its way still.
  await page.unrouteAll({ behavior: 'wait' })
  await page.getByRole('button', { name: 'Restart Tarn' }).click()
  await expect(phone.field).toBeVisible()
})
