// The browser's Back closes what lies on top, and leaves a page only when nothing does.
import { expect, test } from './phone'

test('Back closes a menu and the drawer, and then goes back a page', async ({ phone, page }) => {
  await phone.pair()
  const home = page.url()
  await phone.openChat('lamp flicker')
  const chat = page.url()
  // The address is checked after Back as well, because a menu would also vanish if Back had left
  // the chat.
  const at = () => expect(page).toHaveURL(chat)

  await phone.tap('Chat options')
  await phone.sees('Recap')
  await page.goBack()
  await phone.seesNoMore('Recap')
  await at()

  // Closed with a tap, it costs no press of Back later on.
  await phone.tap('Chat options')
  await page.keyboard.press('Escape')
  await phone.seesNoMore('Recap')

  // One press has to be enough here. If the menu closed with Escape had left its history entry
  // behind, this press would use it up and the address would still be the chat's.
  await page.goBack()
  await expect(page).toHaveURL(home)
  await phone.openDrawer()
  await phone.sees('Two hundred nights')
  await page.goBack()
  await expect(page).toHaveURL(home)
  await phone.seesNoMore('Close sidebar')
})

test('a filled form asks before Back closes it, and what leads on from a menu leaves no trace', async ({
  phone,
  page,
}) => {
  await phone.pair()
  await phone.open('/settings')
  const settings = page.url()
  await phone.open('/automations')
  await phone.tap('Templates')
  await phone.tap('System health check')
  await phone.fill('Name', 'Read the gauge')
  await page.goBack()
  await phone.sees('Discard what you entered?')
  // While the question is open, Back answers it with no: the form stays with its value, and only
  // the next Back asks again.
  await page.goBack()
  await phone.seesNoMore('Discard what you entered?')
  await expect(page.getByLabel('Name', { exact: true })).toHaveValue('Read the gauge')
  await page.goBack()
  await phone.tap('Discard')
  await phone.seesNoMore('Read the gauge')
  await expect(page).toHaveURL(/\/automations$/)
  // Neither the Templates menu nor the discarded form may keep a history entry, otherwise this
  // press would stay on the automations page.
  await page.goBack()
  await expect(page).toHaveURL(settings)
})
