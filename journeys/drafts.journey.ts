// Tests that every text field keeps unsent text when the user goes back, reloads the page or opens a second window. Add
// new fields to `FIELDS`.
import type { Page } from '@playwright/test'
import { DRAFT_SAVE_MS } from '../src/tarn/outgoing/drafts'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'
import { trackDatabases } from './trackDatabases'

/**
 * Describes how to reach one text field. The loop below turns these entries into tests.
 */
interface Field {
  /** For the title of the test. */
  name: string
  /**
   * The path after the origin, including the query if the page needs one.
   */
  address: string
  /** Opens the field, if it isn't visible on the page right away. */
  openField?: (page: Page) => Promise<unknown>
  /**
   * The accessible name of the field, which must match exactly. If several visible fields have it,
   * the last one is used.
   */
  label: string
}

/**
 * Accepts a button or plain text with exactly this name. Hidden matches are ignored, and the last
 * visible one is taken, because Playwright refuses to click when a locator matches several
 * elements.
 */
const tap = (page: Page, name: string) =>
  page
    .getByRole('button', { name, exact: true })
    .or(page.getByText(name, { exact: true }))
    .filter({ visible: true })
    .last()
    .click()

/**
 * Only returns a function, which taps later on the page it is given. The taps run one after
 * another, since a name may appear only after the previous tap, such as "Comments" inside "More
 * options".
 */
const tapInOrder =
  (...names: string[]) =>
  async (page: Page) => {
    for (const name of names) await tap(page, name)
  }

/**
 * Neighbouring entries are tested together, so their order decides which fields share a test and
 * what its title says. Without `openField`, the field must be visible as soon as the page has
 * loaded.
 */
const FIELDS: readonly Field[] = [
  { name: 'the prompt on the "Computer" page', address: '/computer', label: 'Start a chat' },
  {
    name: 'the prompt for a new page',
    address: '/space',
    label: 'Create a doc, slide deck, image, or web page…',
  },
  { name: 'the prompt for editing a page', address: '/space/page-evening', label: 'Ask Tarn to edit' },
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
    // `tap` would also accept plain text that reads "main", so this looks for the button only.
    openField: page => page.getByRole('button', { name: 'main', exact: true }).click(),
    label: 'New branch name…',
  },
  {
    name: 'a commit message',
    address: '/changes?projectId=project-lighthouse',
    // The file has to be checked first, because the name of the next button contains the number of
    // selected files.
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
    name: 'the new name of a file',
    address: '/settings/library',
    openField: tapInOrder('Actions for Night log.md', 'Rename'),
    label: 'Rename file',
  },
  {
    name: 'the prompt for editing an image',
    address: '/images',
    openField: tapInOrder('The lighthouse at dusk'),
    label: 'Describe what to change…',
  },
]

/**
 * The 19 fields give seven tests. The last one has a single field, so its title names that field
 * twice.
 */
const FIELDS_PER_TEST = 3

// Runs while the file is loaded, so the tests are registered before any of them starts. The fields
// of one test share a pairing and two windows.
for (let first = 0; first < FIELDS.length; first += FIELDS_PER_TEST) {
  const fields = FIELDS.slice(first, first + FIELDS_PER_TEST)
  test(`unsent text is kept in the fields from ${fields[0]!.name} to ${fields.at(-1)!.name}`, async ({
    phone,
    desktop,
  }) => {
    // The page of each field is opened three times.
    test.slow()
    const { page } = phone
    await phone.wasPaired()
    // A page of the same context shares its storage with the first one, like a second window of
    // the same browser.
    const second = await page.context().newPage()
    for (const { name, address, openField = async () => {}, label } of fields)
      await test.step(name, async () => {
        /** Loads the page again, so that nothing of the previous page is left, and returns its field. */
        const open = async (window: Page) => {
          // The referrer makes this a navigation within the app. A page that was opened by a link on another site
          // ignores the first taps.
          await window.goto(desktop.origin + address, { referer: `${desktop.origin}/` })
          await openField(window)
          return window.getByRole('textbox', { name: label, exact: true }).filter({ visible: true }).last()
        }
        // Contains the name of the field, so that a draft that ends up in the wrong field is
        // noticed.
        const text = `Half a sentence for ${name}`
        await (await open(page)).fill(text)
        // Typed text is saved after this time at the latest.
        await page.waitForTimeout(DRAFT_SAVE_MS)
        // It is enough that the navigation has begun, since `open` loads the page anew anyway.
        await page.goBack({ waitUntil: 'commit' })
        // The first check covers leaving and reloading in the same window. The second covers a
        // window in which the text was never typed.
        await expect(await open(page)).toHaveValue(text)
        await expect(await open(second)).toHaveValue(text)
      })
  })
}

test('a draft is visible in the first frame after a reload', async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  await phone.write('Half a sentence')
  await page.waitForTimeout(DRAFT_SAVE_MS)
  // Init scripts run before the scripts of the page on each later load. The slower `open` is
  // therefore in place before the app can open its database.
  await page.addInitScript(() => {
    // Simulates a slow disk.
    const { open } = indexedDB
    IDBFactory.prototype.open = function (...args) {
      const request = open.apply(this, args)
      // Assigning `onsuccess` now registers a listener that calls the handler 60 ms after the real
      // event. The request itself is still the browser's own, so its result can be read as usual.
      const set = (act: () => void) => request.addEventListener('success', () => setTimeout(act, 60))
      return Object.defineProperty(request, 'onsuccess', { set })
    }
    // Looks for the field once per frame and stops at the first one it finds. A draft that is
    // filled in later doesn't change the recorded value, so it can't hide an empty first frame.
    const recordFirstValue = () => {
      const field = document.querySelector<HTMLInputElement>('#composer-input')
      if (field) Object.assign(window, { atFirst: field.value })
      else requestAnimationFrame(recordFirstValue)
    }
    recordFirstValue()
  })
  // The first frame waits only briefly for the draft, which may not be enough on a busy machine. So try several times.
  await expect(async () => {
    // Each attempt starts with a new window object, in which the init script records a value
    // again.
    await page.reload()
    // The value is wrapped in an object because `waitForFunction` waits for something truthy. An
    // empty string would otherwise look as if nothing had been recorded, and the wait would run
    // into its timeout.
    const atFirst = await page.waitForFunction(() => 'atFirst' in window && { words: window.atFirst })
    expect(await atFirst.jsonValue()).toEqual({ words: 'Half a sentence' })
  }).toPass()
})

test('text is sent and stored after the browser has deleted the database', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  // Open connections delay the deletion of a database. Without closing them, the promise below
  // might never resolve.
  const closeDatabases = await trackDatabases(page)
  await phone.openChat('lamp flicker')
  await phone.write('Written before')
  await page.waitForTimeout(2 * DRAFT_SAVE_MS)
  await closeDatabases()
  await page.evaluate(
    name =>
      new Promise(resolve => {
        // The deletion must be complete before the message is sent, or the app might still find
        // the old database.
        indexedDB.deleteDatabase(name).onsuccess = resolve
      }),
    'tarn-words',
  )
  await phone.send()
  await expect.poll(() => desktop.countMessages('Written before'), { timeout: 4000 }).toBe(1)
  await phone.write('Written after')
  await page.waitForTimeout(2 * DRAFT_SAVE_MS)
  await page.reload()
  await expect(phone.field).toHaveValue('Written after')
})

test('a database that was created without its object store is repaired', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await page.evaluate(
    () =>
      new Promise<void>(resolve => {
        indexedDB.deleteDatabase('tarn-words')
        // Without an `onupgradeneeded` handler, this creates version 1 with no object stores.
        // Opening version 1 again doesn't trigger an upgrade, so the app can't count on that event
        // to create the missing store. The browser handles both requests in order, so the deletion
        // comes first.
        const opening = indexedDB.open('tarn-words', 1)
        opening.onsuccess = () => {
          // An open connection would block a later deletion or upgrade of the database.
          opening.result.close()
          resolve()
        }
      }),
  )
  await phone.openChat('lamp flicker')
  await phone.write('Half a sentence')
  await page.waitForTimeout(2 * DRAFT_SAVE_MS)
  await page.reload()
  await expect(phone.field).toHaveValue('Half a sentence')
})

test('a message is sent even if the page is hidden before the next frame', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.write('Just before the pocket')
  // Lets the draft be saved first, because the replaced timer below would also affect saving.
  await page.waitForTimeout(DRAFT_SAVE_MS)
  await page.evaluate(() => {
    // Simulates a suspended page, in which timeouts of 0 ms don't run.
    const { setTimeout: later } = window
    // Timeouts without a delay or with 0 ms are dropped, and the caller gets 0 as their ID. Longer
    // ones still run, so a message that depends on a 0 ms timeout would never leave.
    const suspendedSetTimeout = (act: () => void, ms = 0) => (ms === 0 ? 0 : later(act, ms))
    Object.assign(window, { setTimeout: suspendedSetTimeout })
  })
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.evaluate(() => {
    // Playwright doesn't really hide the page here. An own property covers the browser's value,
    // and the event has to be sent by hand.
    Object.defineProperty(document, 'visibilityState', { value: 'hidden' })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  // Since 0 ms timeouts stay suspended, the message can arrive only in a way that doesn't wait for
  // one.
  await desktop.untilReceived('Just before the pocket')
})

test('a draft keeps its project and options after switching tabs, after a reload and in a second window', async ({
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
  // Checks the text, the option and the project together, in whichever window it is given.
  const expectDraft = async (window: Page) => {
    await expect(window.locator('#composer-input')).toHaveValue('Delete the old logs')
    await expect(window.getByText('Plan first', { exact: true }).first()).toBeVisible()
    await expect(window.getByText('What should we build in Logbook?')).toBeVisible()
  }
  await expectDraft(page)
  // Switching tabs stays within the loaded app, whereas the steps after it load the start page in
  // a second window and then open it here.
  await page.getByRole('tab', { name: 'Space' }).click()
  await page.getByRole('tab', { name: 'Chat' }).click()
  await expectDraft(page)
  const second = await page.context().newPage()
  await second.goto(desktop.origin)
  await expectDraft(second)
  // This address names no project, so "Logbook" can come only from the draft.
  await phone.open('/')
  await expectDraft(page)
  await phone.send()
  await desktop.untilReceived('Delete the old logs')
  // The request is searched as JSON text, so the check doesn't depend on where the project and the
  // mode are nested.
  const [start] = await desktop.receivedRequests('thread.create')
  expect(JSON.stringify(start)).toContain('project-logbook')
  expect(JSON.stringify(start)).toContain('"interactionMode":"plan"')
  // The second window was not reloaded. It must notice that the draft was sent, or the user could
  // send it twice.
  await expect(second.locator('#composer-input')).toHaveValue('')
})

test('a form that starts empty each time keeps its text after a reload and a language change', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  // Loads the page anew and opens the form, in the first window unless another is given. Returns
  // the field for the instructions.
  const open = async (window = page) => {
    await window.goto(new URL('/automations', page.url()).href)
    // Taps on something that has just appeared don't count, so try several times.
    await expect(async () => {
      // Both taps are repeated together. The short timeout of the second one matters: if the first
      // tap was ignored, the next attempt starts after 3 seconds instead of waiting for a form
      // that won't open.
      await tap(window, 'New task')
      await window.getByText('Set up yourself', { exact: true }).click({ timeout: 3000 })
    }).toPass()
    return window.getByRole('textbox', { name: 'Instructions' })
  }
  await (await open()).fill('Count the gulls')
  await page.waitForTimeout(DRAFT_SAVE_MS)
  const second = await page.context().newPage()
  // Unlike the fields above, this form keeps its text for its own window only. The second window
  // starts empty, and the first still has the text after loading again.
  await expect(await open(second)).toHaveValue('')
  await expect(await open()).toHaveValue('Count the gulls')
  // When the other window changes the language, this page renders everything again. This must not count as closing the
  // form.
  await second.goto(new URL('/settings/appearance', page.url()).href)
  await tap(second, '中文')
  // Shows that the new language has reached this window. Switching back earlier could skip the
  // rendering that the test is about.
  await expect(page.getByRole('textbox')).toHaveCount(0)
  await tap(second, 'English')
  await expect(await open()).toHaveValue('Count the gulls')
  // Cancelling discards the text on purpose, in contrast to the reload and the language change, so
  // the form must be empty at the end.
  await tap(page, 'Cancel')
  await phone.seesNoMore('New scheduled task')
  // The text was discarded, so the app doesn't ask for confirmation when the user moves on.
  await tap(page, 'New task')
  await tap(page, 'Tell Tarn what should happen')
  await expect(phone.field).toBeInViewport()
  await expect(await open()).toHaveValue('')
})

test('text from the "Computer" page is added to an unfinished message, which keeps its project', async ({
  phone,
}) => {
  await phone.pair()
  await phone.write('The long story of the lamp')
  await phone.page.waitForTimeout(DRAFT_SAVE_MS)
  // "Choose project" is checked before and after the text is added, because the unfinished message
  // has no project and must not get one on the way.
  await phone.open('/computer')
  // Until the computer is online, the page shows a button to wake it.
  await phone.sees(/^Online/)
  await phone.sees('Choose project')
  await phone.page.getByRole('textbox', { name: 'Start a chat' }).fill('What is in the logs?')
  await phone.page.keyboard.press('Enter')
  // The older text stays in front, and the new one follows after an empty line.
  await expect(phone.field).toHaveValue('The long story of the lamp\n\nWhat is in the logs?')
  await phone.sees('Choose project')
})

test('text from the "Computer" page is not sent as the description of an image that the user decided not to create', async ({
  phone,
}) => {
  const { page } = phone
  // This label is visible as long as the message field would create an image. It is checked first
  // to be sure that the mode was on, as its absence at the end would otherwise prove nothing.
  const imageMode = page.getByText('Create image · Auto')
  await phone.wasPaired()
  await phone.open('/images')
  await tap(page, 'Create image')
  await expect(imageMode).toBeVisible()
  await page.getByRole('tab', { name: 'Computer' }).click()
  await phone.sees(/^Online/)
  await page.getByRole('textbox', { name: 'Start a chat' }).fill('What is in the logs?')
  await page.keyboard.press('Enter')
  await expect(phone.field).toHaveValue('What is in the logs?')
  // The text has arrived in the same field, so leaving the image mode is what keeps it from
  // becoming an image description.
  await expect(imageMode).toBeHidden()
})

test('the "Computer" page shows the project that the user has selected for the unfinished message since', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/computer')
  await phone.sees(/^Online/)
  // A locator searches again whenever it is used, so this one also finds the button after the tabs
  // were switched and its text has changed.
  const projectButton = page.getByRole('button', { name: 'Select project' }).filter({ visible: true }).first()
  await projectButton.click()
  await page.getByRole('button', { name: 'Lighthouse' }).last().click()
  await page.getByRole('textbox', { name: 'Start a chat' }).fill('What is in the logs?')
  await page.getByRole('button', { name: 'Start a chat', exact: true }).click()
  // After the choice on the "Computer" page, the button in the chat has the name of that project.
  // Tapping it allows another choice.
  await page.getByRole('button', { name: 'Lighthouse', exact: true }).first().click()
  await page.getByRole('button', { name: 'Logbook' }).last().click()
  await phone.sees('What should we build in Logbook?')
  await page.getByRole('tab', { name: 'Computer' }).click()
  // "Lighthouse" was chosen on this page, but "Logbook" later in the chat. The later choice must
  // win.
  await expect(projectButton).toHaveText('Logbook · main')
})

test('after a failed image edit, the prompt is kept and can be changed', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/images')
  await tap(page, 'The lighthouse at dusk')
  await phone.fill('Describe what to change…', 'This shall fail')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  // The phone first uploads the image, and then checks for the result every three seconds.
  await expect(page.getByText('The picture couldn’t be created.')).toBeVisible({
    timeout: 30_000 * timeoutFactor,
  })
  // A failure must leave the prompt in place, so that the user doesn't have to type it again. Only
  // the successful edit below empties the field.
  await expect(page.getByLabel('Describe what to change…')).toHaveValue('This shall fail')
  await phone.fill('Describe what to change…', 'Paint the lighthouse green')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await phone.sees('4 of 4')
  await expect(page.getByLabel('Describe what to change…')).toHaveValue('')
})

test('a late response removes only the text that was sent, not what was typed since', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/space/page-evening')
  await tapInOrder('More options', 'Comments')(page)
  const note = page.getByLabel('Add an annotation or note…')
  await note.fill('Ask the keeper.')
  // Delays the response by 3 seconds, which leaves time to change the note while it is still being
  // sent.
  await desktop.injectFault('pages.textCommentMutate', { kind: 'late', ms: 3000 }, 1)
  await tap(page, 'Add annotation')
  await note.fill('Ask the keeper. And the lamp?')
  // "Ask the keeper." was sent, so it is removed from the start together with the space after it.
  // What was typed later remains.
  await expect(note).toHaveValue('And the lamp?')

  await phone.open('/hubs')
  await tap(page, 'New project')
  await phone.fill('Name', 'Harbour')
  await desktop.injectFault('projectAgent.configure', { kind: 'late', ms: 5000 }, 1)
  await tap(page, 'Create project')
  // The form may be closed only after the request has arrived. Otherwise, the late response that
  // the test needs might never come.
  await desktop.untilReceived('projectAgent.configure')
  await page
    .getByRole('button', { name: /^(Back|Close)$/ })
    .last()
    .click()
  await tap(page, 'New project')
  await phone.fill('Name', 'Lamps')
  // Longer than the delay of 5 seconds, so the response for "Harbour" has arrived by now. Without
  // this wait, the check would pass before anything could remove "Lamps".
  await page.waitForTimeout(6000)
  await expect(page.getByRole('textbox', { name: 'Name', exact: true })).toHaveValue('Lamps')
})

test('typed text survives a reload while a slow disk is still saving it', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tasks')
  const field = () => page.getByRole('textbox', { name: 'New to-do', exact: true })
  await field().click()
  const second = await page.context().newPage()
  await second.goto(page.url())
  // Keeps a transaction open, so that the app can't access the saved texts for 2.5 seconds.
  await second.evaluate(
    () =>
      new Promise<void>(resolve => {
        const opening = indexedDB.open('tarn-words', 1)
        opening.onsuccess = () => {
          // While a `readwrite` transaction is open, other transactions on the same object store
          // have to wait, even those of another window.
          const objectStore = opening.result.transaction('words', 'readwrite').objectStore('words')
          const end = Date.now() + 2500
          const hold = () => {
            // Resolves at the first success, because only then has the transaction really started.
            // Calling it again in later rounds has no effect, and the transaction goes on after
            // `evaluate` has returned.
            resolve()
            // A transaction ends by itself when it has no more requests. Each answer therefore
            // starts another `get` until the time is over, and whether a record is found doesn't
            // matter.
            if (Date.now() < end) objectStore.get('').onsuccess = hold
          }
          objectStore.get('').onsuccess = hold
        }
      }),
  )
  await field().fill('Half a sentence')
  await page.waitForTimeout(2 * DRAFT_SAVE_MS)
  await page.reload()
  await expect(field()).toHaveValue('Half a sentence')
})
