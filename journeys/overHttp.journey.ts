// The app on a page without HTTPS, which is how a phone in the home network opens it. Browsers disable many APIs on
// such a page, for example the clipboard.
import { expect, test } from './phone'

test('text that is copied from a menu or a sheet can be pasted', async ({ phone, page }) => {
  await phone.pairOverHttp()
  expect(await page.evaluate(() => isSecureContext)).toBe(false)
  await phone.openDrawer()
  await phone.tap(/lamp flicker/)
  await page.getByText('The dimmer read the clock in UTC').click({ button: 'right' })
  await phone.tap('Copy')
  await phone.seesNoMore('Copy')
  await phone.field.click()
  await page.keyboard.press('ControlOrMeta+V')
  await expect(phone.field).toHaveValue(/^The dimmer read the clock in UTC/)

  await phone.write('')
  await phone.tap('Chat options')
  await phone.tap('Share')
  await phone.tap('Create share link')
  await phone.tap('Copy link')
  await phone.sees('Copied')
  await phone.tap('Close')
  await phone.seesNoMore('Copied')
  await phone.field.click()
  await page.keyboard.press('ControlOrMeta+V')
  await expect(phone.field).toHaveValue(/^https:/)
})
