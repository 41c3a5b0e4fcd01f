// The app on a page without HTTPS, which is how a phone in the home network opens it. Browsers disable many APIs on
// such a page, for example the clipboard.
import { navigateWithoutReload } from './appPaths'
import { expect, test } from './phone'

test('text that is copied from a menu or a sheet can be pasted', async ({ phone, page }) => {
  await phone.pairOverHttp()
  // Checks the precondition: in a secure context, the clipboard API would be available, and the
  // test would no longer cover pages without HTTPS.
  expect(await page.evaluate(() => isSecureContext)).toBe(false)
  await phone.openDrawer()
  await phone.tap(/lamp flicker/)
  await page.getByText('The dimmer read the clock in UTC').click({ button: 'right' })
  await phone.tap('Copy')
  await phone.seesNoMore('Copy')
  await phone.field.click()
  await page.keyboard.press('ControlOrMeta+V')
  await expect(phone.field).toHaveValue(/^The dimmer read the clock in UTC/)

  // The first pasted text must be removed, because the pattern below expects the field to start
  // with the link.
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

test('after a reload and a new pairing, a Tarnbot that has replied in the meantime has an unread dot', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.pairOverHttp()
  await navigateWithoutReload(page, '/tarnbots')
  const moth = page.getByRole('button', { name: /^Moth, / })
  const dot = moth.getByTestId('tarnbot-status-dot-unread')
  await expect(moth).toBeVisible()
  // Without a dot at the start, the dot at the end must come from the reply that is added in
  // between.
  await expect(dot).toHaveCount(0)
  // Leaving the page stops the app, so it can't see the reply arrive.
  await page.goto('about:blank')
  await desktop.addLongChat(10, { tarnbotId: 'tarnbot-moth' })
  await phone.pairOverHttp()
  await navigateWithoutReload(page, '/tarnbots')
  await expect(dot).toBeVisible()
  const ada = page.getByRole('button', { name: /^Ada, / })
  // Ada got no new reply, so her missing dot shows that the app doesn't simply mark every Tarnbot
  // as unread.
  await expect(ada.getByTestId('tarnbot-status-dot-unread')).toHaveCount(0)
})
