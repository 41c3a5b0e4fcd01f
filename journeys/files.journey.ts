// What an agent did to the files can be read on the phone.
import { expect, test } from './phone'

test('a file that the agent names, and every line that changed in it', async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  await phone.openChat('lamp flicker')
  await page.getByText('src/dimmer.ts').last().click()
  await expect(page.getByText('almanac.localHour(now)')).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).click()

  await page.getByRole('button', { name: 'Chat options' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'More' }).click()
  await page.getByRole('button', { name: /^Changes \(\d\)$/ }).click()
  await page.getByRole('button', { name: 'src/dimmer.ts' }).click()
  await expect(page.getByText('now.getUTCHours()')).toBeVisible()
  await expect(page.getByText('almanac.localHour(now)')).toBeVisible()
})
