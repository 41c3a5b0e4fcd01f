/*
 * Pairs first, then opens an address without a page and follows its Home link to the root.
 */
import { expect, test } from './phone'

test('an address that the app does not have says so and leads home', async ({ phone }) => {
  await phone.pair()
  await phone.open('/no/such/place')
  await expect(phone.page.getByText('There is nothing at this address.')).toBeVisible()
  await phone.page.getByText('Home').click()
  await expect(phone.page).toHaveURL(/\/$/)
})
