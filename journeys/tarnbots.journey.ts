// Tarnbots are agents with a name and a memory. The user creates them, chats with them, and puts several into one room.
import { randomUUID } from 'node:crypto'
import type { Page } from '@playwright/test'
import { createSunsetPng } from '../packages/demo-desktop/src/samples/sunsetPng.ts'
import { navigateWithoutReload } from './appPaths'
import { everywhere, onPhones } from './everywhere'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

/**
 * The part of the computer's answer that the tests below read. The answer is only cast to it, so
 * nothing checks the shape at run time.
 */
interface ShellSnapshot {
  projects: { id: string; title: string }[]
}

/** Opens the menu of the chat itself. The replies have buttons with the same name. */
const openChatMenu = (page: Page) =>
  page
    .getByRole('button', { name: 'More', exact: true })
    .and(page.locator(':not([data-testid=transcript] *)'))
    .click()

everywhere('a Tarnbot can be opened from the list, and receives messages', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/tarnbots')
  // The name of a row starts with the Tarnbot's name and a comma, followed by more text. The
  // pattern therefore finds the row whatever its last message is.
  await phone.tap(/^Ada, /)
  await phone.say('Is the lamp lit?')
  await phone.sees('Is the lamp lit?')
  await phone.open('/tarnbots')
  await phone.sees(/^Ada, /)
})

everywhere('all messages that a Tarnbot has sent while working stay in the chat', async ({ phone }) => {
  // In the order in which the Tarnbot sends them. The last one also serves as the sign that it has
  // finished.
  const messages = [
    /^The tests are in /,
    'One fails: the day the clocks go forward has only 23 hours.',
    /^All 15 tests/,
  ]
  await phone.wasPaired()
  await phone.open('/tarnbot/tarnbot-moth')
  await phone.say('Please run the tests')
  // Waits for the last message before checking the others. An earlier message that disappears when
  // the next one arrives would otherwise go unnoticed.
  await phone.sees(/^All 15 tests/)
  for (const message of messages) await phone.sees(message)
  // The second round reads the chat after a new start, so the messages must also have been stored,
  // not just drawn.
  await phone.startAgain()
  await phone.open('/tarnbot/tarnbot-moth')
  for (const message of messages) await phone.sees(message)
})

everywhere(
  'edited notes for a Tarnbot are shown as soon as the user goes back',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/tarnbot-profile/tarnbot-ada/memory')
    await phone.tap('Edit')
    await phone.fill('Notes for it', '- The lamp is lit at seven')
    // Delays the response of the computer, so that the page can only show the text that was entered here.
    await desktop.injectFault('projectAgent.readDocument', { kind: 'late', ms: 120_000 })
    // Nothing is tapped to save the notes. Going back has to be enough.
    await phone.tap('Back')
    await phone.sees('The lamp is lit at seven')
  },
)

everywhere(
  "if a chat that a Tarnbot has started needs approval, the Tarnbot's own chat links to it",
  async ({ phone, desktop }) => {
    const approvalText = 'Awaiting approval: Tidy the wiring notes'
    // This Tarnbot doesn't work in a project, so the chats that it starts are in no list.
    await desktop.request('projectAgent.resume', { projectId: 'tarnbot-miso', requestId: randomUUID() })
    await phone.wasPaired()
    await phone.open('/tarnbot/tarnbot-miso')
    await phone.say('Please delegate that')
    await phone.tap(approvalText)
    await phone.tap('Allow once')
    await phone.sees(/waits until the light has settled/)
    await phone.open('/tarnbots')
    // The part in brackets rejects a row that contains "Needs you" after the name: "Miso, Done"
    // matches, "Miso, Needs you" doesn't. The tap therefore waits until the list knows about the
    // approval.
    await phone.tap(/^Miso, (?!.*Needs you)/)
    await phone.sees('Message Miso…')
    // The link has to disappear from the Tarnbot's chat too, once nothing is waiting any more.
    await phone.seesNoMore(approvalText)
  },
)

test('a Tarnbot is created only once if the first attempt fails, and its chat keeps new messages', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await page.getByRole('button', { name: 'New Tarnbot' }).click()
  // The button and the entry in its menu have the same text. The entry is the last of them in the
  // page.
  await page.getByText('New Tarnbot', { exact: true }).last().click()
  await page.getByText('Skip intro').click()
  await phone.fill('Name', 'Wren')
  await page.getByRole('button', { name: 'Next' }).click()
  await page.getByRole('radio', { name: 'Research partner' }).click()
  await expect(page.getByLabel('What it should be like')).toHaveValue(/research partner/i)
  await page.getByRole('button', { name: 'Next' }).click()
  // Refuses one command only, so that "Try again" succeeds. It is set just before the Tarnbot is
  // created, so that no earlier command uses it up.
  await desktop.refuse('orchestration.dispatchCommand', 'The disk is full.', {}, 1)
  await page.getByRole('button', { name: 'Create assistant' }).click()
  await expect(page.getByText('The disk is full.')).toBeVisible()
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByRole('button', { name: 'Start chatting' }).click()
  await expect(page.getByText('Say hi to Wren')).toBeVisible()
  await phone.say('Hello, Wren')
  await expect(page.getByText('Say hi to Wren')).toHaveCount(0)
  await page.reload()
  // With `exact`, a reply that quotes the message isn't counted. The message must be there once on
  // the phone after the reload, and once at the computer.
  await expect(page.getByText('Hello, Wren', { exact: true })).toHaveCount(1)
  await expect.poll(() => desktop.countMessages('Hello, Wren')).toBe(1)
  await phone.open('/tarnbots')
  // One row, although creation was attempted twice. A second attempt that started from the
  // beginning could leave two.
  await expect(page.getByRole('button', { name: /^Wren, / })).toHaveCount(1)
})

test('a new Tarnbot or group chat opens, even if the page was reloaded while the user filled in the form', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await page.getByRole('button', { name: 'New Tarnbot' }).click()
  await page.getByText('New Tarnbot', { exact: true }).last().click()
  await page.getByText('Skip intro').click()
  await phone.fill('Name', 'Wren')
  // The name is not entered again after this reload. The greeting "Say hi to Wren" at the end
  // shows that the form has kept it.
  await page.reload()
  await page.getByText('Skip intro').click()
  // "Next" stands here twice because two steps of the form follow each other. Each click waits
  // until its button can be used.
  for (const step of ['Next', 'Next', 'Create assistant', 'Start chatting'])
    await page.getByRole('button', { name: step }).click()
  await expect(page.getByText('Say hi to Wren')).toBeVisible()

  await phone.open('/tarnbots')
  await page.getByRole('button', { name: 'New Tarnbot' }).click()
  await page.getByText('New group chat').click()
  await phone.fill('Name this group chat', 'Harbour crew')
  // The same for the group chat: its name is entered before the reload, its member is chosen
  // afterwards.
  await page.reload()
  await page.getByRole('button', { name: 'Ada', exact: true }).click()
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await expect(page.getByText('Ada answers unless you pick someone else.')).toBeVisible()
})

test('the members of a group chat reply, and a deleted group chat disappears', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await page.getByRole('button', { name: 'New Tarnbot' }).click()
  await page.getByText('New group chat').click()
  await phone.fill('Name this group chat', 'Harbour crew')
  await page.getByRole('button', { name: 'Ada', exact: true }).click()
  await page.getByRole('button', { name: 'Moth', exact: true }).click()
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  // Ada was chosen first and Moth second, and the text names Ada as the one who answers by
  // default.
  await expect(page.getByText('Ada answers unless you pick someone else.')).toBeVisible()
  await phone.say('Who has the night?')
  // A reply may quote the question, so there can be several matches. The first one is enough.
  await expect(page.getByText('Who has the night?').first()).toBeVisible()
  // The reply has a button to copy it.
  await expect(page.getByRole('button', { name: 'Copy', exact: true }).first()).toBeVisible()

  await openChatMenu(page)
  await page.getByText('Delete group chat').click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  // Wait until the app has closed the deleted chat. Otherwise it would also leave the page that is opened next.
  await expect(page.getByText('Harbour crew')).toHaveCount(0)
  await phone.open('/tarnbots')
  // A visible row proves that the list has loaded. On an empty page, the next check would pass
  // without meaning anything.
  await expect(page.getByRole('button', { name: /^Ada, / })).toBeVisible()
  await expect(page.getByText('Harbour crew')).toHaveCount(0)
})

test('the details of a Tarnbot can be read and edited, and it can be paused', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot/tarnbot-ada')
  await openChatMenu(page)
  await page.getByText('View details').click()
  await page.getByRole('button', { name: 'Pause assistant' }).click()
  // The button changes its name with the state. Waiting for the new name makes sure that the pause
  // has taken effect before the Tarnbot is resumed.
  await expect(page.getByRole('button', { name: 'Resume assistant' })).toBeVisible()
  await page.getByRole('button', { name: 'Resume assistant' }).click()
  await expect(page.getByRole('button', { name: 'Pause assistant' })).toBeVisible()

  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await phone.fill('Name', 'Ada of the lamp')
  await page.getByRole('button', { name: 'Soul' }).click()
  // The button and the text field that it opens are both named "Soul", so the role tells them
  // apart.
  await page.getByRole('textbox', { name: 'Soul' }).fill('Answer in one sentence.')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  // The section is opened again after saving, so that the field shows what was kept.
  await page.getByRole('button', { name: 'Soul' }).click()
  await expect(page.getByRole('textbox', { name: 'Soul' })).toHaveValue('Answer in one sentence.')
  // Asks the computer for the title, because the phone could show a new name that was never sent.
  // The result is undefined if the Tarnbot isn't found.
  const titleAtComputer = async () => {
    const { projects } = (await desktop.request('orchestration.getShellSnapshot', {})) as ShellSnapshot
    return projects.find(({ id }) => id === 'tarnbot-ada')?.title
  }
  await expect.poll(titleAtComputer, { timeout: 20_000 * timeoutFactor }).toBe('Ada of the lamp')
  await phone.open('/tarnbots')
  await expect(page.getByRole('button', { name: /^Ada of the lamp, / })).toBeVisible()
})

test('a name can be changed back while the first change is still being saved', async ({ phone, desktop }) => {
  const { page } = phone
  const name = page.getByLabel('Name', { exact: true })
  const titles = async () => {
    const { projects } = (await desktop.request('orchestration.getShellSnapshot', {})) as ShellSnapshot
    return projects.map(({ title }) => title)
  }
  await phone.wasPaired()
  await phone.open('/tarnbot-profile/tarnbot-ada/edit')
  // Holds back the answer to the first change of the title only. While it is outstanding, the name
  // is changed back.
  await desktop.injectFault('project.meta.update', { kind: 'late', ms: 4000 }, 1)
  await name.fill('Bea')
  // "Bea" has to reach the computer first. Otherwise typing "Ada" might only restore the old name,
  // and nothing would have to be sent.
  await expect.poll(titles).toContain('Bea')
  await name.fill('Ada')
  await expect.poll(titles, { timeout: 20_000 }).toContain('Ada')
  // The name and the title are changed by two separate requests. Both are changed here, as if
  // someone had renamed the Tarnbot elsewhere.
  await desktop.request('projectAgent.configure', {
    requestId: 'renamed there',
    projectId: 'tarnbot-ada',
    coordinatorName: 'Cleo',
  })
  await desktop.request('orchestration.dispatchCommand', {
    type: 'project.meta.update',
    commandId: 'its title',
    projectId: 'tarnbot-ada',
    title: 'Cleo',
  })
  // The field must follow the computer again. If the phone still held on to its own last entry, it
  // would show "Ada".
  await expect(name).toHaveValue('Cleo')
})

test('a rejected name is sent again only after the user has edited it', async ({ phone, desktop }) => {
  const { page } = phone
  const name = page.getByLabel('Name', { exact: true })
  await phone.wasPaired()
  await phone.open('/tarnbot-profile/tarnbot-ada/edit')
  // Only the first attempt is refused, so "Bea" fails and "Beatrice" gets through.
  await desktop.refuse('projectAgent.configure', 'Not now.', undefined, 1)
  await name.fill('Bea')
  // The dialog has taken the focus from the field.
  await phone.tap('OK')
  // Entering and leaving the field without an edit must send nothing. Otherwise the list at the
  // end would be "Bea", "Bea", "Beatrice".
  await name.focus()
  await name.blur()
  await name.fill('Beatrice')
  await expect(page.getByText('Beatrice · Edit')).toBeVisible()
  const sentNames = async () =>
    (await desktop.receivedRequests('projectAgent.configure')).map(({ payload }) => payload.coordinatorName)
  await expect.poll(sentNames).toEqual(['Bea', 'Beatrice'])
})

test('a model that is selected at the computer is shown by its name, even before the list of models has loaded', async ({
  phone,
  desktop,
}) => {
  await phone.wasPaired()
  // The phone stores the names of the models that it shows on this page.
  await phone.open('/tarnbot-profile/tarnbot-ada/model')
  await phone.sees('Claude Haiku 5')
  // From here on, the list of models comes too late for this test. The names can only be those
  // that the phone stored on the page before.
  await desktop.injectFault('provider.getCatalogSnapshot', { kind: 'late', ms: 120_000 })
  await phone.open('/tarnbot-profile/tarnbot-ada/edit')
  await phone.sees('Claude Opus 5.5')
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.meta.update',
    commandId: randomUUID(),
    threadId: 'thread-tarnbot-ada',
    modelSelection: { provider: 'claudeAgent', instanceId: 'claudeAgent', model: 'claude-haiku-5' },
  })
  // The computer was given only the ID "claude-haiku-5", but the page has to show the name that
  // belongs to it.
  await phone.sees('Claude Haiku 5')
})

test('conversations can be grouped, and a hidden one can be shown again', async ({ phone }) => {
  const { page } = phone
  // Keeps the button pressed for 800 ms, which opens the menu of the row. A short click would open
  // the chat.
  const hold = async (name: RegExp) => {
    const row = page.getByRole('button', { name })
    await row.click({ delay: 800 })
  }
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await hold(/^Moth, /)
  await page.getByText('Move to conversation group').click()
  await page.getByText('New conversation group').click()
  await phone.fill('Conversation group name', 'Night')
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  // The first click folds the group and hides its row. The second one, below, unfolds it, because
  // the row must be visible to be held again.
  await page.getByRole('button', { name: 'Night', exact: true }).click()
  await expect(page.getByRole('button', { name: /^Moth, / })).toHaveCount(0)
  await page.getByRole('button', { name: 'Night', exact: true }).click()
  await hold(/^Moth, /)
  await page.getByText('Hide assistant').click()
  await expect(page.getByRole('button', { name: /^Moth, / })).toHaveCount(0)
  await page.getByRole('button', { name: 'Conversation filters' }).click()
  // The same row comes back through the filter, so hiding has not removed the Tarnbot.
  await page.getByText('Show hidden assistants').click()
  await expect(page.getByRole('button', { name: /^Moth, / })).toBeVisible()
})

test('archiving a Tarnbot at the computer closes its chat, but not the sheet above it', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  // Counts how often the phone has asked for the list. An increase is the sign that it has had a
  // chance to learn about the archived Tarnbot.
  const countListRequests = async () => (await desktop.receivedRequests('projectAgent.listSummaries')).length
  await phone.wasPaired()
  await phone.open('/tarnbot/tarnbot-moth')
  await openChatMenu(page)
  await page.getByText('View details').click()
  await expect(page.getByRole('button', { name: 'Pause assistant' })).toBeVisible()
  // Read before the Tarnbot is archived, so that a request made earlier doesn't count. If it is 3,
  // the poll below waits for at least 4.
  const before = await countListRequests()
  await desktop.request('projectAgent.archive', { requestId: randomUUID(), projectId: 'tarnbot-moth' })
  // The computer doesn't notify phones when a Tarnbot is archived. They reload the list when a chat continues, or after
  // 30 seconds at the latest.
  await desktop.addLongChat(1)
  await expect.poll(countListRequests, { timeout: 40_000 * timeoutFactor }).toBeGreaterThan(before)
  // The sheet is still open and explains what happened, while the chat below it has closed.
  await expect(page.getByText('This Tarnbot was archived or deleted.')).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).last().click()
  // Once the sheet is closed, the start page appears instead of the archived Tarnbot's chat.
  await expect(page).toHaveURL(`${desktop.origin}/`)

  await phone.open('/tarnbots')
  await page.getByRole('button', { name: 'Conversation filters' }).click()
  await page.getByText('Show archived').click()
  await expect(page.getByRole('button', { name: /^Moth, / })).toBeVisible()
  // While the list includes archived Tarnbots, one that is archived now also stays visible.
  const miso = page.getByRole('button', { name: /^Miso, / })
  await miso.click({ delay: 800 })
  await page.getByText('Archive assistant').click()
  // The row is held again right after archiving. If it had left the list, this click would find
  // nothing.
  await miso.click({ delay: 800 })
  await page.getByText('Unarchive').click()
  // Here a short click is enough: an archived row offers "Unarchive" instead of opening its chat.
  await page.getByRole('button', { name: /^Moth, / }).click()
  await page.getByText('Unarchive').click()
  await page.getByRole('button', { name: 'Conversation filters' }).click()
  // Removes the archived Tarnbots from the list again. Moth's row can now be clicked only if it is
  // really active, and the click opens its chat.
  await page.getByText('Show archived').click()
  await page.getByRole('button', { name: /^Moth, / }).click()
  await expect(phone.field).toBeVisible()
})

test("a message to a room and a change to a Tarnbot's soul are not lost if they are made offline", async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const context = page.context()
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await expect(phone.field).toBeVisible()
  // Offline first, then the connections are dropped, so that the phone can't connect again in
  // between.
  await context.setOffline(true)
  await desktop.dropConnections()
  await phone.say('Is the harbour clear?')
  await phone.sees('Is the harbour clear?')
  await context.setOffline(false)
  // The page that held the message is gone after the reload. Only a copy stored on the phone can
  // still be sent.
  await page.reload()
  // Ada replies when the room has received the message.
  await expect(page.getByText(/^“Is the harbour clear\?”/)).toHaveCount(1, {
    timeout: 20_000 * timeoutFactor,
  })
  // The reply quotes the message inside quotation marks, so `exact` leaves it out. A count of 1
  // means that the message was neither lost nor sent twice.
  await expect(page.getByText('Is the harbour clear?', { exact: true })).toHaveCount(1)

  await phone.open('/tarnbot-profile/tarnbot-ada/edit')
  await page.getByRole('button', { name: 'Soul' }).click()
  const soul = page.getByRole('textbox', { name: 'Soul' })
  await expect(soul).toBeEditable()
  // The text that the computer has. It is read only when the field can be edited, and is needed
  // below to undo the change.
  const savedSoul = await soul.inputValue()
  await soul.fill('Speak softly.')
  await context.setOffline(true)
  await desktop.dropConnections()
  // Leaves the page without saving and without a connection. The text must be stored by now.
  await page.getByRole('button', { name: 'Back', exact: true }).last().click()
  await expect(soul).toHaveCount(0)
  // Reject the request: the phone may reconnect before the page reloads, and would then save the text after all.
  await desktop.refuse('projectAgent.writeDocument', 'The disk is full.')
  await context.setOffline(false)
  await page.reload()
  await page.getByRole('button', { name: 'Soul' }).click()
  // The computer has refused the text, so it can come only from the phone.
  await expect(soul).toHaveValue('Speak softly.')
  // The fault is removed only after the stored text has been seen, since a successful save would
  // hide where it came from.
  await desktop.clearFaults()
  const unsaved = page.getByText('Your last changes were not saved')
  await expect(unsaved).toBeVisible()
  // Text that the user types from now on doesn't count as an earlier change.
  await expect(soul).toBeEditable()
  // With the computer's own text in the field, no change is left, so the notice has to disappear.
  await soul.fill(savedSoul)
  await expect(unsaved).toHaveCount(0)
  // A new edit offers "Save" again, but must not bring back the notice about earlier changes.
  await soul.fill('Speak up.')
  await expect(page.getByRole('button', { name: 'Save', exact: true })).toBeVisible()
  await expect(unsaved).toHaveCount(0)
})

test('while one member of a room waits for an answer, another one can reply', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await phone.say('@Moth several questions')
  await expect(page.getByText('Which colour should the lamp have?')).toBeVisible()
  // If the user returns to the room while the computer doesn't respond, the stored messages are shown.
  await phone.open('/tarnbots')
  await phone.sees(/^The night watch, /)
  // From here until `resume`, the computer gives no answers, so the messages of the room can't
  // come from it.
  await desktop.stall()
  await phone.tap(/^The night watch, /)
  await phone.sees(/several questions$/)
  await desktop.resume()
  await phone.open('/tarnbot-room/room-watch')
  // Moth's questions are still open at this point. Ada's reply shows that they don't block the
  // room.
  await phone.say('@Ada is the tide in?')
  await expect(page.getByText(/^“is the tide in\?”/)).toBeVisible({ timeout: 20_000 * timeoutFactor })
  // Each "Skip" leads to the next question: "1 of 3" becomes "2 of 3". After the third one, nobody
  // is waiting any more.
  for (const progress of ['1 of 3', '2 of 3', '3 of 3']) {
    await expect(page.getByText(progress)).toBeVisible()
    await page.getByRole('button', { name: 'Skip', exact: true }).click()
  }
  await expect(page.getByText('Waiting for you')).toHaveCount(0)
})

test('an unsent answer to one member of a room is kept if another member also asks and the page is reloaded', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await phone.say('@Moth several questions')
  await phone.sees('Which colour should the lamp have?')
  await phone.tap('Other')
  // The answer is typed but not sent. It must survive both the next message and the reload.
  await phone.fill('Type your answer', 'Amber')
  await phone.say('@Ada ask me')
  // One for each member: Moth's question from before and Ada's new one.
  await expect(page.getByText('Waiting for you')).toHaveCount(2)
  // The chat of the first member loads slowly, so the question of the second one is shown.
  await desktop.injectFault('orchestration.subscribeThread', { kind: 'late', ms: 3000 }, 1)
  await page.reload()
  await phone.sees('When should the lamp come on?')
  // Skipping Ada's question brings back Moth's, which has to contain the draft "Amber".
  await phone.tap('Skip')
  await phone.sees('Which colour should the lamp have?')
  await expect(page.getByLabel('Type your answer')).toHaveValue('Amber')
})

test('a message to a room goes to the selected member, unless the final text names another one', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  // Typed key by key, because the list of members opens while the user types.
  await phone.field.pressSequentially('@')
  await page.getByRole('button', { name: '@Ada' }).click()
  await phone.say('look at the tide')
  // The first message has to arrive before the second is written, because the requests are
  // compared in their order.
  await desktop.untilReceived('tarnbotRoom.send')
  await phone.field.pressSequentially('hello @')
  await page.getByRole('button', { name: '@Ada' }).click()
  // In the middle of a text, the choice is inserted as a mention, with a space after it.
  await expect(phone.field).toHaveValue('hello @Ada ')
  // Replaces the text after Ada was chosen. The final text names Moth, so the request must contain
  // Moth's ID and no longer Ada's.
  await phone.write('hello @Moth')
  await phone.send()
  await expect
    .poll(() => desktop.receivedRequests('tarnbotRoom.send'))
    .toMatchObject([
      { payload: { text: '@Ada look at the tide', picked: ['tarnbot-ada'] } },
      { payload: { text: 'hello @Moth', picked: ['tarnbot-moth'] } },
    ])
})

test('a member that is removed from a group chat and added again before saving keeps its position', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await phone.open('/tarnbot-room-new?roomId=room-watch')
  // The first click on "Ada" removes the member and the second one adds it again.
  for (const name of ['Ada', 'Ada', 'Save']) {
    await page.getByRole('button', { name, exact: true }).click()
    await page.waitForTimeout(850)
  }
  await desktop.untilReceived('tarnbotRoom.update')
  // The order of the list matters here. If Ada were simply added at the end, Moth would come
  // first.
  expect(await desktop.receivedRequests('tarnbotRoom.update')).toMatchObject([
    { payload: { memberProjectIds: ['tarnbot-ada', 'tarnbot-moth'] } },
  ])
})

test('a rejected message to a room still goes to the selected member when it is sent again', async ({
  phone,
  page,
  desktop,
}) => {
  // Builds the name of the request from the word: "pause" becomes "projectAgent.pause". Every call
  // gets a new ID, so the computer sees separate requests.
  const moth = (word: string) =>
    desktop.request(`projectAgent.${word}`, { requestId: randomUUID(), projectId: 'tarnbot-moth' })
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await phone.field.pressSequentially('@')
  await page.getByRole('button', { name: '@Moth' }).click()
  await phone.write('look at the tide')
  // Moth is paused after being chosen but before the message is sent. This makes the computer
  // reject it.
  await moth('pause')
  await phone.send()
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await expect(phone.field).toHaveValue('look at the tide')
  await moth('resume')
  await phone.send()
  const asksMoth = { payload: { text: '@Moth look at the tide', picked: ['tarnbot-moth'] } }
  // The computer records the rejected request too, so two equal ones are expected.
  await expect.poll(() => desktop.receivedRequests('tarnbotRoom.send')).toMatchObject([asksMoth, asksMoth])
})

test('after a restart, a Tarnbot replies immediately', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot/tarnbot-ada')
  // Leaves Ada waiting for an approval. Without the restart, the next message would meet an agent
  // that is still busy with this one.
  await phone.say('Please deploy it')
  await expect(page.getByRole('button', { name: 'Allow once' })).toBeVisible()
  await openChatMenu(page)
  await page.getByText('Restart', { exact: true }).click()
  await page.getByTestId('confirm-action-1').click()
  // The restart has to withdraw the open request as well, not just hide it until the next message.
  await expect(page.getByRole('button', { name: 'Allow once' })).toHaveCount(0)
  await phone.say('Still there?')
  await expect(page.getByText('I’ve made a note of it')).toBeVisible()
})

test('deleting a Tarnbot on its details page also closes that page and its chat', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbots')
  // The chat is opened from the list and the details from the chat, so that deleting has two pages
  // to close.
  await page.getByRole('button', { name: /^Moth, / }).click()
  await openChatMenu(page)
  await page.getByText('View details').click()
  await page.getByRole('button', { name: 'Delete Tarnbot' }).click()
  await page.getByTestId('confirm-action-1').click()
  await expect(page.getByRole('button', { name: 'Delete Tarnbot' })).toHaveCount(0)
  await expect(page.getByText('What should we build?')).toBeVisible()
})

test.describe('with a member at normal speed', () => {
  // The reply has to last long enough to be interrupted by a restart and then stopped.
  test.use({ speed: 1 })

  test('a room accepts a photo, and an interrupted member continues when the user allows it', async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.open('/tarnbot-room/room-watch')
    await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
    // The wait begins before the click and is awaited afterwards. If it began after the click, the
    // file dialog could already have opened unnoticed.
    const choosing = page.waitForEvent('filechooser')
    await page.getByText('Photos', { exact: true }).click()
    await (await choosing).setFiles({ name: 'lamp.png', mimeType: 'image/png', buffer: createSunsetPng() })
    await phone.say('@Ada tell it slowly')
    // Checked here and again at the end: the restart and the resumed reply must neither lose the
    // photo nor add it a second time.
    await expect(page.getByRole('button', { name: 'lamp.png' })).toHaveCount(1)
    const replying = page.getByText('Replying…', { exact: true })
    await expect(replying).toBeVisible({ timeout: 20_000 * timeoutFactor })
    // Interrupts Ada in the middle of the reply. The room then waits for the user to tap "Resume"
    // for this member.
    await desktop.restart()
    await page.getByRole('button', { name: 'Resume · Ada' }).click({ timeout: 20_000 * timeoutFactor })
    await expect(replying).toBeVisible({ timeout: 20_000 * timeoutFactor })
    await page.getByRole('button', { name: 'Stop', exact: true }).click()
    await expect(replying).toHaveCount(0)
    await expect(page.getByRole('button', { name: 'lamp.png' })).toHaveCount(1)
  })
})

test('members of a room ask for approval, and the messages of a deleted member are marked as such', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await phone.say('@Ada please deploy it')
  await page.getByRole('button', { name: 'Allow once' }).click({ timeout: 20_000 * timeoutFactor })
  // The approval must be settled before Moth is deleted, so that the room is no longer waiting for
  // anyone.
  await expect(page.getByText('Waiting for you')).toHaveCount(0)
  const moth = { requestId: randomUUID(), projectId: 'tarnbot-moth', confirmName: 'Moth' }
  await desktop.request('projectAgent.delete', moth)
  // The room had two members, Ada and Moth. One is left, but Moth's earlier messages remain under
  // a replacement name.
  await expect(page.getByText('1 Tarnbot', { exact: true })).toBeVisible()
  await expect(page.getByText('Deleted Tarnbot')).toBeVisible()
})

test('an open chat shows new messages of its Tarnbot, and after a reload only unread chats have a dot', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot/tarnbot-ada')
  await expect(page.getByText('Monday is early enough')).toBeVisible()
  await desktop.addLongChat(20, { tarnbotId: 'tarnbot-ada' })
  // The number is that of the last night, so the text shows that the open chat has received the
  // whole addition.
  await expect(page.getByText('Night 20 brought')).toBeVisible()
  await page.getByRole('tab', { name: 'Chat', exact: true }).click()
  await expect(page.getByText('What should we build?')).toBeVisible()

  await phone.open('/tarnbots')
  // Finds the dots of all rows in the list, whichever Tarnbot they belong to.
  const unread = page.getByTestId('tarnbots-row').getByTestId('tarnbot-status-dot-unread')
  // The row has to show the newest message first. A missing dot on a row that is out of date would
  // prove nothing.
  await expect(page.getByRole('button', { name: /^Ada, Night 20 brought/ })).toBeVisible()
  await expect(page.getByRole('button', { name: /^Moth, On 41 days/ })).toBeVisible()
  await expect(
    page.getByRole('button', { name: /^Ada, / }).getByTestId('tarnbot-status-dot-unread'),
  ).toHaveCount(0)
  // Moth's chat isn't open, so its new messages count as unread, unlike those that Ada's open chat
  // has just shown.
  await desktop.addLongChat(10, { tarnbotId: 'tarnbot-moth' })
  await expect(page.getByRole('button', { name: /^Moth, Night 10 brought/ })).toBeVisible()
  await expect(unread).not.toHaveCount(0)
})

test('without a connection, opening a chat marks only the messages as read that it shows', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.wasPaired()
  // Both chats are opened once, so that everything in them counts as read and the rows start
  // without dots.
  await phone.open('/tarnbot-room/room-watch')
  await phone.sees(/^Then the shutter needs a new seal/)
  await phone.open('/tarnbot/tarnbot-moth')
  await phone.sees(/^On 41 days/)
  await navigateWithoutReload(page, '/tarnbots')
  const rows = [
    page.getByRole('button', { name: /^Moth, / }),
    page.getByRole('button', { name: /^The night watch, / }),
  ]
  const dots = rows.map(row => row.getByTestId('tarnbot-status-dot-unread'))
  // The rows must be visible before their dots are counted, because a list that is still loading
  // has no dots either.
  for (const row of rows) await expect(row).toBeVisible()
  for (const dot of dots) await expect(dot).toHaveCount(0)
  await desktop.addLongChat(10, { tarnbotId: 'tarnbot-moth' })
  const message = { requestId: randomUUID(), roomId: 'room-watch', text: '@Ada hello', picked: [] }
  await desktop.request('tarnbotRoom.send', message)
  // The list has to learn about the new messages while there is a connection. The chats themselves
  // haven't been opened since, so the phone still has their older state.
  for (const dot of dots) await expect(dot).toBeVisible({ timeout: 20_000 * timeoutFactor })
  await desktop.goOffline()
  await expect(page.getByText("Can't reach your computer").first()).toBeVisible({
    timeout: 30_000 * timeoutFactor,
  })
  // Opening the chats offline shows only the older messages. The visible text field proves that
  // the page was really open.
  for (const address of ['/tarnbot/tarnbot-moth', '/tarnbot-room/room-watch']) {
    await navigateWithoutReload(page, address)
    await expect(page.getByRole('textbox').filter({ visible: true })).toBeVisible()
  }
  await navigateWithoutReload(page, '/tarnbots')
  // Both dots must remain, because the user hasn't seen the messages that they stand for.
  for (const dot of dots) await expect(dot).toBeVisible()

  // After the phone has reconnected, a slow network delivers the list before the chat.
  await desktop.injectFault('orchestration.subscribeThread', { kind: 'late', ms: 600_000 }, 100)
  // The delay is set before the connection returns. Otherwise the chat could load before it takes
  // effect.
  await desktop.goOnline()
  await expect(page.getByText("Can't reach your computer")).toHaveCount(0, {
    timeout: 30_000 * timeoutFactor,
  })
  await navigateWithoutReload(page, '/tarnbot/tarnbot-moth')
  // The list already knows the new messages, but the chat still ends with the old one. Opening it
  // must not count as reading the others.
  await phone.sees(/^On 41 days/)
  await navigateWithoutReload(page, '/tarnbots')
  await expect(dots[0]!).toBeVisible()
  await desktop.clearFaults()
  await navigateWithoutReload(page, '/tarnbot/tarnbot-moth')
  // Now the chat shows the newest message, and only this removes the dot.
  await phone.sees(/^Night 10 brought/)
  await navigateWithoutReload(page, '/tarnbots')
  await expect(dots[0]!).toHaveCount(0)
})

onPhones(
  'messages that arrive while the app is in the background are unread, even if the system ends the app',
  async ({ phone, desktop }) => {
    const roomId = 'room-watch'
    // Ada's chat is a thread with its own ID, which is needed below to start a turn in it directly
    // at the computer.
    const { config } = (await desktop.request('projectAgent.getOverview', { projectId: 'tarnbot-ada' })) as {
      config: { coordinatorThreadId: string }
    }
    const threadId = config.coordinatorThreadId
    await phone.wasPaired()
    const unread = 'tarnbot-status-dot-unread'
    await phone.open(`/tarnbot-room/${roomId}`)
    await phone.sees(/^Then the shutter needs a new seal/)
    await phone.open('/tarnbots')
    await phone.sees(/^Ada, /)
    // The starting point: no dot in the list, so every dot that appears later comes from this
    // test.
    await phone.seesNoMore(unread)

    await phone.open('/tarnbot/tarnbot-ada')
    await phone.sees(/Monday is early enough/)
    // Ada's chat stays open while the app goes into the background. An open page alone must not
    // mark as read what the user can't see.
    phone.app.setAppState('background')
    const message = { messageId: randomUUID(), role: 'user', text: 'Tell me slowly.', attachments: [] }
    const turn = { type: 'thread.turn.start', commandId: randomUUID(), threadId, message }
    await desktop.request('orchestration.dispatchCommand', turn)
    // The notification shows that Ada's message has reached the phone. Before that, the app must
    // not be ended.
    await expect.poll(() => phone.device.notifications).toMatchObject([{ title: 'Ada' }])
    await phone.startAgain()
    await phone.open('/tarnbots')
    await phone.sees(unread)
    await phone.tap(/^Ada, /)
    await phone.sees('Tell me slowly.')
    await phone.open('/tarnbots')
    // Opening the chat has removed the dot, so the second half, about the room, starts without one
    // again.
    await phone.seesNoMore(unread)

    await phone.open(`/tarnbot-room/${roomId}`)
    await phone.sees(/^Then the shutter needs a new seal/)
    phone.app.setAppState('background')
    await desktop.request('tarnbotRoom.send', {
      requestId: randomUUID(),
      roomId,
      text: '@Ada hello',
      picked: [],
    })
    // Returns who wrote the last line of each room, or undefined if there is no line or no sender.
    // The poll thus waits for Ada's reply, not just for the user's message.
    const lastSenders = async () => {
      const rooms = (await desktop.request('tarnbotRoom.list')) as { lines: { senderId?: string }[] }[]
      return rooms.map(({ lines }) => lines.at(-1)?.senderId)
    }
    await expect.poll(lastSenders, { timeout: 30_000 * timeoutFactor }).toContain('tarnbot-ada')
    if (phone.device.platform === 'ios') {
      // iPhones still read the rooms. This must not mark the reply as seen.
      const reads = async () => (await desktop.receivedRequests('tarnbotRoom.list')).length
      const before = await reads()
      // Waits for at least two further reads: if there were 5, it needs 7.
      await expect.poll(reads, { timeout: 30_000 * timeoutFactor }).toBeGreaterThan(before + 1)
    }
    await phone.startAgain()
    await phone.open('/tarnbots')
    await phone.sees(unread)
  },
)

test('a message reaches the selected member even if two have the same name, and links in replies can be opened', async ({
  phone,
  page,
  desktop,
}) => {
  const getMothOverview = async () =>
    (await desktop.request('projectAgent.getOverview', { projectId: 'tarnbot-moth' })) as {
      config: { revision: number }
    }
  // Gives Moth the name Ada. The revision is read just before, so that the change is based on the
  // current settings.
  await desktop.request('projectAgent.configure', {
    requestId: randomUUID(),
    projectId: 'tarnbot-moth',
    expectedRevision: (await getMothOverview()).config.revision,
    coordinatorName: 'Ada',
  })
  const lastSentMessage = async () => {
    const request = (await desktop.receivedRequests('tarnbotRoom.send')).at(-1)
    const { text, picked } = (request?.payload ?? {}) as { text?: string; picked?: string[] }
    return [text, ...(picked ?? [])]
  }
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  // Both members now have the name Ada. Select the second one.
  await phone.write('@Ada deploy')
  await page.getByRole('checkbox', { name: 'Ask Ada' }).nth(1).click()
  await phone.send()
  // The text is the same for both members. Only the ID shows which of them was asked.
  await expect.poll(lastSentMessage).toEqual(['@Ada deploy', 'tarnbot-moth'])
  // The member asks for approval first. Giving it other instructions instead selects this member for the next message.
  await page.getByText('Tell Tarn what to do instead').click()
  // This check fails if several boxes match, so it also shows that one box is left, for the member
  // that asked.
  await expect(page.getByRole('checkbox', { name: 'Ask Ada' })).toBeChecked()
  await phone.say('rather wait')
  await expect.poll(lastSentMessage).toEqual(['@Ada rather wait', 'tarnbot-moth'])

  await phone.write('@Ad')
  // Chooses the first Ada this time, so the next message goes to the other member.
  await page.getByRole('button', { name: '@Ada' }).first().click()
  await phone.say('show everything')
  await page.getByText('the plan', { exact: true }).click()
  await expect(page.getByText('The sensor faces north, away from its own lamp.')).toBeVisible()
  await page.goBack()
  // The link in the message contains only the ID of a chat. The app has to find the project that
  // belongs to it.
  await phone.say('See [the tests](thread:thread-tests)')
  await page.getByRole('link', { name: 'the tests' }).first().click()
  // The link opens the chat in its project, even if a hub has started this chat.
  await expect(page).toHaveURL(/project-lighthouse\/session\/thread-tests$/)
})

test('a queued message still mentions the chosen member when it returns to the text field because the phone was paired again', async ({
  phone,
  page,
  desktop,
}) => {
  // In this room, replies depend on mentions. If the choice of a member got lost, the message
  // would have nobody to go to.
  const room = (await desktop.request('tarnbotRoom.create', {
    requestId: randomUUID(),
    name: 'Night shift',
    memberProjectIds: ['tarnbot-ada', 'tarnbot-moth'],
    responder: 'mentions',
  })) as { id: string }
  const address = `/tarnbot-room/${room.id}`
  await phone.wasPaired()
  await phone.open(address)
  // Ada never finishes, so the room stays busy and the next message is queued.
  await phone.say('@Ada Please hang')
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toBeVisible()
  // Moth is chosen with the box, not in the text. The written message itself contains no name.
  await page.getByRole('checkbox', { name: 'Ask Moth' }).click()
  await phone.say('And then?')
  await expect(page.getByRole('button', { name: 'Send now: And then?' })).toBeVisible()
  await phone.wasPaired()
  await phone.open(address)
  await expect(phone.field).toHaveValue('@Moth And then?')
})

test('after scrolling up in a room, a button leads back to the newest message', async ({ phone, page }) => {
  // A low window, so that the messages don't all fit and the room can be scrolled.
  await page.setViewportSize({ width: 390, height: 440 })
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  const newest = page.getByText('Then the shutter needs a new seal.')
  await expect(newest).toBeInViewport()
  const jump = page.getByRole('button', { name: 'Jump to latest' })
  await expect(jump).toBeHidden()
  // The wheel acts on whatever is under the mouse, so the mouse has to be over the messages.
  await newest.hover()
  await page.mouse.wheel(0, -2000)
  await jump.click()
  await expect(newest).toBeInViewport()
  // The button must also disappear again once the newest message is reached.
  await expect(jump).toBeHidden()
})

test('a menu that was opened by holding a finger down stays open when the finger is lifted, and the next tap closes it', async ({
  phone,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await phone.touch(/^Ada, /)
  const menu = page.getByRole('dialog', { name: 'Ada' })
  // The menu opens while the finger is still down. Lifting it is a separate step that must not
  // count as a tap beside the menu.
  await expect(menu).toBeVisible()
  await phone.lift()
  // Wait as long as a sheet takes to close.
  await page.waitForTimeout(800)
  await expect(menu).toBeVisible()
  // A new tap near the top of the screen, away from the menu. This one has to close it.
  await page.touchscreen.tap(195, 60)
  await expect(menu).toBeHidden()
})
