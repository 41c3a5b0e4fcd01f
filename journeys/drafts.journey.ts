// What is typed stays, in every field of the app: through the browser's Back, another page, a reload, and in a second
// window. A new field gets its line here.
import type { Page } from '@playwright/test'
import { DRAFT_SAVE_MS } from '../src/tarn/outgoing/drafts'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

interface Field {
  /** What people call it. */
  name: string
  address: string
  /** The steps from the page to the field. */
  openField?: (page: Page) => Promise<unknown>
  label: string
}

const tap = (page: Page, name: string) =>
  page
    .getByRole('button', { name, exact: true })
    .or(page.getByText(name, { exact: true }))
    .filter({ visible: true })
    .last()
    .click()

const tapInOrder =
  (...names: string[]) =>
  async (page: Page) => {
    for (const name of names) await tap(page, name)
  }

const FIELDS: readonly Field[] = [
  { name: 'the launcher of the computer', address: '/computer', label: 'Start a chat' },
  {
    name: 'a wish for the space',
    address: '/space',
    label: 'Create a doc, slide deck, image, or web page…',
  },
  { name: 'a wish for a page', address: '/space/page-evening', label: 'Ask Tarn to edit' },
  {
    name: 'an annotation',
    address: '/space/page-evening',
    openField: tapInOrder('More options', 'Comments'),
    label: 'Add an annotation or note…',
  },
  {
    name: 'a new document',
    address: '/space',
    openField: tapInOrder('New', 'New document'),
    label: 'New document',
  },
  { name: 'a to-do', address: '/tasks', label: 'New to-do' },
  { name: 'the name of a new project', address: '/hubs/new', label: 'Name' },
  { name: 'what a new project is for', address: '/hubs/new', label: 'What are you working on?' },
  { name: 'the name of a group chat', address: '/tarnbot-room-new', label: 'Name this group chat' },
  { name: 'the address of a connector', address: '/apps/add', label: 'Server URL' },
  {
    name: 'the source of plugins',
    address: '/apps/add?mode=marketplace',
    label: 'Marketplace source',
  },
  {
    name: "a Tarnbot's soul",
    address: '/tarnbot-profile/tarnbot-ada/file?file=soul',
    label: 'Soul',
  },
  {
    name: "a project's goal",
    address: '/hubs/hub-season',
    openField: tapInOrder('Project settings'),
    label: 'Project goal',
  },
  {
    name: 'the instructions of a project',
    address: '/hubs/hub-season',
    openField: tapInOrder('Project settings', 'Memory'),
    label: 'instructions.md',
  },
  {
    name: 'a new branch',
    address: '/changes?projectId=project-lighthouse',
    openField: page => page.getByRole('button', { name: 'main', exact: true }).click(),
    label: 'New branch name…',
  },
  {
    name: 'a commit message',
    address: '/changes?projectId=project-lighthouse',
    async openField(page) {
      await page.getByRole('checkbox', { name: /tage 灯塔\.txt$/ }).check()
      await tap(page, 'Commit 1 file')
    },
    label: 'Commit message',
  },
  {
    name: 'a new folder',
    address: '/settings/library',
    openField: tapInOrder('New folder'),
    label: 'New folder',
  },
  {
    name: 'another name for a file',
    address: '/settings/library',
    openField: tapInOrder('Actions for Night log.md', 'Rename'),
    label: 'Rename file',
  },
  {
    name: 'a change of a picture',
    address: '/images',
    openField: tapInOrder('The lighthouse at dusk'),
    label: 'Describe what to change…',
  },
]

const FIELDS_PER_TEST = 3

for (let first = 0; first < FIELDS.length; first += FIELDS_PER_TEST) {
  const fields = FIELDS.slice(first, first + FIELDS_PER_TEST)
  test(`what is written stays until it has arrived, from ${fields[0]!.name} to ${fields.at(-1)!.name}`, async ({
    phone,
    desktop,
  }) => {
    // Each field's page is opened three times.
    test.slow()
    const { page } = phone
    await phone.wasPaired()
    const second = await page.context().newPage()
    for (const { name, address, openField = async () => {}, label } of fields)
      await test.step(name, async () => {
        /** As after a reload: nothing of the page before is left. */
        const open = async (window: Page) => {
          // From within the app: what a stranger's link opens isn't pressed at once.
          await window.goto(desktop.origin + address, { referer: `${desktop.origin}/` })
          await openField(window)
          return window.getByRole('textbox', { name: label, exact: true }).filter({ visible: true }).last()
        }
        const words = `Half a sentence for ${name}`
        await (await open(page)).fill(words)
        // The longest that typed text is at risk.
        await page.waitForTimeout(DRAFT_SAVE_MS)
        await page.goBack({ waitUntil: 'commit' })
        await expect(await open(page)).toHaveValue(words)
        await expect(await open(second)).toHaveValue(words)
      })
  })
}

test('half a sentence stands in the first frame after a reload', async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  await phone.write('Half a sentence')
  await page.waitForTimeout(DRAFT_SAVE_MS)
  await page.addInitScript(() => {
    // A disk that has to think.
    const { open } = indexedDB
    IDBFactory.prototype.open = function (...asked) {
      const request = open.apply(this, asked)
      const set = (act: () => void) => request.addEventListener('success', () => setTimeout(act, 60))
      return Object.defineProperty(request, 'onsuccess', { set })
    }
    const recordFirstValue = () => {
      const field = document.querySelector<HTMLInputElement>('#composer-input')
      if (field) Object.assign(window, { atFirst: field.value })
      else requestAnimationFrame(recordFirstValue)
    }
    recordFirstValue()
  })
  // The first frame waits a moment, not for ever.
  await expect(async () => {
    await page.reload()
    const atFirst = await page.waitForFunction(() => 'atFirst' in window && { words: window.atFirst })
    expect(await atFirst.jsonValue()).toEqual({ words: 'Half a sentence' })
  }).toPass()
})

test('a message leaves although its page is hidden before its frame', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.write('Just before the pocket')
  await page.waitForTimeout(DRAFT_SAVE_MS)
  await page.evaluate(() => {
    // As in a page that is put to sleep: what waits for its next turn gets none.
    const { setTimeout: later } = window
    const suspendedSetTimeout = (act: () => void, ms = 0) => (ms === 0 ? 0 : later(act, ms))
    Object.assign(window, { setTimeout: suspendedSetTimeout })
  })
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.evaluate(() => {
    Object.defineProperty(document, 'visibilityState', { value: 'hidden' })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await desktop.untilReceived('Just before the pocket')
})

test('what was chosen for the words goes with them, through another tab, a reload and a second window', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/?projectId=project-logbook')
  await phone.write('Delete the old logs')
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  await page.getByRole('switch', { name: 'Plan first' }).click()
  await page.keyboard.press('Escape')
  const expectDraft = async (window: Page) => {
    await expect(window.locator('#composer-input')).toHaveValue('Delete the old logs')
    await expect(window.getByText('Plan first', { exact: true }).first()).toBeVisible()
    await expect(window.getByText('What should we build in Logbook?')).toBeVisible()
  }
  await expectDraft(page)
  await page.getByRole('tab', { name: 'Space' }).click()
  await page.getByRole('tab', { name: 'Chat' }).click()
  await expectDraft(page)
  const second = await page.context().newPage()
  await second.goto(desktop.origin)
  await expectDraft(second)
  await phone.open('/')
  await expectDraft(page)
  await phone.send()
  await desktop.untilReceived('Delete the old logs')
  const [start] = await desktop.receivedRequests('thread.create')
  expect(JSON.stringify(start)).toContain('project-logbook')
  expect(JSON.stringify(start)).toContain('"interactionMode":"plan"')
  await expect(second.locator('#composer-input')).toHaveValue('')
})

test('a form that begins anew at every opening loses nothing to a reload or another language', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const open = async (window = page) => {
    await window.goto(new URL('/automations', page.url()).href)
    // A tap on what has just come doesn't count.
    await expect(async () => {
      await tap(window, 'New task')
      await window.getByText('Set up yourself', { exact: true }).click({ timeout: 3000 })
    }).toPass()
    return window.getByRole('textbox', { name: 'Instructions' })
  }
  await (await open()).fill('Count the gulls')
  await page.waitForTimeout(DRAFT_SAVE_MS)
  const second = await page.context().newPage()
  await expect(await open(second)).toHaveValue('')
  await expect(await open()).toHaveValue('Count the gulls')
  // The other window chooses another language: here everything is drawn anew, and nobody has closed the form.
  await second.goto(new URL('/settings/appearance', page.url()).href)
  await tap(second, '中文')
  await expect(page.getByRole('textbox')).toHaveCount(0)
  await tap(second, 'English')
  await expect(await open()).toHaveValue('Count the gulls')
  await tap(page, 'Cancel')
  await phone.seesNoMore('New scheduled task')
  // Nothing is written any more that would ask whoever goes on.
  await tap(page, 'New task')
  await tap(page, 'Tell Tarn what should happen')
  await expect(phone.field).toBeInViewport()
  await expect(await open()).toHaveValue('')
})

test('the computer’s launcher adds to a half-written message', async ({ phone }) => {
  await phone.pair()
  await phone.write('The long story of the lamp')
  await phone.page.waitForTimeout(DRAFT_SAVE_MS)
  await phone.open('/computer')
  // Until then it offers to wake the computer.
  await phone.sees(/^Online/)
  await phone.page.getByRole('textbox', { name: 'Start a chat' }).fill('What is in the logs?')
  await phone.page.keyboard.press('Enter')
  await expect(phone.field).toHaveValue('The long story of the lamp\n\nWhat is in the logs?')
})

test('a wish that could not be fulfilled is there to be said better', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/images')
  await tap(page, 'The lighthouse at dusk')
  await phone.fill('Describe what to change…', 'This shall fail')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  // The picture goes to the computer first, and then the phone asks every three seconds.
  await expect(page.getByText('The picture couldn’t be created.')).toBeVisible({
    timeout: 30_000 * timeoutFactor,
  })
  await expect(page.getByLabel('Describe what to change…')).toHaveValue('This shall fail')
  await phone.fill('Describe what to change…', 'Paint the lighthouse green')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await phone.sees('4 of 4')
  await expect(page.getByLabel('Describe what to change…')).toHaveValue('')
})

test('an answer that comes late takes away what was sent, and nothing that was written since', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/space/page-evening')
  await tapInOrder('More options', 'Comments')(page)
  const note = page.getByLabel('Add an annotation or note…')
  await note.fill('Ask the keeper.')
  await desktop.injectFault('pages.textCommentMutate', { kind: 'late', ms: 3000 }, 1)
  await tap(page, 'Add annotation')
  await note.fill('Ask the keeper. And the lamp?')
  await expect(note).toHaveValue('And the lamp?')

  await phone.open('/hubs')
  await tap(page, 'New project')
  await phone.fill('Name', 'Harbour')
  await desktop.injectFault('projectAgent.configure', { kind: 'late', ms: 5000 }, 1)
  await tap(page, 'Create project')
  await desktop.untilReceived('projectAgent.configure')
  await page
    .getByRole('button', { name: /^(Back|Close)$/ })
    .last()
    .click()
  await tap(page, 'New project')
  await phone.fill('Name', 'Lamps')
  await page.waitForTimeout(6000)
  await expect(page.getByRole('textbox', { name: 'Name', exact: true })).toHaveValue('Lamps')
})

test('what is written stays through a reload while a slow disk still has to take it', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tasks')
  const field = () => page.getByRole('textbox', { name: 'New to-do', exact: true })
  await field().click()
  const second = await page.context().newPage()
  await second.goto(page.url())
  // Nobody else is let to the words as long as this goes on.
  await second.evaluate(
    () =>
      new Promise<void>(resolve => {
        const opening = indexedDB.open('tarn-words', 1)
        opening.onsuccess = () => {
          const shelf = opening.result.transaction('words', 'readwrite').objectStore('words')
          const end = Date.now() + 2500
          const hold = () => {
            resolve()
            if (Date.now() < end) shelf.get('').onsuccess = hold
          }
          shelf.get('').onsuccess = hold
        }
      }),
  )
  await field().fill('Half a sentence')
  await page.waitForTimeout(2 * DRAFT_SAVE_MS)
  await page.reload()
  await expect(field()).toHaveValue('Half a sentence')
})
