// Changes in a form while the computer is still saving it.

import type { Page } from '@playwright/test'
import type { DemoDesktop } from '@tarn/demo-desktop'
import type { AutomationTask } from '@tarn/shared/automations/task'
import { expect, type Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

interface TaskList {
  definitions: AutomationTask[]
}

/**
 * This is longer than the 20 seconds on which the waits below are based. The tests that use it
 * call `clearFaults` once they have made their change, instead of sitting through the delay.
 */
const DELAYED_RESPONSE = { kind: 'late', ms: 28_000 } as const

async function setPermissions({ page }: Phone, access: string) {
  await page.getByRole('button', { name: 'Permissions' }).click()
  await page.getByRole('radio', { name: access }).click()
}

/**
 * The list is opened before the form, so that the history holds a page without `edit` in its URL,
 * which is what `expectFormClosed` looks for.
 */
async function openNewTaskForm(phone: Phone) {
  await phone.open('/automations')
  await phone.open('/automations/edit')
}

/**
 * Stops at the question that full access raises. The caller must tap "Allow" before the task is
 * sent, and can do something else first.
 */
async function createWithFullAccess(phone: Phone) {
  await phone.fill('What should it do?', 'Light the lamp.')
  await setPermissions(phone, 'Full access')
  await phone.tap('Create task')
}

const expectFormClosed = (page: Page) =>
  expect(page).not.toHaveURL(/edit/, { timeout: 20_000 * timeoutFactor })

// Both cases share one body. They differ in whether the user leaves the form while the answer is
// pending, and so in which prompt is expected at the end.
for (const [name, closesForm] of [
  ['stays open until the change is saved', false],
  ['is closed immediately', true],
] as const)
  test(`revoking full access while a task is being created works if the form ${name}`, async ({
    phone,
    desktop,
    page,
  }) => {
    // The prefix matches the prompt before and after the edit. A task that was created twice would
    // therefore add a second row and fail the comparison below.
    const readCreatedTasks = async () => {
      const { definitions } = (await desktop.request('automation.list', {})) as TaskList
      return definitions
        .filter(({ prompt }) => prompt.startsWith('Light the'))
        .map(task => [task.prompt, task.runtimeMode])
    }
    await phone.wasPaired()
    await openNewTaskForm(phone)
    await desktop.injectFault('automation.create', DELAYED_RESPONSE, 1)
    await createWithFullAccess(phone)
    await phone.tap('Allow')
    // The computer must have the request with full access before the access is revoked. Otherwise
    // the phone could still put the new choice into the first request, which is the case of the
    // next test.
    await desktop.untilReceived('automation.create')
    await setPermissions(phone, 'Ask for approval')
    await phone.fill('What should it do?', 'Light the lamp at six.')
    // Discarding drops the new prompt but not the revoked access. The task is then expected to
    // keep "Light the lamp." and still end with `approval-required`.
    if (closesForm) {
      await phone.tap('Back')
      await phone.tap('Discard')
      await expectFormClosed(page)
    }
    await desktop.clearFaults()
    // The form may have closed long before the correction reaches the computer, so the stored task
    // is polled instead of read once.
    await expect
      .poll(readCreatedTasks, { timeout: 20_000 * timeoutFactor })
      .toEqual([[closesForm ? 'Light the lamp.' : 'Light the lamp at six.', 'approval-required']])
    await expectFormClosed(page)
  })

test('full access that is revoked before the phone has sent the new task never reaches the computer', async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  await openNewTaskForm(phone)
  // Waits until no field of the form asks for a choice any more, while the computer can still be
  // reached.
  await expect(page.getByText('Choose', { exact: true })).toHaveCount(0)
  await desktop.goOffline()
  await createWithFullAccess(phone)
  await phone.tap('Allow')
  // The access is revoked while the computer is offline, so the task can't have been sent yet with
  // full access.
  await setPermissions(phone, 'Ask for approval')
  await desktop.goOnline()
  await expectFormClosed(page)
  const { definitions } = (await desktop.request('automation.list', {})) as TaskList
  expect(definitions.find(({ prompt }) => prompt === 'Light the lamp.')?.runtimeMode).toBe(
    'approval-required',
  )
  // The final access alone would also be right if the task had been created with full access and
  // corrected afterwards. That no update arrived shows that the task was created with the revoked
  // access.
  expect((await desktop.receivedRequests('automation.update')).length).toBe(0)
})

test('a task can still be changed if it was created while a selection list of its form was open', async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  await openNewTaskForm(phone)
  await desktop.injectFault('automation.create', DELAYED_RESPONSE, 1)
  await phone.fill('What should it do?', 'Light the lamp.')
  await phone.tap('Create task')
  await desktop.untilReceived('automation.create')
  await page.getByRole('button', { name: 'Repeats' }).click()
  // The list must be open before the delay is lifted, because the test is about an answer that
  // arrives behind an open list.
  await page.getByRole('radio', { name: 'Weekdays' }).waitFor()
  await desktop.clearFaults()
  // Gives the answer to the creation time to arrive while the list is still open. Nothing on the
  // page is awaited here that would show its arrival.
  await phone.page.waitForTimeout(1000 * timeoutFactor)
  await page.getByRole('radio', { name: 'Weekdays' }).click()
  // The same button is tapped a second time, now for a task that the computer already has. A
  // second creation would leave two entries in the list below instead of the single `weekdays`.
  await phone.tap('Create task')
  await expectFormClosed(page)
  const { definitions } = (await desktop.request('automation.list', {})) as TaskList
  const tasks = definitions.filter(({ prompt }) => prompt === 'Light the lamp.')
  expect(tasks.map(({ schedule }) => schedule.type)).toEqual(['weekdays'])
})

test('if the page is reloaded before revoked access is saved, the form offers to save it', async ({
  phone,
  desktop,
  page,
}) => {
  // Asks the computer rather than the page, because the two differ on purpose between the reload
  // and the second "Save".
  const access = async () => {
    const { definitions } = (await desktop.request('automation.list', {})) as TaskList
    return definitions.find(({ id }) => id === 'task-papers')?.runtimeMode
  }
  await phone.wasPaired()
  await phone.open('/automations/edit?automationId=task-papers')
  await setPermissions(phone, 'Full access')
  await desktop.injectFault('automation.update', DELAYED_RESPONSE, 1)
  await phone.tap('Save')
  await phone.tap('Allow')
  await desktop.untilReceived('automation.update')
  await setPermissions(phone, 'Ask for approval')
  // The form must still be open, so that the reload hits the form itself and not the list.
  await expect(page).toHaveURL(/edit/)
  await page.reload()
  await phone.sees('Your last changes were not saved')
  await expect(page.getByText('Ask for approval', { exact: true })).toHaveCount(1)
  // The fault delays only the answer: the computer has already applied the first update. The
  // revoked access exists only on the phone at this point, which is why the form has to offer it
  // again.
  expect(await access()).toBe('full-access')
  await desktop.clearFaults()
  await phone.tap('Save')
  await expectFormClosed(page)
  expect(await access()).toBe('approval-required')
})

test('if the page is reloaded while a task is being created, the task is created once, with the latest access', async ({
  phone,
  desktop,
  page,
}) => {
  // Returns the access of every task with this prompt, so a duplicate shows up as a second
  // element.
  const readRuntimeModes = async () => {
    const { definitions } = (await desktop.request('automation.list', {})) as TaskList
    return definitions.filter(({ prompt }) => prompt === 'Light the lamp.').map(task => task.runtimeMode)
  }
  await phone.wasPaired()
  await openNewTaskForm(phone)
  await desktop.injectFault('automation.create', DELAYED_RESPONSE, 1)
  await createWithFullAccess(phone)
  await phone.tap('Allow')
  await desktop.untilReceived('automation.create')
  await setPermissions(phone, 'Ask for approval')
  await expect(page).toHaveURL(/edit/)
  await page.reload()
  // The task exists on the computer although the page was reloaded before the creation was
  // confirmed. The next tap on "Create task" must therefore find this task and change it, not add
  // another.
  expect(await readRuntimeModes()).toEqual(['full-access'])
  await desktop.clearFaults()
  await phone.tap('Create task')
  await expectFormClosed(page)
  expect(await readRuntimeModes()).toEqual(['approval-required'])
})

/**
 * Matches both "Repaint the pier" and "Repaint the old pier", so a project that was created a
 * second time under the new name is found too.
 */
async function findPierProjects(desktop: DemoDesktop) {
  const { summaries } = (await desktop.request('projectAgent.listSummaries', {})) as {
    summaries: { projectId: string; coordinatorName: string }[]
  }
  return summaries.filter(({ coordinatorName }) => /^Repaint/.test(coordinatorName))
}

test('changes to a new project while it is being created are saved', async ({ phone, desktop, page }) => {
  await phone.wasPaired()
  await phone.open('/hubs')
  await phone.tap('New project')
  await phone.fill('Name', 'Repaint the pier')
  await phone.fill('What are you working on?', 'Blue, before the summer.')
  await desktop.injectFault('projectAgent.configure', DELAYED_RESPONSE, 1)
  await phone.tap('Create project')
  await desktop.untilReceived('projectAgent.configure')
  // The request with the old name and text has already arrived, so these changes can only reach
  // the computer by a later one.
  await phone.fill('Name', 'Repaint the old pier')
  await phone.fill('What are you working on?', 'Green, before the summer.')
  await desktop.clearFaults()
  await expect(page).toHaveURL(/\/hub-chat\//, { timeout: 20_000 * timeoutFactor })
  const [hub, ...others] = await findPierProjects(desktop)
  // `others` must be empty, which shows that the rename didn't create a second project. If there
  // is no project at all, the name is undefined and the comparison fails.
  expect([hub?.coordinatorName, others]).toEqual(['Repaint the old pier', []])
  // The answer to "What are you working on?" is stored in this document, not in the summary, so it
  // is read separately.
  const request = { projectId: hub?.projectId, logicalPath: 'instructions.md' }
  expect(await desktop.request('projectAgent.readDocument', request)).toMatchObject({
    document: { content: 'Green, before the summer.' },
  })
})

test("if the last changes to a new project can't be saved, the app says so, and the next tap saves them", async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/hubs')
  await phone.tap('New project')
  await phone.fill('Name', 'Repaint the pier')
  // The description is typed only after `projectAgent.configure` has arrived, so it has to be
  // written separately, and that write is refused.
  await desktop.refuse('projectAgent.writeDocument', 'The disk is full.', {}, 1)
  // This delay is short because the test lets it run out: `clearFaults` would come in the way of
  // the refusal that is still to be met.
  await desktop.injectFault('projectAgent.configure', { kind: 'late', ms: 3000 * timeoutFactor }, 1)
  await phone.tap('Create project')
  await desktop.untilReceived('projectAgent.configure')
  await phone.fill('What are you working on?', 'Green, before the summer.')
  await phone.sees('Couldn’t save project settings')
  await phone.tap('OK')
  await phone.tap('Create project')
  await expect(page).toHaveURL(/\/hub-chat\//, { timeout: 20_000 * timeoutFactor })
  // "Create project" was tapped twice, but the second tap must only finish the project that the
  // first one created.
  expect(await findPierProjects(desktop)).toHaveLength(1)
})

test('a member that is selected while a group chat is being created is added to it', async ({
  phone,
  desktop,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await phone.tap('New Tarnbot')
  await page.getByText('New group chat').click()
  const pick = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await pick('Ada')
  await desktop.injectFault('tarnbotRoom.create', DELAYED_RESPONSE, 1)
  await pick('Create')
  await desktop.untilReceived('tarnbotRoom.create')
  // The request that has already arrived can only contain Ada, so Moth must be added to the room
  // afterwards.
  await pick('Moth')
  await desktop.clearFaults()
  await expect(page).toHaveURL(/\/tarnbot-room\//, { timeout: 20_000 * timeoutFactor })
  const rooms = (await desktop.request('tarnbotRoom.list', {})) as { id: string; members: unknown[] }[]
  // The room is identified by the URL that the app opened, so other rooms in the list don't
  // matter.
  expect(rooms.find(({ id }) => page.url().includes(id))?.members).toHaveLength(2)
})

test('unfinished Chinese input is not saved as the name of a Tarnbot, and the space between two words is kept', async ({
  phone,
  desktop,
  page,
}) => {
  // Lists the titles in the order in which the computer received them, so a save that shouldn't
  // have happened stays visible even if a later one corrects it.
  const names = async () =>
    (await desktop.receivedRequests('project.meta.update')).map(
      ({ payload }) => (payload as { title?: string }).title,
    )
  await phone.wasPaired()
  await phone.open('/tarnbot-profile/tarnbot-ada/edit')
  const name = page.getByLabel('Name', { exact: true })
  await name.fill('')
  const keyboard = await page.context().newCDPSession(page)
  // Typing through Playwright doesn't start a composition, so the browser's debugging protocol is
  // used. The caret stands at 6, behind the six letters of "dengta", which are still unconfirmed
  // input.
  await keyboard.send('Input.imeSetComposition', { text: 'dengta', selectionStart: 6, selectionEnd: 6 })
  // Long enough for a save to show itself. If the unfinished letters were saved, "dengta" would be
  // the first of the names.
  await page.waitForTimeout(1500)
  await keyboard.send('Input.insertText', { text: '灯塔' })
  await expect.poll(async () => (await names()).length, { timeout: 10_000 * timeoutFactor }).toBe(1)
  await name.press('End')
  await name.pressSequentially(' of ')
  await expect.poll(async () => (await names()).length, { timeout: 10_000 * timeoutFactor }).toBe(2)
  // The name is saved without the space at its end, as "灯塔 of". This pause leaves time for that
  // value to come back into the field. If it replaced what was typed, the next letters would make
  // "灯塔 ofAda".
  await page.waitForTimeout(1000)
  await name.pressSequentially('Ada')
  await expect(name).toHaveValue('灯塔 of Ada')
  await expect.poll(names, { timeout: 10_000 * timeoutFactor }).toEqual(['灯塔', '灯塔 of', '灯塔 of Ada'])
})
