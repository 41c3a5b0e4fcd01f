// What the user sets holds at once and stays, and signing out leaves nothing of the computer on the phone.
import { expect, test } from './phone'

test('language and colours change at once and stay, and a setting is found in either language', async ({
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

test('a phone that signs out needs a new code', async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  await phone.open('/settings')
  await page.getByRole('button', { name: 'Sign out' }).click()
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Sign out' }).click()
  await expect(page.getByRole('button', { name: 'Paste a link instead' })).toBeVisible()
  await page.reload()
  await expect(page.getByRole('button', { name: 'Paste a link instead' })).toBeVisible()
  const kept = await page.evaluate(() => JSON.stringify({ ...localStorage }))
  expect(kept).not.toContain('lamp flicker')
})
