// What was pressed, while the link or the computer has its troubles and somebody changes the same at the computer: in the
// end the screen says what the computer holds. A few of all that can meet; the seed plays them again.

import type { Page } from '@playwright/test'
import { type DemoDesktop, type Fault, randomFrom } from '@tarn/demo-desktop'
import { expect, test } from './phone'

/**
 * The seed also stands in the title of each test, so the title of a failed run tells which SEED
 * plays the same cases again.
 */
const seed = Number(process.env.SEED)
const PLAYED = 3

/**
 * For one entry, `shown`, `held` and `set` have to mean the same by `true`, because the test
 * compares the first two directly. For the Tarnbot, `true` means paused.
 */
interface Change {
  about: string
  address: string
  /**
   * The requests that a press can send. With two, the first switches on and the second switches
   * off; a single one serves both directions.
   */
  tags: readonly string[]
  /**
   * Has to find the control in both states, because it is awaited and pressed without knowing the
   * state.
   */
  control(page: Page): ReturnType<Page['getByRole']>
  /** As the screen has it. */
  shown(page: Page): Promise<boolean>
  held(desktop: DemoDesktop): Promise<boolean>
  /** What the person at the computer does. */
  set(desktop: DemoDesktop, on: boolean): Promise<unknown>
}

const [papers, ada, lighthouse] = ['task-papers', 'tarnbot-ada', 'project-lighthouse']
const CWD = '/home/demo/lighthouse'

const CHANGES: readonly Change[] = [
  {
    about: 'a to-do',
    address: '/tasks',
    tags: ['todo.update'],
    control: page => page.getByRole('checkbox', { name: 'Oil the hinges' }),
    shown: page => page.getByRole('checkbox', { name: 'Oil the hinges' }).isChecked(),
    async held(desktop) {
      const { todos } = (await desktop.ask('todo.list')) as { todos: { id: string; completedAt?: string }[] }
      // A to-do that isn't in the list counts as not done.
      return !!todos.find(({ id }) => id === 'todo-hinges')?.completedAt
    },
    set: (desktop, completed) => desktop.ask('todo.update', { id: 'todo-hinges', completed }),
  },
  {
    about: 'a scheduled task',
    address: `/automations/${papers}`,
    tags: ['automation.update'],
    control: page => page.getByRole('switch', { name: 'On' }),
    shown: page => page.getByRole('switch', { name: 'On' }).isChecked(),
    async held(desktop) {
      const list = (await desktop.ask('automation.list')) as {
        definitions: { id: string; enabled: boolean }[]
      }
      return !!list.definitions.find(({ id }) => id === papers)?.enabled
    },
    set: (desktop, enabled) => desktop.ask('automation.update', { id: papers, enabled }),
  },
  {
    about: 'a Tarnbot',
    address: `/tarnbot-profile/${ada}`,
    tags: ['projectAgent.pause', 'projectAgent.resume'],
    control: page => page.getByRole('button', { name: /^(Pause|Resume) assistant$/ }),
    // The button names what a press would do, so "Resume assistant" means that the Tarnbot is
    // paused now.
    shown: page => page.getByRole('button', { name: 'Resume assistant' }).isVisible(),
    async held(desktop) {
      const { config } = (await desktop.ask('projectAgent.getOverview', { projectId: ada })) as {
        config: { pausedAt: string | null }
      }
      return config.pausedAt !== null
    },
    set: (desktop, rests) =>
      desktop.ask(rests ? 'projectAgent.pause' : 'projectAgent.resume', {
        projectId: ada,
        requestId: crypto.randomUUID(),
      }),
  },
  {
    about: 'a file to commit',
    address: `/changes?projectId=${lighthouse}`,
    tags: ['git.stageFiles', 'git.unstageFiles'],
    // Without its first letters, the pattern fits both "Stage" and "Unstage".
    control: page => page.getByRole('checkbox', { name: /tage 灯塔\.txt$/ }),
    shown: page => page.getByRole('checkbox', { name: /tage 灯塔\.txt$/ }).isChecked(),
    async held(desktop) {
      const staged = (await desktop.ask('git.readWorkingTreeDiff', { cwd: CWD, scope: 'staged' })) as {
        patch: string
      }
      // The patch covers whatever is staged in the folder, so this answer relies on no other file
      // being staged.
      return staged.patch !== ''
    },
    set: (desktop, on) =>
      desktop.ask(on ? 'git.stageFiles' : 'git.unstageFiles', { cwd: CWD, paths: ['docs/灯塔.txt'] }),
  },
]

const TROUBLES: readonly Fault[] = [
  { kind: 'unheard' },
  { kind: 'unanswered' },
  { kind: 'late', ms: 3000 },
  { kind: 'held', ms: 3000 },
]
/**
 * "the computer" stands here twice to be drawn twice as often as each of the others.
 */
const MEANWHILE = ['nothing', 'the computer', 'the computer', 'a reload', 'Back'] as const

/**
 * All draws come from this one sequence. Reordering the draws or changing the length of a list
 * changes what a known seed plays.
 */
const random = randomFrom(seed)
/**
 * With a random value of 0.7, four changes give index 2 (2.8 rounded down) and five entries of
 * MEANWHILE give index 3 (3.5 rounded down).
 */
const oneOf = <Each>(list: readonly Each[]) => list[Math.floor(random() * list.length)] as Each
const played = Array.from({ length: PLAYED }, () => ({
  change: oneOf(CHANGES),
  trouble: oneOf(TROUBLES),
  meanwhile: oneOf(MEANWHILE),
}))

// The same combination can be drawn twice. The number keeps the titles distinct, which Playwright
// demands within a file.
for (const [number, { change, trouble, meanwhile }] of played.entries())
  test(`${number + 1}: ${change.about}, ${trouble.kind}, then ${meanwhile} (seed ${seed})`, async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.open(change.address)
    await expect(change.control(page)).toBeVisible()
    // Has to be read before the press, because it decides which request the press will send.
    const before = await change.held(desktop)
    for (const tag of change.tags) await desktop.misbehave(tag, trouble, 1)
    await change.control(page).click()
    if (meanwhile === 'the computer') {
      // Waits for the phone's request, so that the computer's change comes after it. If the
      // Tarnbot was paused, `before` is true and the press sends the second tag,
      // `projectAgent.resume`.
      await desktop.untilReceived(change.tags[before && change.tags.length > 1 ? 1 : 0] as string)
      // Setting both values makes at least one of them a real change, whatever the state was. The
      // last one, `false`, is what has to remain.
      await change.set(desktop, true)
      await change.set(desktop, false)
    }
    if (meanwhile === 'a reload') await page.reload()
    if (meanwhile === 'Back') {
      await page.goBack()
      await phone.open(change.address)
    }
    // Longer than any of the troubles. Nothing comes after that.
    await page.waitForTimeout(7000)
    const ok = page.getByRole('button', { name: 'OK', exact: true })
    // Whether a message appears depends on the trouble, so it is closed if it is there and not
    // demanded.
    if (await ok.isVisible()) await ok.click()
    // Compares the two sides instead of expecting a fixed value, because a press may or may not
    // have got through.
    await expect.poll(async () => (await change.shown(page)) === (await change.held(desktop))).toBe(true)
    // Equality alone would also hold if the phone's press had overwritten the later change at the
    // computer.
    if (meanwhile === 'the computer') expect(await change.held(desktop)).toBe(false)
  })
