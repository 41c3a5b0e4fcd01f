// Settings apply immediately and are saved. Signing out deletes all data of the computer from the phone.
import { onPhones } from './everywhere'
import { expect, test } from './phone'

test('language and colors change immediately and are saved, and settings can be found in either language', async ({
  phone,
}) => {
  const { page } = phone
  await phone.pair()
  await phone.openDrawer()
  await page.getByRole('button', { name: 'Settings' }).click()
  await page.getByRole('button', { name: 'Appearance' }).click()
  await page.getByRole('button', { name: 'Dark' }).click()
  await page.getByRole('button', { name: '中文' }).click()
  await expect(page.getByText('强调色')).toBeVisible()

  await phone.open('/settings')
  await expect(page.getByText('退出登录')).toBeVisible()
  await expect(page.getByText('深色')).toBeVisible()
  await page.getByPlaceholder('搜索设置').fill('  LANGUAGE ')
  await expect(page.getByRole('button', { name: '外观' })).toBeVisible()
  await expect(page.getByRole('button', { name: '高级' })).toHaveCount(0)
})

test("signing out deletes the computer's data from the phone, which then needs a new code", async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/settings')
  await page.getByRole('button', { name: 'Sign out' }).click()
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Sign out' }).click()
  await expect(page.getByRole('button', { name: 'Paste a link instead' })).toBeVisible()
  await page.reload()
  await expect(page.getByRole('button', { name: 'Paste a link instead' })).toBeVisible()
  const storedData = await page.evaluate(() => JSON.stringify({ ...localStorage }))
  expect(storedData).not.toContain('lamp flicker')
})

test('if all projects are hidden, the app says where to show them again', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/settings/workspace')
  await expect(page.getByRole('switch').first()).toBeChecked()
  for (const toggle of await page.getByRole('switch').all()) await toggle.click()
  await expect(page.getByRole('switch', { checked: true })).toHaveCount(0)
  await phone.open('/projects')
  await phone.sees('All projects are hidden on this phone.')
  await phone.sees('Settings → Advanced → Shown on this phone')
})

test('new chats use the model that is selected in the settings', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/settings/advanced')
  await page.getByRole('button', { name: 'Model', exact: true }).click()
  await page.getByRole('button', { name: 'Claude' }).click()
  await page.getByRole('radio', { name: 'Claude Sonnet 5.5' }).click()
  await page.getByRole('button', { name: /^Effort/ }).click()
  await page.getByRole('radio', { name: 'Low' }).click()
  await expect(page.getByRole('button', { name: 'Effort: Low' })).toBeVisible()

  await phone.open('/')
  await phone.field.click()
  await expect(page.getByRole('button', { name: /^Model: .*Sonnet 5.5 · Low/ })).toBeVisible()
})

test('an agent that is turned off keeps its place in the list, and can be turned on again', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/settings/services')
  const first = page.getByRole('switch').first()
  await first.click()
  await expect(first).not.toBeChecked()
  await first.click()
  await expect(first).toBeChecked()
  const sentSettings = (await desktop.receivedRequests('server.updateSettings')).map(({ payload }) => payload)
  expect(sentSettings).toEqual([
    { providers: { codex: { enabled: false } } },
    { providers: { codex: { enabled: true } } },
  ])
})

test('another device can be signed out, and an unused pairing code can be revoked', async ({
  phone,
  desktop,
  browser,
}) => {
  const { page } = phone
  await phone.pair()
  const other = await browser.newPage()
  await other.goto(await desktop.newPairingLink())
  await other.waitForURL(`${desktop.origin}/`)
  await desktop.newPairingLink()

  await phone.open('/settings/devices')
  await page.getByRole('button', { name: /^Remove/ }).click()
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Remove' }).click()
  await expect(page.getByRole('button', { name: /^Remove/ })).toHaveCount(0)
  await expect(other.getByText('This phone was removed from your computer.')).toBeVisible()

  await page.getByRole('button', { name: /^Revoke/ }).click()
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Revoke' }).click()
  await expect(page.getByText('Pairing links')).toHaveCount(0)
  await other.close()
})

test('a problem report is sent only after the user has reviewed it', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/settings')
  await page.getByRole('button', { name: 'Report a problem' }).click()
  const review = page.getByRole('button', { name: 'Review before sending' })
  await expect(review).toBeDisabled()
  await page.getByLabel('Describe the problem').fill('  The lamp flickers. ')
  await review.click()
  await expect(page.getByText('The lamp flickers.', { exact: true })).toBeVisible()
  await expect(page.getByText('Diagnostic summary')).toBeVisible()
  await page.getByRole('button', { name: 'Submit feedback' }).click()
  await page.getByRole('button', { name: 'Confirm and submit' }).click()
  await expect(page.getByText(/^Report ID: \w{8}$/)).toBeVisible()
  await page.getByRole('button', { name: 'Done' }).click()
  await page.getByRole('button', { name: 'Report a problem' }).click()
  await expect(page.getByLabel('Describe the problem')).toHaveValue('')
})

test('Back leads to the settings, even if the page was opened by its address', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/settings/appearance')
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page).toHaveURL(/\/settings$/)
  await expect(page.getByText('Change computer')).toBeVisible()
  await page.getByRole('tab', { name: 'Chat' }).click()
  await expect(phone.field).toBeVisible()
})

test('closing an unfinished problem report asks for confirmation', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/settings')
  await page.getByRole('button', { name: 'Report a problem' }).click()
  const sheet = page.getByTestId('report-problem-sheet')
  const description = sheet.getByLabel('Describe the problem')
  await description.fill('The lamp')
  const close = sheet.getByRole('button', { name: 'Close', exact: true })
  await close.click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect(description).toHaveValue('The lamp')
  await close.click()
  await page.getByRole('button', { name: 'Discard' }).click()
  await expect(sheet).toBeHidden()
})

test("a problem report can be closed while the computer doesn't respond", async ({
  phone,
  page,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.open('/settings')
  const reportButton = page.getByRole('button', { name: 'Report a problem' })
  await reportButton.click()
  const sheet = page.getByTestId('report-problem-sheet')
  await sheet.getByLabel('Describe the problem').fill('The lamp')
  await desktop.stall()
  await sheet.getByRole('button', { name: 'Review before sending' }).click()
  await sheet.getByRole('button', { name: 'Close', exact: true }).click()
  await page.getByRole('button', { name: 'Discard' }).click()
  await expect(sheet).toBeHidden()
  await reportButton.click()
  await expect(sheet.getByLabel('Describe the problem')).toHaveValue('')
})

test('a problem report contains all that the user has typed, and its late response leaves the next report alone', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.open('/settings')
  const reportButton = page.getByRole('button', { name: 'Report a problem' })
  await reportButton.click()
  const description = page.getByLabel('Describe the problem')
  await description.fill('The lamp')
  await desktop.injectFault('server.prepareDevsReport', { kind: 'late', ms: 600_000 })
  const reviewButton = page.getByRole('button', { name: 'Review before sending' })
  await reviewButton.click()
  await expect(reviewButton).toBeDisabled()
  await description.fill('The lamp is')
  await desktop.clearFaults()
  await description.pressSequentially(' broken', { delay: 200 })
  await expect(page.getByText('What will be sent')).toBeVisible()
  await expect(page.getByText('The lamp is broken', { exact: true }).filter({ visible: true })).toBeVisible()
  expect(await desktop.receivedRequests('server.prepareDevsReport')).toHaveLength(2)

  await desktop.injectFault('server.submitDevsReport', { kind: 'late', ms: 600_000 })
  await page.getByRole('button', { name: 'Submit feedback' }).click()
  await page.getByRole('button', { name: 'Confirm and submit' }).click()
  await page.getByTestId('report-problem-sheet').getByRole('button', { name: 'Close', exact: true }).click()
  await page.getByTestId('confirm-action-1').click()
  await reportButton.click()
  await description.fill('The door')
  await desktop.clearFaults()
  await page.waitForTimeout(1000)
  await expect(description).toHaveValue('The door')
})

test('the HTML page has the language and the color scheme of the app', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/settings/appearance')
  const languageAndScheme = () =>
    page.evaluate(() => [
      document.documentElement.lang,
      getComputedStyle(document.documentElement).colorScheme,
    ])
  expect(await languageAndScheme()).toEqual(['en', 'light'])
  await page.getByRole('button', { name: 'Dark', exact: true }).click()
  await page.getByRole('button', { name: '中文' }).click()
  await expect.poll(languageAndScheme).toEqual(['zh-CN', 'dark'])
})

onPhones('a notification that was turned off stays off after a restart', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/customize')
  await phone.sees('All on')
  await phone.tap('Notifications')
  await phone.tap('Agent finished')
  await phone.startAgain()
  await phone.open('/customize')
  await phone.sees('Notifications')
  await phone.seesNoMore('All on')
})
