// Changes a setting on the phone while the connection or the computer has problems and someone changes the same setting
// at the computer. In the end, the page has to show the computer's state. Each run tests a few random combinations, and
// `SEED` repeats them.

import type { Page } from '@playwright/test'
import { type DemoDesktop, type SimulatedFault, seededRandom } from '@tarn/demo-desktop'
import { expect, test } from './phone'

/**
 * Every test name contains this number, so the name of a failed test tells which `SEED` repeats
 * it.
 */
const seed = Number(process.env.SEED)
const RUN_COUNT = 3

/**
 * One on/off setting, seen from both sides. “On” has to mean the same in `isOnInApp`,
 * `isOnAtComputer` and `setAtComputer`, because the test compares the first two directly.
 */
interface TestedChange {
  name: string
  address: string
  /**
   * Requests that a click on the control can send. If there are two, the one that turns the
   * setting on comes first, because the test picks by position.
   */
  tags: readonly string[]
  control(page: Page): ReturnType<Page['getByRole']>
  isOnInApp(page: Page): Promise<boolean>
  isOnAtComputer(desktop: DemoDesktop): Promise<boolean>
  /** Changes the setting as someone at the computer would. */
  setAtComputer(desktop: DemoDesktop, isOn: boolean): Promise<unknown>
}

const [papers, ada, lighthouse] = ['task-papers', 'tarnbot-ada', 'project-lighthouse']
const CWD = '/home/demo/lighthouse'

const CHANGES: readonly TestedChange[] = [
  {
    name: 'a to-do',
    address: '/tasks',
    tags: ['todo.update'],
    control: page => page.getByRole('checkbox', { name: 'Oil the hinges' }),
    isOnInApp: page => page.getByRole('checkbox', { name: 'Oil the hinges' }).isChecked(),
    async isOnAtComputer(desktop) {
      const { todos } = (await desktop.request('todo.list')) as {
        todos: { id: string; completedAt?: string }[]
      }
      // The list gives a time of completion instead of a boolean. A to-do without one, or one that
      // isn't in the list, counts as off.
      return !!todos.find(({ id }) => id === 'todo-hinges')?.completedAt
    },
    setAtComputer: (desktop, completed) => desktop.request('todo.update', { id: 'todo-hinges', completed }),
  },
  {
    name: 'a scheduled task',
    address: `/automations/${papers}`,
    tags: ['automation.update'],
    control: page => page.getByRole('switch', { name: 'On' }),
    isOnInApp: page => page.getByRole('switch', { name: 'On' }).isChecked(),
    async isOnAtComputer(desktop) {
      const list = (await desktop.request('automation.list')) as {
        definitions: { id: string; enabled: boolean }[]
      }
      return !!list.definitions.find(({ id }) => id === papers)?.enabled
    },
    setAtComputer: (desktop, enabled) => desktop.request('automation.update', { id: papers, enabled }),
  },
  {
    name: 'a Tarnbot',
    address: `/tarnbot-profile/${ada}`,
    tags: ['projectAgent.pause', 'projectAgent.resume'],
    // The name of this button changes with the state, so the pattern has to fit both.
    control: page => page.getByRole('button', { name: /^(Pause|Resume) assistant$/ }),
    // “On” means paused here, so the app is on when it offers to resume. `isVisible` doesn't wait,
    // so a page that is still loading counts as off.
    isOnInApp: page => page.getByRole('button', { name: 'Resume assistant' }).isVisible(),
    async isOnAtComputer(desktop) {
      const { config } = (await desktop.request('projectAgent.getOverview', { projectId: ada })) as {
        config: { pausedAt: string | null }
      }
      return config.pausedAt !== null
    },
    setAtComputer: (desktop, isPaused) =>
      desktop.request(isPaused ? 'projectAgent.pause' : 'projectAgent.resume', {
        projectId: ada,
        requestId: crypto.randomUUID(),
      }),
  },
  {
    name: 'a file to commit',
    address: `/changes?projectId=${lighthouse}`,
    tags: ['git.stageFiles', 'git.unstageFiles'],
    // Leaves out the start of the word, to fit both “Stage” and “Unstage”.
    control: page => page.getByRole('checkbox', { name: /tage 灯塔\.txt$/ }),
    isOnInApp: page => page.getByRole('checkbox', { name: /tage 灯塔\.txt$/ }).isChecked(),
    async isOnAtComputer(desktop) {
      const staged = (await desktop.request('git.readWorkingTreeDiff', { cwd: CWD, scope: 'staged' })) as {
        patch: string
      }
      // Looks at the whole staged diff, so this works only while no other file is staged.
      return staged.patch !== ''
    },
    setAtComputer: (desktop, isOn) =>
      desktop.request(isOn ? 'git.stageFiles' : 'git.unstageFiles', { cwd: CWD, paths: ['docs/灯塔.txt'] }),
  },
]

const FAULTS: readonly SimulatedFault[] = [
  { kind: 'unheard' },
  { kind: 'unanswered' },
  { kind: 'late', ms: 3000 },
  { kind: 'held', ms: 3000 },
]
/**
 * “the computer” is listed twice, which makes it two of five choices.
 */
const INTERRUPTIONS = ['nothing', 'the computer', 'the computer', 'a reload', 'Back'] as const

const random = seededRandom(seed)
const randomItem = <Each>(list: readonly Each[]) => list[Math.floor(random() * list.length)] as Each
/**
 * Runs may repeat a combination, and the number in the test's name keeps the names distinct. The
 * order of the draws matters: changing it, or the length of a list, gives the same seed other
 * combinations.
 */
const runs = Array.from({ length: RUN_COUNT }, () => ({
  change: randomItem(CHANGES),
  trouble: randomItem(FAULTS),
  meanwhile: randomItem(INTERRUPTIONS),
}))

for (const [number, { change, trouble, meanwhile }] of runs.entries())
  test(`${number + 1}: ${change.name} matches the computer in the end (fault: ${trouble.kind}, meanwhile: ${meanwhile}, seed ${seed})`, async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.open(change.address)
    await expect(change.control(page)).toBeVisible()
    // Has to be read before the click, because it decides which request the click sends.
    const before = await change.isOnAtComputer(desktop)
    for (const tag of change.tags) await desktop.injectFault(tag, trouble, 1)
    await change.control(page).click()
    if (meanwhile === 'the computer') {
      // Waits for the phone's request, so that the changes at the computer come after it. A paused
      // Tarnbot, for example, has `before` true and two tags, so this waits for the second,
      // `projectAgent.resume`.
      await desktop.untilReceived(change.tags[before && change.tags.length > 1 ? 1 : 0] as string)
      // Whatever the state was, one of these two calls differs from it, and the setting ends up
      // off.
      await change.setAtComputer(desktop, true)
      await change.setAtComputer(desktop, false)
    }
    if (meanwhile === 'a reload') await page.reload()
    if (meanwhile === 'Back') {
      await page.goBack()
      await phone.open(change.address)
    }
    // Longer than any of the faults, so that nothing changes afterwards.
    await page.waitForTimeout(7000)
    const ok = page.getByRole('button', { name: 'OK', exact: true })
    if (await ok.isVisible()) await ok.click()
    // Compares the two sides instead of expecting a fixed value, because a fault may decide
    // whether the click took effect.
    await expect
      .poll(async () => (await change.isOnInApp(page)) === (await change.isOnAtComputer(desktop)))
      .toBe(true)
    // Both sides could agree on the phone's older change. The last change at the computer was to
    // off, so that has to remain.
    if (meanwhile === 'the computer') expect(await change.isOnAtComputer(desktop)).toBe(false)
  })
