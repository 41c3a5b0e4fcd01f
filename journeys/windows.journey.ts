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
  // A page of the same browser context shares its storage with the first one, as two windows of a
  // browser do.
  const other = new Phone(await page.context().newPage(), desktop)
  await other.open('/settings/workspace')
  const [switches, otherSwitches] = [phone, other].map(({ page }) => page.getByRole('switch'))
  await expect(otherSwitches!.nth(1)).toBeChecked()
  await switches!.nth(0).click()
  // The second window must know of the first change before it makes its own.
  await expect(otherSwitches!.nth(0)).not.toBeChecked()
  await otherSwitches!.nth(1).click()
  await expect(switches!.nth(1)).not.toBeChecked()
  // If the second window had saved an outdated list, the first project would be visible again
  // here.
  await expect(switches!.nth(0)).not.toBeChecked()
  await other.page.close()
})

test('messages of a Tarnbot that were read in one window are also read in the other', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.open('/tarnbots')
  const other = new Phone(await page.context().newPage(), desktop)
  await other.open('/tarnbots')
  const dots = [phone, other].map(({ page }) =>
    page.getByTestId('tarnbots-row').getByTestId('tarnbot-status-dot-unread'),
  )
  // The demo may start with unread messages, so everything below is counted relative to this
  // number.
  const before = await dots[0]!.count()
  for (const tarnbotId of ['tarnbot-ada', 'tarnbot-moth']) await desktop.addLongChat(1, { tarnbotId })
  for (const dot of dots) await expect(dot).toHaveCount(before + 2)
  await phone.tap('Ada')
  // Ada was read in the first window, so one of the two new dots must go in the second. The first
  // has left the list and is checked after it has returned.
  await expect(dots[1]!).toHaveCount(before + 1)
  await other.tap('Moth')
  await phone.open('/tarnbots')
  await expect(dots[0]!).toHaveCount(before)
  await other.page.close()
})

test('removing the phone, pairing it again and signing out apply to all windows', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.pair()
  await phone.seesWorkspace()
  const other = new Phone(await page.context().newPage(), desktop)
  await other.open('/')
  await other.seesWorkspace()
  await desktop.request('server.revokeOtherAuthClients', {})
  for (const each of [phone, other]) await each.sees('This phone was removed from your computer.')

  await phone.tap('Pair again')
  // Only the first window gets the link. The second must recover without any action of its own.
  await phone.pasteLink(await desktop.newPairingLink())
  await other.seesNoMore('This phone was removed from your computer.')
  await other.say('Is the lamp lit?')
  await other.sees(/^You said/)
  // Counted after the phone was paired again and before it signs out, so that the sign-out is the
  // only difference.
  const before = await listDevices(desktop)
  await other.open('/settings')
  await other.page.getByRole('button', { name: 'Sign out' }).click()
  // Both buttons are called "Sign out", so the second is looked up within the confirmation.
  await other.page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Sign out' }).click()
  for (const each of [phone, other]) await each.sees('Scan the code')
  // The screen can change before the computer has removed the device, hence the poll. Exactly one
  // entry goes, since the two windows count as one device.
  await expect.poll(async () => (await listDevices(desktop)).length).toBe(before.length - 1)

  await other.pasteLink(await desktop.newPairingLink())
  await phone.seesWorkspace()
  await other.page.close()
})

test("if the browser can't store secrets, each window has its own pairing", async ({
  phone,
  page,
  desktop,
}) => {
  // Both windows are created before either loads the app, because an init script only affects
  // pages that are loaded after it was added.
  const other = new Phone(await page.context().newPage(), desktop)
  // Browsers don't offer this API on pages that were loaded from another machine without HTTPS.
  for (const each of [phone, other])
    await each.page.addInitScript(() => Reflect.deleteProperty(Crypto.prototype, 'subtle'))
  await phone.pairByLink()
  await phone.write('Not sent yet')
  await other.open('/')
  // The first window is already paired, but here its pairing isn't shared.
  await other.sees('Scan the code')
  await other.pasteLink(await desktop.newPairingLink())
  await other.seesWorkspace()
  // The draft was written before the second window was paired. Sending it now shows that the other
  // pairing has neither replaced that of this window nor cost it the text.
  await phone.send()
  await phone.sees(/^You said: “Not sent yet”/)
  await other.seesWorkspace()
  await other.page.close()
})
