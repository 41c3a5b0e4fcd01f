// Scheduled tasks, which run without the user, and the to-do list that users share with agents.
import type { DemoDesktop } from '@tarn/demo-desktop'
import { navigateWithoutReload } from './appPaths'
import { everywhere, withEveryDesktop } from './everywhere'
import { expect, Phone, test } from './phone'

/**
 * Added to the current time to get the start of the one-time run. An update at 12:00:00.000 makes
 * the task due at 12:00:01.000, so the test waits about a second for the schedule.
 */
const SOON_MS = 1000

/** Adds a task that is started manually and asks for approval. */
async function addManualTask(desktop: DemoDesktop, projectId: string, name: string, prompt: string) {
  // With a manual schedule, the task does nothing until a test taps "Run now" or changes the
  // schedule. The request ID is the same in every call, which is enough because no test here adds
  // more than one task.
  const { id } = (await desktop.request('automation.create', {
    requestId: 'one',
    projectId,
    name,
    prompt,
    schedule: { type: 'manual' },
    enabled: true,
    runtimeMode: 'approval-required',
    worktreeMode: 'auto',
    acknowledgedRisks: ['local-checkout'],
    modelSelection: { provider: 'codex', model: 'default' },
  })) as { id: string }
  return id
}

everywhere(
  'a scheduled task starts automatically, and its chat can be opened',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/automations')
    // The task is added after the list was opened, so the tap on its name also checks that an open
    // list picks up new tasks.
    const id = await addManualTask(
      desktop,
      'project-lighthouse',
      'Ships today',
      'Which ships are expected today?',
    )
    await phone.tap('Ships today')
    // Seen before the schedule changes, so the "Succeeded" below has to come from the scheduled
    // run.
    await phone.sees('Has not run yet')
    // Computed only now, when the task's page is already open, because opening it would use up
    // part of the second.
    const schedule = { type: 'once', runAt: new Date(Date.now() + SOON_MS).toISOString() }
    await desktop.request('automation.update', { id, schedule })
    await phone.sees('Succeeded')
    await phone.tap(/^Succeeded · /)
    await phone.sees(/^Two ships today/)
  },
)

withEveryDesktop(
  'a finished run is no longer marked as new after its chat was opened, even from the drawer',
  async ({ phone }) => {
    await phone.pair()
    await phone.tap(/^Show \d+ more$/)
    await phone.sees('2 runs finished')
    // The chat is reached through the drawer and not through the notice about finished runs, so
    // the count has to follow from opening the chat, whichever way led there.
    await phone.openDrawer()
    await phone.tap('Why does the lamp flicker?')
    await phone.sees('Chat options')
    await phone.tap('Back')
    // Going from 2 to 1 means that the opened chat counts as seen, while the other finished run is
    // still new.
    await phone.sees('1 run finished')
  },
)

withEveryDesktop(
  "a Tarnbot's scheduled task asks for approval in the Tarnbot's own chat",
  async ({ phone, desktop }) => {
    await phone.pair()
    // The Tarnbot's ID serves as the project ID here, and is the same one that the address below
    // passes as tarnbotId.
    const id = await addManualTask(desktop, 'tarnbot-ada', 'Ship the bulletin', 'Deploy, with approval.')
    // The Tarnbot's list of tasks also contains those that are only started manually.
    await phone.open('/automations?tarnbotId=tarnbot-ada')
    await phone.tap('Ship the bulletin')
    await phone.tap('Run now')
    await phone.tap(/^Needs approval · /)
    await phone.tap('Allow once')
    await expect
      .poll(async () => {
        // Until the run is listed, `find` returns undefined, which doesn't match, so the polling
        // continues. The result must not be unread, because the user was in the chat when the run
        // went on.
        const { runs } = (await desktop.request('automation.list')) as { runs: Record<string, unknown>[] }
        return runs.find(({ automationId }) => automationId === id)
      })
      .toMatchObject({ status: 'succeeded', result: { unread: false } })
  },
)

test("the page of a Tarnbot's tasks opens on them, even if they all belong to other projects", async ({
  phone,
  page,
  desktop,
}) => {
  // The task now belongs to a project with another ID than the Tarnbot, so comparing project IDs
  // can't find it for the Tarnbot's page.
  await desktop.request('automation.update', { id: 'task-errands', projectId: 'project-lighthouse' })
  await phone.wasPaired()
  await phone.open('/automations')
  await expect(page.getByText('This week’s errands')).toBeVisible()
  // Answers come 600,000 ms late, which is ten minutes. In effect, the summaries are missing until
  // the faults are cleared.
  await desktop.injectFault('projectAgent.listSummaries', { kind: 'late', ms: 600_000 }, 100)
  // The templates don't wait for the Tarnbot's tasks.
  await navigateWithoutReload(page, '/automations?tarnbotId=tarnbot-moth')
  // Playwright refuses to click if a locator matches several elements, so only the visible tab is
  // kept.
  await page.getByRole('tab', { name: 'Templates' }).filter({ visible: true }).click()
  await expect(page.getByText('Email triage').filter({ visible: true })).toBeVisible()

  // This detour makes the next step open the tasks from another page, instead of only changing the
  // query of the current one.
  await navigateWithoutReload(page, '/tarnbots')
  await navigateWithoutReload(page, '/automations?tarnbotId=tarnbot-ada')
  // The summaries are still delayed here, so the choice of the tab must not wait for them. The
  // task itself is expected only after the faults are cleared.
  await expect(page.getByRole('tab', { name: 'Yours', exact: true, selected: true })).toBeVisible()
  await desktop.clearFaults()
  await expect(page.getByText('This week’s errands').filter({ visible: true })).toBeVisible()
})

test.describe('with an agent at normal speed', () => {
  // At this speed, the run lasts long enough for "Stop this run" to be tapped.
  test.use({ speed: 1 })

  test("a task can be started and stopped manually, a suggested one can be added, and a start that failed offline isn't repeated", async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.open('/automations')
    await page.getByRole('button', { name: 'Look after the lamp' }).click()
    await page.getByRole('button', { name: 'Run now' }).click()
    await page.getByRole('button', { name: 'Stop this run' }).click()
    await expect(page.getByRole('button', { name: /^Cancelled · / })).toBeVisible()
    await expect(page.getByRole('button', { name: 'Run now' })).toBeVisible()

    await page.getByRole('button', { name: 'Back' }).click()
    await page.getByRole('button', { name: 'Tides for the ferry' }).click()
    await page.getByRole('button', { name: 'Add', exact: true }).click()
    await expect(page.getByRole('switch', { name: 'On' })).toBeChecked()

    await desktop.goOffline()
    await page.getByRole('button', { name: 'Run now' }).click()
    await phone.sees('Could not run the task')
    await page.getByRole('button', { name: 'OK' }).click()
    await desktop.goOnline()
    await page.getByRole('button', { name: 'Run now' }).click()
    // One request is from the run that was stopped, and one from the tap after the computer was
    // online again. If the app also repeated the start that failed offline, there would be three.
    await expect.poll(async () => (await desktop.receivedRequests('automation.runNow')).length).toBe(2)
  })

  test("a task's page shows what the agent has remembered as soon as a run ends", async ({
    phone,
    desktop,
  }) => {
    const id = await addManualTask(desktop, 'project-lighthouse', 'Greet the ferry', 'Hello')
    await phone.wasPaired()
    await phone.open(`/automations/${id}`)
    // Unfolded before the run starts. Nothing reloads the page afterwards, so "Memory" has to
    // appear on the page that is already open.
    await phone.tap(/^Advanced settings/)
    await phone.tap('Run now')
    await phone.sees('Succeeded')
    await phone.sees('Memory')
  })
})

test('a suggestion that was dismissed asks for confirmation before it runs with full access', async ({
  phone,
  desktop,
}) => {
  // The computer already has both risks as acknowledged, and the app still has to ask.
  const acknowledgedRisks = ['full-access', 'local-checkout']
  await desktop.request('automation.update', {
    id: 'task-tides',
    runtimeMode: 'full-access',
    acknowledgedRisks,
  })
  await phone.wasPaired()
  await phone.open('/automations/task-tides')
  await phone.tap('Dismiss')
  await phone.tap('Run now')
  await phone.sees('Run with full access?')
  // Read while the question is open: nothing may be sent before the user taps "Allow".
  expect(await desktop.receivedRequests('automation.runNow')).toEqual([])
  await phone.tap('Allow')
  await phone.sees('Succeeded')
})

test('tasks from other tools are imported only as the user has seen them, and the list is updated if it has changed', async ({
  phone,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.open('/automations')
  await phone.tap('Import from CLI')
  await phone.sees('Weather at dawn')
  // Imports one of the tasks behind the phone's back, so the list that the user sees is outdated
  // when "Import all" is tapped.
  await desktop.request('automation.importExternal', { externalIds: ['claude:weather'] })
  await phone.tap('Import all')
  await phone.sees(
    'This has changed on your computer in the meantime. Check the latest version, then try again.',
  )
  await phone.tap('OK')
  await phone.tap('Import all')
  await phone.sees('Imported 1 scheduled task')
  // Exactly one request is expected, with only the remaining task. Neither the direct import above
  // nor the attempt that ended with the message about a change may appear in it.
  const [request, ...more] = await desktop.receivedRequests('automation.importExternal')
  expect([request?.payload.externalIds, more]).toEqual([['codex:links'], []])
})

test('templates show their complete schedule, and the one for a watch opens a chat with a prepared message', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/automations')
  await page.getByRole('tab', { name: 'Templates' }).click()
  const schedule = page.getByText('Every Thursday at 6:00 PM')
  // Text is cut off if it needs more room than its box has, in either direction: 210 pixels of
  // text in a box of 180, for example.
  const isCutOff = await schedule.evaluate(
    text => text.scrollWidth > text.clientWidth || text.scrollHeight > text.clientHeight,
  )
  expect(isCutOff).toBe(false)
  await page.getByRole('button', { name: 'Live project error watch' }).click()
  await expect(phone.field).toHaveValue(/^Watch this repository every 5 minutes/)
})

test('a new to-do is visible above many others, and can be completed on another phone', async ({
  phone,
  desktop,
  browser,
}) => {
  const { page } = phone
  // The new to-dos get no priority, and still have to be in view although thirty urgent ones
  // exist.
  for (let n = 1; n <= 30; n++)
    await desktop.request('todo.create', { id: `urgent-${n}`, title: `Lamp ${n}`, priority: 'urgent' })
  await phone.wasPaired()
  await phone.open('/tasks')
  // A page from `browser.newPage` has its own browser context, so the two phones share only the
  // computer. The test has to close this page itself.
  const other = new Phone(await browser.newPage(), desktop)
  await other.wasPaired()
  await other.open('/tasks')
  // Enter two to-dos in a row, without leaving the field.
  await page.getByLabel('New to-do').fill('Wind the clock')
  await page.keyboard.press('Enter')
  // Types into whatever has the focus, so this works only if the field keeps it after Enter.
  await page.keyboard.type('Sweep the stairs')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('checkbox', { name: 'Sweep the stairs' })).toBeInViewport()
  await expect(other.page.getByRole('checkbox', { name: 'Sweep the stairs' })).toBeVisible()
  await other.page.getByRole('checkbox', { name: 'Wind the clock' }).click()
  await expect(page.getByRole('checkbox', { name: 'Wind the clock' })).toBeChecked()
  await page.getByRole('button', { name: 'Wind the clock' }).click()
  await page.getByRole('button', { name: 'Delete' }).click()
  // The button that opens this sheet is also called "Delete", so the search is limited to the
  // sheet.
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Delete' }).click()
  await expect(other.page.getByText('Wind the clock')).toHaveCount(0)
  await other.page.close()
})
