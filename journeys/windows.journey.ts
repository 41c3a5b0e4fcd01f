// Two windows of one browser are the same phone: what the user does in one window also applies to the other.
import type { DemoDesktop } from '@tarn/demo-desktop'
import { expect, Phone, test } from './phone'

const listDevices = (desktop: DemoDesktop) =>
  desktop.request('server.listAuthClients', {}) as Promise<readonly unknown[]>

test('projects that are hidden in one window stay hidden when the other window hides more', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.open('/settings/workspace')
  const beside = new Phone(await page.context().newPage(), desktop)
  await beside.open('/settings/workspace')
  const [here, there] = [phone, beside].map(({ page }) => page.getByRole('switch'))
  await expect(there!.nth(1)).toBeChecked()
  await here!.nth(0).click()
  await expect(there!.nth(0)).not.toBeChecked()
  await there!.nth(1).click()
  await expect(here!.nth(1)).not.toBeChecked()
  await expect(here!.nth(0)).not.toBeChecked()
  await beside.page.close()
})

test('messages of a Tarnbot that were read in one window are also read in the other', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.open('/tarnbots')
  const beside = new Phone(await page.context().newPage(), desktop)
  await beside.open('/tarnbots')
  const dots = [phone, beside].map(({ page }) =>
    page.getByTestId('tarnbots-row').getByTestId('tarnbot-status-dot-unread'),
  )
  const before = await dots[0]!.count()
  for (const tarnbotId of ['tarnbot-ada', 'tarnbot-moth']) await desktop.addLongChat(1, { tarnbotId })
  for (const dot of dots) await expect(dot).toHaveCount(before + 2)
  await phone.tap('Ada')
  await expect(dots[1]!).toHaveCount(before + 1)
  await beside.tap('Moth')
  await phone.open('/tarnbots')
  await expect(dots[0]!).toHaveCount(before)
  await beside.page.close()
})

test('removing the phone, pairing it again and signing out apply to all windows', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.pair()
  await phone.seesWorkspace()
  const beside = new Phone(await page.context().newPage(), desktop)
  await beside.open('/')
  await beside.seesWorkspace()
  await desktop.request('server.revokeOtherAuthClients', {})
  for (const each of [phone, beside]) await each.sees('This phone was removed from your computer.')

  await phone.tap('Pair again')
  await phone.pasteLink(await desktop.newPairingLink())
  await beside.seesNoMore('This phone was removed from your computer.')
  await beside.say('Is the lamp lit?')
  await beside.sees(/^You said/)
  const before = await listDevices(desktop)
  await beside.open('/settings')
  await beside.page.getByRole('button', { name: 'Sign out' }).click()
  await beside.page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Sign out' }).click()
  for (const each of [phone, beside]) await each.sees('Scan the code')
  await expect.poll(async () => (await listDevices(desktop)).length).toBe(before.length - 1)

  await beside.pasteLink(await desktop.newPairingLink())
  await phone.seesWorkspace()
  await beside.page.close()
})

test("if the browser can't store secrets, each window has its own pairing", async ({
  phone,
  page,
  desktop,
}) => {
  const beside = new Phone(await page.context().newPage(), desktop)
  // Browsers don't offer this API on pages that were loaded from another machine without HTTPS.
  for (const each of [phone, beside])
    await each.page.addInitScript(() => Reflect.deleteProperty(Crypto.prototype, 'subtle'))
  await phone.pairByLink()
  await phone.write('Not sent yet')
  await beside.open('/')
  await beside.sees('Scan the code')
  await beside.pasteLink(await desktop.newPairingLink())
  await beside.seesWorkspace()
  await phone.send()
  await phone.sees(/^You said: “Not sent yet”/)
  await beside.seesWorkspace()
  await beside.page.close()
})
