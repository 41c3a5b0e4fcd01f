// A phone's keyboard covers a third of the display, and comes when all else stands still: what is written, and the
// button that takes it, stay above it.
import { randomUUID } from 'node:crypto'
import { expect, onPhones } from './everywhere'

/**
 * One row of the table below: how to get to a field, and which two elements have to stay above the
 * keyboard.
 */
interface Field {
  /** What people call the sheet or the page. */
  name: string
  /**
   * The route that the phone opens, with its query where the page needs one.
   */
  address: string
  /** What is tapped from the page to the field. */
  way?: readonly (string | RegExp)[]
  /**
   * Finds the field both for filling it in and for measuring where it ends.
   */
  label: string
  /** What takes the text. */
  button: string | RegExp
}

/** In whole points. */
const KEYBOARD_TOP = 615

/**
 * Each row becomes a test of its own. Rows without `way` have their field on the page itself, so
 * nothing is tapped before writing.
 */
const FIELDS: readonly Field[] = [
  {
    name: 'a prompt',
    address: '/settings/library',
    way: ['New folder'],
    label: 'New folder',
    button: 'Create',
  },
  {
    name: 'a page in a sheet',
    address: '/changes?projectId=project-lighthouse',
    way: [/tage 灯塔\.txt$/, /^Commit \d/],
    label: 'Commit message',
    button: 'Commit',
  },
  {
    name: 'a form in a sheet',
    address: '/settings',
    way: ['Report a problem'],
    label: 'Describe the problem',
    button: 'Review before sending',
  },
  {
    name: 'a form as high as the display',
    address: '/automations',
    way: ['New task', 'Set up yourself'],
    label: 'Instructions',
    button: 'Create',
  },
  {
    name: 'a sheet with two heights',
    address: '/hubs/hub-season',
    way: ['Project settings'],
    label: 'Project goal',
    button: 'Save',
  },
  {
    name: 'comments',
    address: '/space/page-evening',
    way: ['More options', 'Comments'],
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
    way: ['The lighthouse at dusk'],
    label: 'Describe what to change…',
    button: 'Send',
  },
  {
    name: 'the foot of a page',
    address: '/tarnbot-new?skipIntro=1',
    label: 'Name',
    button: 'Next',
  },
  {
    name: 'the foot of a form',
    address: '/tarnbot-room-new',
    way: ['Ada'],
    label: 'Name this group chat',
    button: 'Create',
  },
  {
    name: 'a text as long as its page',
    address: '/tarnbot-profile/tarnbot-ada/file?file=soul',
    label: 'Soul',
    button: 'Save',
  },
]

// Registers the tests while the module loads. The first row, for example, gives "a prompt rises
// with the keyboard".
for (const { name, address, way = [], label, button } of FIELDS)
  onPhones(`${name} rises with the keyboard`, async ({ phone }) => {
    await phone.wasPaired()
    await phone.open(address)
    // One tap after the other, since each step may exist only once the one before has opened its
    // sheet: "New task" comes before "Set up yourself".
    for (const step of way) await phone.tap(step)
    await phone.fill(label, 'Above it')
    // Comes before the measuring, so that the positions are read once the button can be reached.
    await phone.app.reach(button)
    // Rounded down because the limit is in whole points: an end at 615.7 counts as 615 and passes,
    // 616 fails.
    expect(Math.floor(phone.app.endOf(label))).toBeLessThanOrEqual(KEYBOARD_TOP)
    expect(Math.floor(phone.app.endOf(button))).toBeLessThanOrEqual(KEYBOARD_TOP)
  })

onPhones('a list that opens over the keyboard takes the first tap', async ({ phone, desktop }) => {
  // The data must contain a thread with this title; without one, the destructuring throws here.
  const { id, title } = (await desktop.threads()).find(each => each.title.includes('lamp flicker'))!
  // Starts a turn in that thread, so that there is something to stop. The command and the message
  // each get a fresh id.
  await desktop.ask('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: randomUUID(),
    threadId: id,
    message: { messageId: randomUUID(), role: 'user', text: 'Please hang', attachments: [] },
  })
  await phone.wasPaired()
  await phone.open('/hub-chat/hub-visitors')
  // Writing comes first, so that the list below is opened while the text field is in use.
  await phone.write('And then')
  await phone.tap(/^Awaiting approval: /)
  // Tapped just once. If this tap did no more than close the keyboard, the turn would go on and
  // the poll below would fail.
  await phone.tap(`Stop ${title}`)
  // Asks the computer and not the display, so the test passes only when the stop has arrived
  // there.
  await expect.poll(async () => (await desktop.thread(id))?.session?.status).not.toBe('running')
})

onPhones('what is asked about a page in a sheet leaves the page in sight', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/hubs/hub-season')
  await phone.tap('ferry-plan.md')
  await phone.sees('The first ferry')
  await phone.fill('Ask Tarn to edit', 'Say it in one line')
  // The text of the page has to end higher than the field does, so the two are compared with each
  // other before the field is compared with the keyboard.
  expect(phone.app.endOf('The first ferry')).toBeLessThan(phone.app.endOf('Ask Tarn to edit'))
  expect(Math.floor(phone.app.endOf('Ask Tarn to edit'))).toBeLessThanOrEqual(KEYBOARD_TOP)
})
