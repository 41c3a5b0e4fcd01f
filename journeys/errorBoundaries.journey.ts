// Tests that a message replaces any part of the app that can't be rendered, and that the rest still works.
import { expect, test } from './phone'

test.describe('within a page', () => {
  test.use({ gallery: true })

  test("an error in a row, a sheet or a page doesn't affect the rest of the app", async ({ phone, page }) => {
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

test('an error in the frame around all pages shows a message, and the app can be restarted', async ({
  phone,
  page,
}) => {
  await phone.pair()
  await phone.seesWorkspace()
  let replacements = 0
  await page.route('**/*.js', async route => {
    const response = await route.fetch()
    const code = await response.text()
    // This text occurs once in the app's code, in an expression that runs while the frame around all pages is rendered.
    // Replacing it makes the rendering fail.
    const body = code.replace('"persistent frame"', () => {
      replacements++
      return '(()=>{throw Error("on purpose")})()'
    })
    await route.fulfill({ response, body, headers: { ...response.headers(), 'cache-control': 'no-store' } })
  })
  await phone.open('/settings')
  await expect(page.getByText('Something went wrong.')).toBeVisible()
  expect(replacements).toBe(1)
  // Another script may still be loading.
  await page.unrouteAll({ behavior: 'wait' })
  await page.getByRole('button', { name: 'Restart Tarn' }).click()
  await expect(phone.field).toBeVisible()
})
