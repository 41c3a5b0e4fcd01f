// The form in which users create and edit scheduled tasks.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { everywhere } from './everywhere'
import { expect, test } from './phone'

/**
 * Shape that the tests expect in the reply to `automation.list`. The reply is only cast to it, so
 * a changed reply is not noticed by the compiler but fails at run time, where `definitions` is
 * searched.
 */
interface TaskList {
  definitions: AutomationTask[]
}

everywhere('a task can be created from a template in a few steps', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/automations')
  await phone.tap('Templates')
  await phone.tap('System health check')
  await phone.fill('Name', 'Night watch')
  await phone.tap('Repeats')
  await phone.tap('Weekdays')
  await phone.fill('Hour', '6')
  await phone.tap('Create')
  await phone.seesNoMore('New scheduled task')
  await phone.tap(/^Yours/)
  await phone.sees('Night watch')
  // Only the hour is typed above. The minute 47 was already in the form, so this line also checks
  // that changing the hour leaves the minute alone.
  await phone.sees(/^Weekdays at 06:47/)
})

test('closing the form while a new task waits for the connection asks for confirmation, and the task is created after reconnecting', async ({
  phone,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.open('/automations')
  await phone.tap('Templates')
  await phone.tap('System health check')
  // The connection has to go before "Create" is tapped, so that the new task is still waiting when
  // the page goes back.
  await desktop.goOffline()
  await phone.tap('Create')
  await phone.page.goBack()
  await phone.sees('Discard your changes?')
  // This cancels the discarding, not the task: the form stays, and the waiting creation can finish
  // once the desktop is online.
  await phone.tap('Cancel')
  await desktop.goOnline()
  await phone.seesNoMore('New scheduled task')
  await phone.tap(/^Yours/)
  await phone.sees('System health check')
})

test('a cron expression is explained in words, shows its next runs, and is saved with the task', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/automations/edit')
  await page.getByLabel('What should it do?').fill('Count the ships of yesterday.')
  await page.getByRole('button', { name: 'Repeats' }).click()
  await page.getByRole('radio', { name: 'Custom (cron)' }).click()
  const line = page.getByLabel('Schedule (cron)')
  // 61 is just outside the range 0 to 59 while the other four fields are valid, so the message has
  // to name the minute.
  await line.fill('61 9 * * 1-5')
  await expect(page.getByText('Minute: use numbers from 0 to 59.')).toHaveCount(1)
  await line.fill('0 9 * * 1-5')
  await expect(page.getByText('Weekdays · 09:00', { exact: true })).toHaveCount(2)
  // Counts three rows of next runs. The pattern has no Sat or Sun, so a run on a weekend would not
  // be counted and the number would fall short.
  await expect(page.getByText(/^(Mon|Tue|Wed|Thu|Fri), .* 09:00$/)).toHaveCount(3)
  await page.getByRole('button', { name: 'Works in' }).click()
  await page.getByRole('radio', { name: 'The project folder' }).click()
  await page.getByRole('button', { name: 'Create task' }).click()
  await expect(page.getByText('Work in the project folder?')).toBeVisible()
  await page.getByRole('button', { name: 'Allow' }).click()
  // Leaving the edit page is the sign that saving is over. Without this wait, the list could be
  // read before the task is in it.
  await expect(page).not.toHaveURL(/edit/)
  const { definitions } = (await desktop.request('automation.list', {})) as TaskList
  // No name was entered, so the task is expected to be named after its instructions.
  expect(definitions.find(({ name }) => name === 'Count the ships of yesterday.')).toMatchObject({
    schedule: { type: 'cron', expression: '0 9 * * 1-5' },
    worktreeMode: 'local',
  })
})

test('the time of a task is completely visible next to a time zone with a long name', async ({
  phone,
  desktop,
}) => {
  const schedule = { type: 'daily', timeOfDay: '07:30', timezone: 'America/Argentina/Buenos_Aires' }
  await desktop.request('automation.update', { id: 'task-papers', schedule, watch: null })
  await phone.wasPaired()
  await phone.open('/automations/edit?automationId=task-papers')
  // A ratio of 1 demands that the whole field lies in the viewport; a partly cut off field fails.
  await expect(phone.page.getByLabel('Minute')).toBeInViewport({ ratio: 1 })
})

test('renaming a task while it runs keeps both sources that it watches', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.pair()
  const findPapersTask = async () => {
    const { definitions } = (await desktop.request('automation.list', {})) as TaskList
    return definitions.find(({ id }) => id === 'task-papers')!
  }
  // Taken before the form opens, as the state to compare with after saving.
  const { sources, state } = (await findPapersTask()).watch!
  expect(sources).toHaveLength(2)
  await phone.open('/automations/edit?automationId=task-papers')
  const name = page.getByLabel('Name', { exact: true })
  // `pressSequentially` adds to the text that is there, so the old name has to be cleared first.
  await name.fill('')
  const newName = 'Everything that is new on the desk of the keeper'
  // Typing 48 characters with a delay of 20 ms takes about a second, so the run and the update
  // fall into the typing.
  await Promise.all([
    name.pressSequentially(newName, { delay: 20 }),
    desktop.request('automation.runNow', { automationId: 'task-papers' }),
    desktop.request('automation.update', { id: 'task-papers', enabled: false }),
  ])
  // Fails if an update from the desktop resets the field and swallows letters.
  await expect(name).toHaveValue(newName)
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page).not.toHaveURL(/edit/)
  // Changes that were made at the computer in the meantime are kept, too.
  expect(await findPapersTask()).toMatchObject({ name: newName, enabled: false, watch: { sources, state } })
})

test('the form keeps its input if the task is deleted at the computer', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/automations')
  await page.getByRole('button', { name: 'Harbour briefing' }).click()
  await page.getByRole('button', { name: 'Edit task' }).click()
  await page.getByLabel('Instructions').last().fill('Count the gulls, too.')
  // The id is looked up by name because the test opened the task through its title.
  const { definitions } = (await desktop.request('automation.list', {})) as TaskList
  await desktop.request('automation.delete', {
    id: definitions.find(({ name }) => name === 'Harbour briefing')!.id,
  })
  await expect(page.getByText('This task is no longer on the computer.')).toHaveCount(1)
  await expect(page.getByLabel('Instructions').last()).toHaveValue('Count the gulls, too.')
  // Saving can still be tried after the deletion, and is answered with a message of its own.
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('This task is no longer there.')).toBeVisible()
})
