// An answer that comes late leads on only whoever still waits for it.
import type { DemoDesktop } from '@tarn/demo-desktop'
import { type AnyPhone, everywhere } from './everywhere'
import { expect, Phone, test } from './phone'
import { hold as holdDown } from './rights'

/** Until the desktop behaves. */
const hold = (desktop: DemoDesktop, tag: string, times = 1) =>
  desktop.misbehave(tag, { kind: 'late', ms: 28_000 }, times)

/**
 * The ids are collected when this is awaited, and the returned function asks the desktop again on
 * each call. It yields the first thread that wasn't there before, or undefined as long as there is
 * none.
 */
const forkOf = async (desktop: DemoDesktop) => {
  const known = new Set((await desktop.threads()).map(({ id }) => id))
  return async () => (await desktop.threads()).find(({ id }) => !known.has(id))
}

async function fork({ page }: Phone) {
  const choice = page.getByText('Fork chat from here', { exact: true })
  // The 700 ms between mouse down and mouse up make this a long press. If the menu entry doesn't
  // show within two seconds, the whole press is repeated, not just the check.
  await expect(async () => {
    await page.getByText('The lamp flickers after sunset.').last().click({ delay: 700 })
    await expect(choice).toBeVisible({ timeout: 2000 })
  }).toPass()
  await choice.click()
}

test('a fork opens for whoever waits, and not over the chat that was opened meanwhile', async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  const lamp = await phone.openChat('lamp flicker')
  // This has to come before the fork. Otherwise the new chat would count as known, and the poll
  // below would never find it.
  const made = await forkOf(desktop)
  await hold(desktop, 'orchestration.dispatchCommand')
  await fork(phone)
  // The desktop already has the new chat while its answer to the phone is still held back. From
  // here on, the user can move elsewhere with the fork certain to exist.
  await expect.poll(made).toBeTruthy()
  await phone.tap(/^Awaiting approval/)
  // Wait until the page has really left the lamp chat, because `page.url()` in the next line reads
  // the address at once, without waiting.
  await expect(page).not.toHaveURL(new RegExp(lamp))
  const other = page.url()
  await phone.write('Try the other valve')
  await desktop.behave()
  // The address is already right, so the check below would pass immediately. The pause gives the
  // late answer time to lead the user away wrongly.
  await page.waitForTimeout(1000)
  await expect(page).toHaveURL(other)
  await expect(phone.field).toHaveValue('Try the other valve')

  // The counterpart: nothing is held now and the user stays, so this fork has to open.
  await phone.openChat('lamp flicker')
  await fork(phone)
  await expect(page).not.toHaveURL(new RegExp(lamp))
})

test('a task that is deleted late closes its own page, and no other', async ({ phone, desktop, page }) => {
  await phone.wasPaired()
  await phone.open('/settings')
  await phone.open('/automations')
  const list = page.url()
  // Returns as soon as the desktop has the request, with the answer still held. The caller then
  // decides whether the user stays on the task's page or leaves it.
  const remove = async (name: string) => {
    await page.getByRole('button', { name }).click()
    await page.getByText('Delete task', { exact: true }).click()
    // The hold covers one request, so it is set again for each task, and before the click that
    // sends the request.
    await hold(desktop, 'automation.delete')
    await page.getByRole('button', { name: 'Delete', exact: true }).click()
    await desktop.untilReceived('automation.delete')
  }
  await remove('Look after the lamp')
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page).toHaveURL(list)
  await desktop.behave()
  await page.waitForTimeout(1000)
  await expect(page).toHaveURL(list)

  await remove('Tides for the ferry')
  // The page is still open while the answer is held. This shows that the answer, and not the
  // click, leads back to the list.
  await expect(page).not.toHaveURL(list)
  await desktop.behave()
  await expect(page).toHaveURL(list)
})

test('a form that is saved late closes itself, and not the one that was opened since', async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/automations')
  const name = page.getByLabel('Name', { exact: true })
  const begin = async (text: string) => {
    await phone.tap('Templates')
    await phone.tap('System health check')
    await name.fill(text)
  }
  await begin('Read the gauge')
  await hold(desktop, 'automation.create')
  await phone.tap('Create')
  await desktop.untilReceived('automation.create')
  // The desktop has the request by now, so canceling closes the form but doesn't prevent the task.
  // That is why both names are expected in the list at the end.
  await phone.tap('Cancel')
  await phone.seesNoMore('New scheduled task')
  await begin('Oil the hinges')
  await desktop.behave()
  await page.waitForTimeout(1000)
  await expect(name).toHaveValue('Oil the hinges')
  await phone.tap('Create')
  await phone.seesNoMore('New scheduled task')
  await phone.tap(/^Yours/)
  for (const made of ['Read the gauge', 'Oil the hinges']) await expect(page.getByText(made)).toBeVisible()
})

const LAMP = 'The lamp flickers after sunset. Can you find out why?'

async function openLamp(phone: AnyPhone) {
  await phone.tap('Chat')
  await phone.openDrawer()
  await phone.tap(/^Why does the lamp flicker/)
}

/**
 * `request` has to be the tag of a request that `begin` causes, because the test holds that tag
 * and then waits until the desktop has received it.
 */
interface Beginning {
  request: string
  begin: (phone: AnyPhone) => Promise<void>
  /** Fails when the user isn't led on. */
  arrives: (phone: AnyPhone) => Promise<void>
}

const BEGINNINGS: Record<string, Beginning> = {
  'a new project': {
    request: 'project.create',
    async begin(phone) {
      // The two kinds of phone reach the form differently: one through the menu, the other by its
      // address. The steps after this are the same for both.
      if (phone instanceof Phone) {
        await phone.tap(/^More/)
        // Another place has the same name.
        await phone.page.getByRole('button', { name: 'Projects', exact: true }).first().click()
        await phone.tap('New project')
      } else await phone.open('/hubs/new')
      await phone.fill('Name', 'Winter stores')
      await phone.tap('Create project')
    },
    arrives: phone => phone.sees('Winter stores'),
  },
  'a new group chat': {
    request: 'tarnbotRoom.create',
    async begin(phone) {
      for (const name of [/^More/, 'Tarnbot', 'New Tarnbot', 'New group chat', 'Ada']) await phone.tap(name)
      await phone.fill('Name this group chat', 'Night watch')
      await phone.tap('Create')
    },
    arrives: phone => phone.sees('Message the group…'),
  },
  'a copied chat': {
    request: 'thread.fork.create',
    async begin(phone) {
      await openLamp(phone)
      await holdDown(phone, LAMP)
      await phone.tap('Fork chat from here')
    },
    async arrives(phone) {
      // The original chat shows the message, too, so seeing it proves nothing by itself. The reply
      // after it must be gone, as it isn't part of the copy.
      await phone.seesNoMore(/^The dimmer read/)
      await phone.sees(LAMP)
    },
  },
  'a chat that is deleted on its own page': {
    request: 'thread.delete',
    async begin(phone) {
      await openLamp(phone)
      for (const name of ['Chat options', 'Delete', 'Delete']) await phone.tap(name)
    },
    arrives: phone => phone.sees(/^What should we build/),
  },
}

for (const [what, { request, begin, arrives }] of Object.entries(BEGINNINGS))
  everywhere(`${what} leads on whoever has to read something first`, async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/tasks')
    // The change of the to-do is held while the to-do is deleted at the desktop. When the change
    // is let through later, it fails, and its error message stands in the user's way.
    await desktop.misbehave('todo.update', { kind: 'held', ms: 28_000 })
    await phone.tap('Oil the hinges')
    await phone.tap('Mark as done')
    await desktop.ask('todo.delete', { id: 'todo-hinges' })
    for (const tag of ['orchestration.dispatchCommand', request]) await hold(desktop, tag, 100)
    await begin(phone)
    await desktop.untilReceived(request)
    // Only the to-do is released here, so the error message is on the screen before the answer to
    // `request` can arrive.
    await desktop.behave('todo.update')
    await phone.sees('Could not change the to-do')
    await desktop.behave()
    // The answer has to arrive while the error message is still open. A plain timer serves both
    // kinds of phone.
    await new Promise(resolve => setTimeout(resolve, 1000))
    await phone.tap('OK')
    await arrives(phone)
  })
