// Tests that a late response opens or closes a page only if the user is still waiting for it.
import type { DemoDesktop } from '@tarn/demo-desktop'
import { longPress } from './chatOptions'
import { type AnyPhone, everywhere } from './everywhere'
import { expect, Phone, test } from './phone'

/** Delays responses until `clearFaults` is called. */
const delayResponses = (desktop: DemoDesktop, tag: string, times = 1) =>
  desktop.injectFault(tag, { kind: 'late', ms: 28_000 }, times)

/**
 * Call this before the action that creates a chat. It remembers the ids that exist now, and the
 * function it returns compares a fresh list with them, giving undefined until a new chat appears.
 */
const trackNewChat = async (desktop: DemoDesktop) => {
  const known = new Set((await desktop.threads()).map(({ id }) => id))
  return async () => (await desktop.threads()).find(({ id }) => !known.has(id))
}

async function forkChat({ page }: Phone) {
  const choice = page.getByText('Fork chat from here', { exact: true })
  // A long press may not open the menu at the first attempt, so the press and the check are
  // repeated together. The `delay` of 700 ms is how long the button is held down.
  await expect(async () => {
    await page.getByText('The lamp flickers after sunset.').last().click({ delay: 700 })
    await expect(choice).toBeVisible({ timeout: 2000 })
  }).toPass()
  await choice.click()
}

test('a fork opens if the user waits for it, but not if another chat was opened meanwhile', async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  const lamp = await phone.openChat('lamp flicker')
  const findNewChat = await trackNewChat(desktop)
  await delayResponses(desktop, 'orchestration.dispatchCommand')
  await forkChat(phone)
  // The new chat exists on the desktop although the phone hasn't been told. Without this wait, the
  // user might leave before the fork has even been made.
  await expect.poll(findNewChat).toBeTruthy()
  await phone.tap(/^Awaiting approval/)
  // The address is read right after this. Without the check, `other` could still be the address of
  // the lamp chat.
  await expect(page).not.toHaveURL(new RegExp(lamp))
  const other = page.url()
  // This draft is a second sign that the page stayed: the text would be missing from the field if
  // another chat had replaced this one.
  await phone.write('Try the other valve')
  await desktop.clearFaults()
  // A check that nothing happens would succeed at once. The delayed response first gets a second
  // to do its damage.
  await page.waitForTimeout(1000)
  await expect(page).toHaveURL(other)
  await expect(phone.field).toHaveValue('Try the other valve')

  // Without a fault, the same action must open the new chat. Otherwise the test would also pass if
  // forks never opened.
  await phone.openChat('lamp flicker')
  await forkChat(phone)
  await expect(page).not.toHaveURL(new RegExp(lamp))
})

test('a late response to deleting a task closes only the page of this task', async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/settings')
  await phone.open('/automations')
  const list = page.url()
  // Deletes a task up to the point where the desktop has received the request but its response is
  // delayed. The page of the task is still open then.
  const remove = async (name: string) => {
    await page.getByRole('button', { name }).click()
    await page.getByText('Delete task', { exact: true }).click()
    await delayResponses(desktop, 'automation.delete')
    await page.getByRole('button', { name: 'Delete', exact: true }).click()
    await desktop.untilReceived('automation.delete')
  }
  await remove('Look after the lamp')
  // The user leaves before the response arrives, so the response must not navigate any further
  // back than the list.
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page).toHaveURL(list)
  await desktop.clearFaults()
  await page.waitForTimeout(1000)
  await expect(page).toHaveURL(list)

  await remove('Tides for the ferry')
  // Here the user stays. The page must not close before the response, so that the next check shows
  // what the response does.
  await expect(page).not.toHaveURL(list)
  await desktop.clearFaults()
  await expect(page).toHaveURL(list)
})

test('a late response to saving a form closes only this form, not one that was opened since', async ({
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
  // One delay is enough: it is used up by the first form, and the second form is answered
  // normally.
  await delayResponses(desktop, 'automation.create')
  await phone.tap('Create')
  await desktop.untilReceived('automation.create')
  // Canceling comes after the request was received, so the first task is still created. The loop
  // at the end expects it next to the second one.
  await phone.tap('Cancel')
  await phone.seesNoMore('New scheduled task')
  await begin('Oil the hinges')
  await desktop.clearFaults()
  await page.waitForTimeout(1000)
  // The second form is still open and keeps its text, although the response to the first one has
  // arrived meanwhile.
  await expect(name).toHaveValue('Oil the hinges')
  await phone.tap('Create')
  await phone.seesNoMore('New scheduled task')
  await phone.tap(/^Yours/)
  for (const taskName of ['Read the gauge', 'Oil the hinges'])
    await expect(page.getByText(taskName)).toBeVisible()
})

const LAMP_MESSAGE = 'The lamp flickers after sunset. Can you find out why?'

async function openLampChat(phone: AnyPhone) {
  await phone.tap('Chat')
  await phone.openDrawer()
  await phone.tap(/^Why does the lamp flicker/)
}

/**
 * The test delays `request` and waits for the desktop to receive it, so `start` must trigger a
 * request with exactly this tag. The keys of `DELAYED_ACTIONS` become the beginning of the test
 * titles.
 */
interface DelayedAction {
  request: string
  start: (phone: AnyPhone) => Promise<void>
  /** Fails if the user isn't taken to the result. */
  expectResult: (phone: AnyPhone) => Promise<void>
}

const DELAYED_ACTIONS: Record<string, DelayedAction> = {
  'a new project': {
    request: 'project.create',
    async start(phone) {
      // The check also narrows the type, because `phone.page` is needed to pick the first of
      // several buttons.
      if (phone instanceof Phone) {
        await phone.tap(/^More/)
        // "Projects" also appears elsewhere on the page.
        await phone.page.getByRole('button', { name: 'Projects', exact: true }).first().click()
        await phone.tap('New project')
      } else await phone.open('/hubs/new')
      await phone.fill('Name', 'Winter stores')
      await phone.tap('Create project')
    },
    expectResult: phone => phone.sees('Winter stores'),
  },
  'a new group chat': {
    request: 'tarnbotRoom.create',
    async start(phone) {
      for (const name of [/^More/, 'Tarnbot', 'New Tarnbot', 'New group chat', 'Ada']) await phone.tap(name)
      await phone.fill('Name this group chat', 'Night watch')
      await phone.tap('Create')
    },
    expectResult: phone => phone.sees('Message the group…'),
  },
  'a copied chat': {
    request: 'thread.fork.create',
    async start(phone) {
      await openLampChat(phone)
      await longPress(phone, LAMP_MESSAGE)
      await phone.tap('Fork chat from here')
    },
    async expectResult(phone) {
      // The forked message is visible in the original chat as well. The missing reply is what
      // tells the copy from the original.
      await phone.seesNoMore(/^The dimmer read/)
      await phone.sees(LAMP_MESSAGE)
    },
  },
  'a chat that is deleted on its own page': {
    request: 'thread.delete',
    async start(phone) {
      await openLampChat(phone)
      for (const name of ['Chat options', 'Delete', 'Delete']) await phone.tap(name)
    },
    expectResult: phone => phone.sees(/^What should we build/),
  },
}

for (const [what, { request, start, expectResult }] of Object.entries(DELAYED_ACTIONS))
  everywhere(
    `${what} leads to the next page, even if the user first has to close an error message`,
    async ({ phone, desktop }) => {
      await phone.wasPaired()
      await phone.open('/tasks')
      // This prepares the error message: the update is held, the to-do is deleted on the desktop,
      // and the update then fails when it is released.
      await desktop.injectFault('todo.update', { kind: 'held', ms: 28_000 })
      await phone.tap('Oil the hinges')
      await phone.tap('Mark as done')
      await desktop.request('todo.delete', { id: 'todo-hinges' })
      // Both tags are delayed because a command can also travel inside
      // `orchestration.dispatchCommand`. The count of 100 leaves room for several requests during
      // `start`.
      for (const tag of ['orchestration.dispatchCommand', request]) await delayResponses(desktop, tag, 100)
      await start(phone)
      await desktop.untilReceived(request)
      // The order matters: first the failed update opens its error message, then the other
      // responses are released behind it. After a second, the message is closed, and the user must
      // still get to the result.
      await desktop.clearFaults('todo.update')
      await phone.sees('Could not change the to-do')
      await desktop.clearFaults()
      await new Promise(resolve => setTimeout(resolve, 1000))
      await phone.tap('OK')
      await expectResult(phone)
    },
  )
