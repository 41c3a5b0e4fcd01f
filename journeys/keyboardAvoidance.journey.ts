// Tests that a text field and its button stay visible above the on-screen keyboard, which covers a third of the
// display.
import { randomUUID } from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { Locator } from '@playwright/test'
import { BROWSER_KEYBOARDS, type VerticalRange } from './browserKeyboards'
import { expect, onPhones } from './everywhere'
import { test } from './phone'
import { timeoutFactor } from './timeoutFactor'

/**
 * Describes one test of the table below: the way to a text field, and the field and button that
 * have to stay visible.
 */
interface Field {
  /** Describes the sheet or page in the title of the test. */
  name: string
  /**
   * The route to open, including a query where the page depends on it.
   */
  address: string
  /** Labels to tap between the page and the field. */
  steps?: readonly (string | RegExp)[]
  /**
   * Used twice: to fill in the field and to measure its bottom edge.
   */
  label: string
  /** The button that submits the text. */
  button: string | RegExp
}

/** Top edge of the keyboard in points, rounded down. */
const KEYBOARD_TOP = 615

/**
 * To cover another layout, add a row; the loop below turns it into a test. Leave out `steps` if
 * the field is already on the page that `address` opens.
 */
const FIELDS: readonly Field[] = [
  {
    name: 'a prompt',
    address: '/settings/library',
    steps: ['New folder'],
    label: 'New folder',
    button: 'Create',
  },
  {
    name: 'a page in a sheet',
    address: '/changes?projectId=project-lighthouse',
    steps: [/tage 灯塔\.txt$/, /^Commit \d/],
    label: 'Commit message',
    button: 'Commit',
  },
  {
    name: 'a form in a sheet',
    address: '/settings',
    steps: ['Report a problem'],
    label: 'Describe the problem',
    button: 'Review before sending',
  },
  {
    name: 'a form as high as the display',
    address: '/automations',
    steps: ['New task', 'Set up yourself'],
    label: 'Instructions',
    button: 'Create',
  },
  {
    name: 'a sheet with two heights',
    address: '/hubs/hub-season',
    steps: ['Project settings'],
    label: 'Project goal',
    button: 'Save',
  },
  {
    name: 'comments',
    address: '/space/page-evening',
    steps: ['More options', 'Comments'],
    label: 'Add an annotation or note…',
    button: 'Add annotation',
  },
  {
    name: 'a bar below a page',
    address: '/space/page-evening',
    label: 'Ask Tarn to edit',
    button: 'Send edit request',
  },
  {
    name: 'a panel over a picture',
    address: '/images',
    steps: ['The lighthouse at dusk'],
    label: 'Describe what to change…',
    button: 'Send',
  },
  {
    name: 'the footer of a page',
    address: '/tarnbot-new?skipIntro=1',
    label: 'Name',
    button: 'Next',
  },
  {
    name: 'the footer of a form',
    address: '/tarnbot-room-new',
    steps: ['Ada'],
    label: 'Name this group chat',
    button: 'Create',
  },
  {
    name: 'a text that fills its page',
    address: '/tarnbot-profile/tarnbot-ada/file?file=soul',
    label: 'Soul',
    button: 'Save',
  },
]

// Runs while the module loads, so each row is reported as a separate test and one failing layout
// doesn't hide the others.
for (const { name, address, steps = [], label, button } of FIELDS)
  onPhones(`${name} stays above the keyboard`, async ({ phone }) => {
    await phone.wasPaired()
    await phone.open(address)
    // The taps have to stay in sequence, because a later label can belong to a sheet that an
    // earlier tap opens.
    for (const step of steps) await phone.tap(step)
    await phone.fill(label, 'Above it')
    // Has to precede the measurements, which read the position once and don't retry.
    await phone.app.waitUntilTappable(button)
    // Both sides are whole points: a bottom edge at 615.4 is rounded down to 615 and passes, while
    // 616.0 is already covered.
    expect(Math.floor(phone.app.bottomEdgeOf(label))).toBeLessThanOrEqual(KEYBOARD_TOP)
    expect(Math.floor(phone.app.bottomEdgeOf(button))).toBeLessThanOrEqual(KEYBOARD_TOP)
  })

onPhones('a list that opens above the keyboard responds to the first tap', async ({ phone, desktop }) => {
  // Relies on a thread with this title in the computer's data. Its complete title is needed again
  // for the "Stop" button.
  const { id, title } = (await desktop.threads()).find(each => each.title.includes('lamp flicker'))!
  // Gives the thread a running turn directly through the computer, without using the phone's
  // display.
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: randomUUID(),
    threadId: id,
    message: { messageId: randomUUID(), role: 'user', text: 'Please hang', attachments: [] },
  })
  await phone.wasPaired()
  await phone.open('/hub-chat/hub-visitors')
  // Puts the text field in use before the list opens, which is the situation this test is about.
  await phone.write('And then')
  await phone.tap(/^Awaiting approval: /)
  // There is no second attempt: a tap that was spent on closing the keyboard would leave the turn
  // running.
  await phone.tap(`Stop ${title}`)
  // The status is read from the computer, where stopping takes effect with a delay, hence the
  // poll.
  await expect.poll(async () => (await desktop.thread(id))?.session?.status).not.toBe('running')
})

onPhones('the permissions replace the keyboard while the user is writing', async ({ phone }) => {
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  // The unfinished text matters, because the menu has to be opened in the middle of writing.
  await phone.write('Half a sentence')
  await phone.tap('Add photos, files or apps')
  await phone.tap(/^Permissions/)
  // The keyboard opens with a delay.
  await setTimeout(1000)
  // The comparison is the reverse of the ones above: the last permission has to reach below the
  // keyboard's top edge, into the space that the keyboard occupied.
  expect(phone.app.bottomEdgeOf('Full access')).toBeGreaterThan(KEYBOARD_TOP)
})

onPhones('a page in a sheet stays visible while the user writes a prompt for it', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await phone.tap('ferry-plan.md')
  await phone.sees('The first ferry')
  await phone.fill('Ask Tarn to edit', 'Say it in one line')
  // Checks that the text of the page ends above the bottom edge of the field; the next line then
  // holds that edge against the keyboard.
  expect(phone.app.bottomEdgeOf('The first ferry')).toBeLessThan(phone.app.bottomEdgeOf('Ask Tarn to edit'))
  expect(Math.floor(phone.app.bottomEdgeOf('Ask Tarn to edit'))).toBeLessThanOrEqual(KEYBOARD_TOP)
})

/**
 * Returns the top and bottom edges in the viewport: an element at y 100 with a height of 40 gives
 * [100, 140]. An element that isn't visible has no box, so this throws.
 */
async function verticalRangeOf(element: Locator): Promise<VerticalRange> {
  const { y, height } = (await element.boundingBox())!
  return [y, y + height]
}

/** Wait this long to see whether a page is still moving. Browsers move a page more than once for their keyboard. */
const SETTLE_MS = 500 * timeoutFactor

/** Waits until the element has stopped moving, so that its position can be compared later. */
async function settledRangeOf(element: Locator): Promise<VerticalRange> {
  const range = await verticalRangeOf(element)
  await setTimeout(SETTLE_MS)
  // Arrays are compared by content here, since two measurements are never the same object. If the
  // element moved at all, the function starts over with a new measurement, and only the test's own
  // time limit ends the repetition.
  return isDeepStrictEqual(await verticalRangeOf(element), range) ? range : settledRangeOf(element)
}

/**
 * Expects that all elements fit between the two edges, touching them included. Elements may still
 * be moving when this is called.
 */
async function expectWithin([top, bottom]: VerticalRange, ...elements: readonly Locator[]): Promise<void> {
  // Repeats the whole block until it passes once, so all elements have to fit in the same round.
  // An element that has no box yet leads to another round too.
  await expect(async () => {
    for (const each of elements) {
      const [elementTop, elementBottom] = await verticalRangeOf(each)
      expect(elementTop).toBeGreaterThanOrEqual(top)
      expect(elementBottom).toBeLessThanOrEqual(bottom)
    }
  }).toPass()
}

// Each kind of keyboard runs the complete group of tests. Its key completes the title and its
// value installs the simulation.
for (const [effect, simulateKeyboard] of Object.entries(BROWSER_KEYBOARDS))
  test.describe(`an on-screen keyboard that ${effect}`, () => {
    test('keeps the header of a chat and the complete composer visible', async ({ phone }) => {
      const { page } = phone
      // Set up before the app is opened. The returned function shows or hides the keyboard, and
      // when showing it, gives the vertical range that remains visible.
      const show = await simulateKeyboard(phone)
      await phone.wasPaired()
      await phone.openChat('lamp flicker')
      const composer = page.getByTestId('session-composer-slot')
      const tabs = page.getByRole('tablist', { name: 'Tab bar' })
      const header = page.getByRole('button', { name: 'Chat options' })
      const reply = page.getByText(/^The dimmer read the clock/)
      // The field is already focused for the first measurement, so that only the keyboard makes
      // the difference between before and after.
      await phone.field.click()
      // Order matters: the last expectation of this test measures the same three elements in the
      // same order.
      const before = await Promise.all([header, reply, composer].map(settledRangeOf))

      const visibleRange = await show(true)
      // Four lines make the composer grow while the space is small, which is when it could push
      // the header out.
      await phone.write('One\nTwo\nThree\nFour')
      await expectWithin(visibleRange, header, phone.field)
      await expect(tabs).toHaveCount(0)
      // Only the bottom edge is of interest, and only after the composer has come to rest.
      const [, end] = await settledRangeOf(composer)
      // The composer has to sit close to the keyboard: if the visible range ends at 500, a
      // composer ending at 490 passes, and one ending at 480 leaves a gap of 20 and fails.
      expect(visibleRange[1] - end).toBeLessThanOrEqual(16)
      // Content and visible height have to be equal, which means that all four lines can be read
      // without scrolling inside the field.
      expect(
        await phone.field.evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight),
      ).toBe(0)

      // The text has to be removed as well, because a composer that is still four lines high
      // couldn't return to its first position.
      await phone.write('')
      await show(false)
      // A ratio of 1 demands the complete tab bar, not just an edge of it.
      await expect(tabs).toBeInViewport({ ratio: 1 })
      // Everything has to return to exactly the same position. Polling allows for the time the
      // page takes to move back.
      await expect.poll(() => Promise.all([header, reply, composer].map(verticalRangeOf))).toEqual(before)
    })

    test('keeps the computer\'s screen and the "Stop" button visible', async ({ phone }) => {
      const { page } = phone
      const show = await simulateKeyboard(phone)
      await phone.wasPaired()
      await phone.open('/remote-screen')
      const screen = page.getByRole('img', { name: 'Computer screen' })
      await expect(screen).toBeVisible()
      await phone.tap('Take over')
      await phone.tap('Keyboard')
      // Measured after both taps, so that the later comparison isn't disturbed by changes that
      // they cause.
      const before = await settledRangeOf(screen)
      const field = page.getByLabel('Type text to send to your computer…')
      // The keyboard is shown while the arguments are evaluated, so the elements are measured only
      // afterwards.
      await expectWithin(await show(true), screen, field, page.getByRole('button', { name: 'Stop' }))
      await show(false)
      // Hiding the keyboard has to give the screen its original place and height back.
      await expect.poll(() => verticalRangeOf(screen)).toEqual(before)
    })

    test('keeps the note on an annotated screen readable, below the screen', async ({ phone }) => {
      const { page } = phone
      const show = await simulateKeyboard(phone)
      await phone.wasPaired()
      await phone.open('/remote-screen')
      await phone.tap('Annotate')
      const note = page.getByPlaceholder('Add a note for Tarn (optional)')
      await note.click()
      // Both edges are kept, because the top is needed again for the check of the screen.
      const [top, bottom] = await show(true)
      const send = page.getByRole('button', { name: 'Send to Tarn' })
      await expectWithin([top, bottom], note, send)
      // Fitting vertically isn't enough: a note squeezed to 300 pixels or less would be hard to
      // read, so its width is checked too.
      await expect.poll(async () => (await note.boundingBox())!.width).toBeGreaterThan(300)
      // Takes the top edge of the note, which then serves as the lower limit for the screen. This
      // proves that the two don't overlap.
      const [beginning] = await settledRangeOf(note)
      await expectWithin([top, beginning], page.getByRole('img', { name: 'Computer screen' }))
    })

    test('keeps the field of a long form and the button below it visible', async ({ phone }) => {
      const { page } = phone
      const show = await simulateKeyboard(phone)
      await phone.wasPaired()
      await phone.open('/settings')
      await phone.tap('Report a problem')
      const field = page.getByLabel('Describe the problem')
      await field.click()
      // The button is checked together with the field, since scrolling the field into view alone
      // could leave the button under the keyboard.
      await expectWithin(await show(true), field, page.getByRole('button', { name: 'Review before sending' }))
    })

    test('keeps search results visible above the search field', async ({ phone }) => {
      const { page } = phone
      const show = await simulateKeyboard(phone)
      await phone.wasPaired()
      await phone.open('/hubs/hub-season')
      const search = page.getByLabel('Search threads')
      await search.click()
      // The lower end of the visible range isn't needed, because the search field itself is the
      // limit for the results.
      const [top] = await show(true)
      // Sends one key after another, as a person typing would, instead of setting the value at
      // once.
      await search.pressSequentially('lamp')
      // Measured after typing, as the results may move the field. With the field at [400, 440], a
      // result has to end at 400 or higher.
      const [below] = await settledRangeOf(search)
      await expectWithin([top, below], page.getByRole('button', { name: 'Deploy the new lamp' }))
    })

    test("keeps the button visible that sends the user's own answer", async ({ phone }) => {
      const { page } = phone
      const show = await simulateKeyboard(phone)
      await phone.wasPaired()
      await phone.openChat('lamp flicker')
      // The question with its choices follows from this message, and the click on "Other" waits
      // for it to appear.
      await phone.say('Ask me about the paint')
      await page.getByRole('radio', { name: 'Other' }).click()
      const field = page.getByLabel('Type your answer')
      await field.click()
      const button = page.getByRole('button', { name: 'Send', exact: true })
      await expectWithin(await show(true), field, button)
      // The composer must not cover them either.
      for (const each of [field, button]) await expect(each).toBeInViewport({ ratio: 1 })
    })

    test('keeps a match of the search in a chat visible, below the notices of the search', async ({
      phone,
    }) => {
      const { page } = phone
      const show = await simulateKeyboard(phone)
      await phone.wasPaired()
      await phone.openChat('Two hundred nights')
      // Wait for this bar, which takes up space above the search.
      await phone.sees(/^Awaiting approval/)
      await phone.tap('Chat options')
      await page.getByRole('dialog').getByRole('button', { name: 'Search in chat' }).click()
      // The keys further down go to whatever has the focus, so typing must not begin before the
      // search field has it.
      await expect(page.getByRole('textbox', { name: 'Search in chat' })).toBeFocused()
      await show(true)
      await page.keyboard.type('brought')
      // Takes the bottom edge of the lowest notice as the upper limit, once the notices have
      // stopped moving.
      const [, top] = await settledRangeOf(page.getByRole('button', { name: 'Search older messages too' }))
      // Takes the top edge of the chat's field as the lower limit. With a notice at [80, 120] and
      // the field at [400, 440], the match has to lie between 120 and 400.
      const [bottom] = await settledRangeOf(phone.field)
      await expectWithin([top, bottom], page.getByTestId('in-chat-match-active'))
    })
  })
