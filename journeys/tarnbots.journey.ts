// Companion agents: one is made, talked to and looked after, and several talk in one room.
import { randomUUID } from 'node:crypto'
import type { Page } from '@playwright/test'
import { createSunsetPng } from '../packages/demo-desktop/src/samples/pictures.ts'
import { everywhere, onPhones } from './everywhere'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

interface ShellSnapshot {
  projects: { id: string; title: string }[]
}

/** The open chat's own: each answer in it has one of the same name. */
const openChatMenu = (page: Page) =>
  page
    .getByRole('button', { name: 'More', exact: true })
    .and(page.locator(':not([data-testid=transcript] *)'))
    .click()

everywhere('a Tarnbot is found in the list, talked to, and answers', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await phone.tap(/^Ada, /)
  await phone.say('Is the lamp lit?')
  await phone.sees('Is the lamp lit?')
  await phone.open('/tarnbots')
  await phone.sees(/^Ada, /)
})

everywhere('all that a Tarnbot said while it worked stays there', async ({ phone }) => {
  const said = [
    /^The tests are in /,
    'One fails: the day the clocks go forward has only 23 hours.',
    /^All 15 tests/,
  ]
  await phone.wasPaired()
  await phone.open('/tarnbot/tarnbot-moth')
  await phone.say('Please run the tests')
  await phone.sees(/^All 15 tests/)
  for (const words of said) await phone.sees(words)
  await phone.startAgain()
  await phone.open('/tarnbot/tarnbot-moth')
  for (const words of said) await phone.sees(words)
})

everywhere(
  'notes for a Tarnbot stand on its page as soon as their writer is back there',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/tarnbot-profile/tarnbot-ada/memory')
    await phone.tap('Edit')
    await phone.fill('Notes for it', '- The lamp is lit at seven')
    // Until then the page has only what was written here.
    await desktop.injectFault('projectAgent.readDocument', { kind: 'late', ms: 120_000 })
    await phone.tap('Back')
    await phone.sees('The lamp is lit at seven')
  },
)

everywhere(
  'where a Tarnbot needs the user for a chat that it began, its own chat leads there',
  async ({ phone, desktop }) => {
    const approvalText = 'Awaiting approval: Tidy the wiring notes'
    // It works in no project, and no list has what it begins.
    await desktop.request('projectAgent.resume', { projectId: 'tarnbot-miso', requestId: randomUUID() })
    await phone.wasPaired()
    await phone.open('/tarnbot/tarnbot-miso')
    await phone.say('Please delegate that')
    await phone.tap(approvalText)
    await phone.tap('Allow once')
    await phone.sees(/waits until the light has settled/)
    await phone.open('/tarnbots')
    await phone.tap(/^Miso, (?!.*Needs you)/)
    await phone.sees('Message Miso…')
    await phone.seesNoMore(approvalText)
  },
)

test('a new Tarnbot whose making was refused at first is made once, and keeps what is said to it', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await page.getByRole('button', { name: 'New Tarnbot' }).click()
  await page.getByText('New Tarnbot', { exact: true }).last().click()
  await page.getByText('Skip intro').click()
  await phone.fill('Name', 'Wren')
  await page.getByRole('button', { name: 'Next' }).click()
  await page.getByRole('radio', { name: 'Research partner' }).click()
  await expect(page.getByLabel('What it should be like')).toHaveValue(/research partner/i)
  await page.getByRole('button', { name: 'Next' }).click()
  await desktop.refuse('orchestration.dispatchCommand', 'The disk is full.', {}, 1)
  await page.getByRole('button', { name: 'Create assistant' }).click()
  await expect(page.getByText('The disk is full.')).toBeVisible()
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByRole('button', { name: 'Start chatting' }).click()
  await expect(page.getByText('Say hi to Wren')).toBeVisible()
  await phone.say('Hello, Wren')
  await expect(page.getByText('Say hi to Wren')).toHaveCount(0)
  await page.reload()
  await expect(page.getByText('Hello, Wren', { exact: true })).toHaveCount(1)
  await expect.poll(() => desktop.countMessages('Hello, Wren')).toBe(1)
  await phone.open('/tarnbots')
  await expect(page.getByRole('button', { name: /^Wren, / })).toHaveCount(1)
})

test('what was made on a page that the browser had to load anew opens', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await page.getByRole('button', { name: 'New Tarnbot' }).click()
  await page.getByText('New Tarnbot', { exact: true }).last().click()
  await page.getByText('Skip intro').click()
  await phone.fill('Name', 'Wren')
  await page.reload()
  await page.getByText('Skip intro').click()
  for (const step of ['Next', 'Next', 'Create assistant', 'Start chatting'])
    await page.getByRole('button', { name: step }).click()
  await expect(page.getByText('Say hi to Wren')).toBeVisible()

  await phone.open('/tarnbots')
  await page.getByRole('button', { name: 'New Tarnbot' }).click()
  await page.getByText('New group chat').click()
  await phone.fill('Name this group chat', 'Harbour crew')
  await page.reload()
  await page.getByRole('button', { name: 'Ada', exact: true }).click()
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await expect(page.getByText('Ada answers unless you pick someone else.')).toBeVisible()
})

test('the members of a group chat answer, and it is gone when it is deleted', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await page.getByRole('button', { name: 'New Tarnbot' }).click()
  await page.getByText('New group chat').click()
  await phone.fill('Name this group chat', 'Harbour crew')
  await page.getByRole('button', { name: 'Ada', exact: true }).click()
  await page.getByRole('button', { name: 'Moth', exact: true }).click()
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await expect(page.getByText('Ada answers unless you pick someone else.')).toBeVisible()
  await phone.say('Who has the night?')
  await expect(page.getByText('Who has the night?').first()).toBeVisible()
  // The answer stands under its speaker's name, with a button to copy it.
  await expect(page.getByRole('button', { name: 'Copy', exact: true }).first()).toBeVisible()

  await openChatMenu(page)
  await page.getByText('Delete group chat').click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  // The page goes back by itself, and would take the next address along.
  await expect(page.getByText('Harbour crew')).toHaveCount(0)
  await phone.open('/tarnbots')
  await expect(page.getByRole('button', { name: /^Ada, / })).toBeVisible()
  await expect(page.getByText('Harbour crew')).toHaveCount(0)
})

test('what a Tarnbot is can be read and changed, and it can rest', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot/tarnbot-ada')
  await openChatMenu(page)
  await page.getByText('View details').click()
  await page.getByRole('button', { name: 'Pause assistant' }).click()
  await expect(page.getByRole('button', { name: 'Resume assistant' })).toBeVisible()
  await page.getByRole('button', { name: 'Resume assistant' }).click()
  await expect(page.getByRole('button', { name: 'Pause assistant' })).toBeVisible()

  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await phone.fill('Name', 'Ada of the lamp')
  await page.getByRole('button', { name: 'Soul' }).click()
  await page.getByRole('textbox', { name: 'Soul' }).fill('Answer in one sentence.')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByRole('button', { name: 'Soul' }).click()
  await expect(page.getByRole('textbox', { name: 'Soul' })).toHaveValue('Answer in one sentence.')
  const titleAtComputer = async () => {
    const { projects } = (await desktop.request('orchestration.getShellSnapshot', {})) as ShellSnapshot
    return projects.find(({ id }) => id === 'tarnbot-ada')?.title
  }
  await expect.poll(titleAtComputer, { timeout: 20_000 * timeoutFactor }).toBe('Ada of the lamp')
  await phone.open('/tarnbots')
  await expect(page.getByRole('button', { name: /^Ada of the lamp, / })).toBeVisible()
})

test('a name that is typed back while another one is being saved holds', async ({ phone, desktop }) => {
  const { page } = phone
  const name = page.getByLabel('Name', { exact: true })
  const titles = async () => {
    const { projects } = (await desktop.request('orchestration.getShellSnapshot', {})) as ShellSnapshot
    return projects.map(({ title }) => title)
  }
  await phone.wasPaired()
  await phone.open('/tarnbot-profile/tarnbot-ada/edit')
  await desktop.injectFault('project.meta.update', { kind: 'late', ms: 4000 }, 1)
  await name.fill('Bea')
  await expect.poll(titles).toContain('Bea')
  await name.fill('Ada')
  await expect.poll(titles, { timeout: 20_000 }).toContain('Ada')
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
  await expect(name).toHaveValue('Cleo')
})

test('a name that was refused goes out again only when it is typed anew', async ({ phone, desktop }) => {
  const { page } = phone
  const name = page.getByLabel('Name', { exact: true })
  const countRequests = async () => (await desktop.receivedRequests('projectAgent.configure')).length
  await phone.wasPaired()
  await phone.open('/tarnbot-profile/tarnbot-ada/edit')
  await desktop.refuse('projectAgent.configure', 'Not now.', undefined, 1)
  await name.fill('Bea')
  // The dialog has taken the focus from the field.
  await phone.tap('OK')
  await name.focus()
  await name.blur()
  await name.fill('Beatrice')
  await expect(page.getByText('Beatrice · Edit')).toBeVisible()
  expect(await countRequests()).toBe(2)
})

test('the model that a Tarnbot is given at the computer has its name before all models are read', async ({
  phone,
  desktop,
}) => {
  await phone.wasPaired()
  // The phone keeps the models that it shows here.
  await phone.open('/tarnbot-profile/tarnbot-ada/model')
  await phone.sees('Claude Haiku 5')
  await desktop.injectFault('provider.getCatalogSnapshot', { kind: 'late', ms: 120_000 })
  await phone.open('/tarnbot-profile/tarnbot-ada/edit')
  await phone.sees('Claude Opus 5.5')
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.meta.update',
    commandId: randomUUID(),
    threadId: 'thread-tarnbot-ada',
    modelSelection: { provider: 'claudeAgent', instanceId: 'claudeAgent', model: 'claude-haiku-5' },
  })
  await phone.sees('Claude Haiku 5')
})

test('conversations are put into groups, and a hidden one comes back', async ({ phone }) => {
  const { page } = phone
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
  await page.getByRole('button', { name: 'Night', exact: true }).click()
  await expect(page.getByRole('button', { name: /^Moth, / })).toHaveCount(0)
  await page.getByRole('button', { name: 'Night', exact: true }).click()
  await hold(/^Moth, /)
  await page.getByText('Hide assistant').click()
  await expect(page.getByRole('button', { name: /^Moth, / })).toHaveCount(0)
  await page.getByRole('button', { name: 'Conversation filters' }).click()
  await page.getByText('Show hidden assistants').click()
  await expect(page.getByRole('button', { name: /^Moth, / })).toBeVisible()
})

test('one that is archived at the computer closes its chat, but nothing that lies over it', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const countListRequests = async () => (await desktop.receivedRequests('projectAgent.listSummaries')).length
  await phone.wasPaired()
  await phone.open('/tarnbot/tarnbot-moth')
  await openChatMenu(page)
  await page.getByText('View details').click()
  await expect(page.getByRole('button', { name: 'Pause assistant' })).toBeVisible()
  const before = await countListRequests()
  await desktop.request('projectAgent.archive', { requestId: randomUUID(), projectId: 'tarnbot-moth' })
  // Nothing tells phones of it: they look again when a chat goes on, or else after half a minute.
  await desktop.addLongChat(1)
  await expect.poll(countListRequests, { timeout: 40_000 * timeoutFactor }).toBeGreaterThan(before)
  await expect(page.getByText('This Tarnbot was archived or deleted.')).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).last().click()
  await expect(page).toHaveURL(`${desktop.origin}/`)

  await phone.open('/tarnbots')
  await page.getByRole('button', { name: 'Conversation filters' }).click()
  await page.getByText('Show archived').click()
  await expect(page.getByRole('button', { name: /^Moth, / })).toBeVisible()
  // As long as those are shown, another one that is archived stays in sight, too.
  const miso = page.getByRole('button', { name: /^Miso, / })
  await miso.click({ delay: 800 })
  await page.getByText('Archive assistant').click()
  await miso.click({ delay: 800 })
  await page.getByText('Unarchive').click()
  await page.getByRole('button', { name: /^Moth, / }).click()
  await page.getByText('Unarchive').click()
  await page.getByRole('button', { name: 'Conversation filters' }).click()
  await page.getByText('Show archived').click()
  await page.getByRole('button', { name: /^Moth, / }).click()
  await expect(phone.field).toBeVisible()
})

test('what is said in a room, or changed in a soul, without the computer is not lost', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const context = page.context()
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await expect(phone.field).toBeVisible()
  await context.setOffline(true)
  await desktop.dropConnections()
  await phone.say('Is the harbour clear?')
  await phone.sees('Is the harbour clear?')
  await context.setOffline(false)
  await page.reload()
  // Ada takes it up once the room has it.
  await expect(page.getByText(/^“Is the harbour clear\?”/)).toHaveCount(1, {
    timeout: 20_000 * timeoutFactor,
  })
  await expect(page.getByText('Is the harbour clear?', { exact: true })).toHaveCount(1)

  await phone.open('/tarnbot-profile/tarnbot-ada/edit')
  await page.getByRole('button', { name: 'Soul' }).click()
  const soul = page.getByRole('textbox', { name: 'Soul' })
  await expect(soul).toBeEditable()
  const savedSoul = await soul.inputValue()
  await soul.fill('Speak softly.')
  await context.setOffline(true)
  await desktop.dropConnections()
  await page.getByRole('button', { name: 'Back', exact: true }).last().click()
  await expect(soul).toHaveCount(0)
  // The link may be back before the page is gone, and what was written would be saved after all.
  await desktop.refuse('projectAgent.writeDocument', 'The disk is full.')
  await context.setOffline(false)
  await page.reload()
  await page.getByRole('button', { name: 'Soul' }).click()
  await expect(soul).toHaveValue('Speak softly.')
  await desktop.clearFaults()
  const unsaved = page.getByText('Your last changes were not saved')
  await expect(unsaved).toBeVisible()
  // What is typed from then on is no earlier change.
  await expect(soul).toBeEditable()
  await soul.fill(savedSoul)
  await expect(unsaved).toHaveCount(0)
  await soul.fill('Speak up.')
  await expect(page.getByRole('button', { name: 'Save', exact: true })).toBeVisible()
  await expect(unsaved).toHaveCount(0)
})

test('while a member of a room waits for an answer, another one goes on', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await phone.say('@Moth several questions')
  await expect(page.getByText('Which colour should the lamp have?')).toBeVisible()
  // Whoever comes back without the computer finds what was asked.
  await phone.open('/tarnbots')
  await phone.sees(/^The night watch, /)
  await desktop.stall()
  await phone.tap(/^The night watch, /)
  await phone.sees(/several questions$/)
  await desktop.resume()
  await phone.open('/tarnbot-room/room-watch')
  await phone.say('@Ada is the tide in?')
  await expect(page.getByText(/^“is the tide in\?”/)).toBeVisible({ timeout: 20_000 * timeoutFactor })
  for (const place of ['1 of 3', '2 of 3', '3 of 3']) {
    await expect(page.getByText(place)).toBeVisible()
    await page.getByRole('button', { name: 'Skip', exact: true }).click()
  }
  await expect(page.getByText('Waiting for you')).toHaveCount(0)
})

test('who was picked for a message into a room is asked, unless the sentence names another by then', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await phone.field.pressSequentially('@')
  await page.getByRole('button', { name: '@Ada' }).click()
  await phone.say('look at the tide')
  await desktop.untilReceived('tarnbotRoom.send')
  await phone.field.pressSequentially('hello @')
  await page.getByRole('button', { name: '@Ada' }).click()
  await expect(phone.field).toHaveValue('hello @Ada ')
  await phone.write('hello @Moth')
  await phone.send()
  await expect
    .poll(() => desktop.receivedRequests('tarnbotRoom.send'))
    .toMatchObject([
      { payload: { text: '@Ada look at the tide', picked: ['tarnbot-ada'] } },
      { payload: { text: 'hello @Moth', picked: ['tarnbot-moth'] } },
    ])
})

test('a message into a room that was refused still asks who was picked for it', async ({
  phone,
  page,
  desktop,
}) => {
  const moth = (word: string) =>
    desktop.request(`projectAgent.${word}`, { requestId: randomUUID(), projectId: 'tarnbot-moth' })
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await phone.field.pressSequentially('@')
  await page.getByRole('button', { name: '@Moth' }).click()
  await phone.write('look at the tide')
  await moth('pause')
  await phone.send()
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await expect(phone.field).toHaveValue('look at the tide')
  await moth('resume')
  await phone.send()
  const asksMoth = { payload: { text: '@Moth look at the tide', picked: ['tarnbot-moth'] } }
  await expect.poll(() => desktop.receivedRequests('tarnbotRoom.send')).toMatchObject([asksMoth, asksMoth])
})

test('a Tarnbot that starts afresh can be talked to at once', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot/tarnbot-ada')
  await phone.say('Please deploy it')
  await expect(page.getByRole('button', { name: 'Allow once' })).toBeVisible()
  await openChatMenu(page)
  await page.getByText('Restart', { exact: true }).click()
  await page.getByTestId('confirm-action-1').click()
  await expect(page.getByRole('button', { name: 'Allow once' })).toHaveCount(0)
  await phone.say('Still there?')
  await expect(page.getByText('I’ve made a note of it')).toBeVisible()
})

test('a Tarnbot that is deleted on its profile takes the sheet and its chat along', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await page.getByRole('button', { name: /^Moth, / }).click()
  await openChatMenu(page)
  await page.getByText('View details').click()
  await page.getByRole('button', { name: 'Delete Tarnbot' }).click()
  await page.getByTestId('confirm-action-1').click()
  await expect(page.getByRole('button', { name: 'Delete Tarnbot' })).toHaveCount(0)
  await expect(page.getByText('What should we build?')).toBeVisible()
})

test.describe('with a member that takes its time', () => {
  test.use({ speed: 1 })

  test('a photo goes into a room, and a member that was interrupted goes on when the user lets it', async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.open('/tarnbot-room/room-watch')
    await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
    const choosing = page.waitForEvent('filechooser')
    await page.getByText('Photos', { exact: true }).click()
    await (await choosing).setFiles({ name: 'lamp.png', mimeType: 'image/png', buffer: createSunsetPng() })
    await phone.say('@Ada tell it slowly')
    await expect(page.getByRole('button', { name: 'lamp.png' })).toHaveCount(1)
    const replying = page.getByText('Replying…', { exact: true })
    await expect(replying).toBeVisible({ timeout: 20_000 * timeoutFactor })
    await desktop.restart()
    await page.getByRole('button', { name: 'Resume · Ada' }).click({ timeout: 20_000 * timeoutFactor })
    await expect(replying).toBeVisible({ timeout: 20_000 * timeoutFactor })
    await page.getByRole('button', { name: 'Stop', exact: true }).click()
    await expect(replying).toHaveCount(0)
    await expect(page.getByRole('button', { name: 'lamp.png' })).toHaveCount(1)
  })
})

test('in a room consent is asked for, and what a deleted member said stays its own', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await phone.say('@Ada please deploy it')
  await page.getByRole('button', { name: 'Allow once' }).click({ timeout: 20_000 * timeoutFactor })
  await expect(page.getByText('Waiting for you')).toHaveCount(0)
  const moth = { requestId: randomUUID(), projectId: 'tarnbot-moth', confirmName: 'Moth' }
  await desktop.request('projectAgent.delete', moth)
  await expect(page.getByText('1 Tarnbot', { exact: true })).toBeVisible()
  await expect(page.getByText('Deleted Tarnbot')).toBeVisible()
})

test('an open chat goes on where its Tarnbot does, and after a new start only news has a dot', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot/tarnbot-ada')
  await expect(page.getByText('Monday is early enough')).toBeVisible()
  await desktop.addLongChat(20, { tarnbotId: 'tarnbot-ada' })
  await expect(page.getByText('Night 20 brought')).toBeVisible()
  await page.getByRole('tab', { name: 'Chat', exact: true }).click()
  await expect(page.getByText('What should we build?')).toBeVisible()

  await phone.open('/tarnbots')
  const unread = page.getByTestId('tarnbots-row').getByTestId('tarnbot-status-dot-unread')
  await expect(page.getByRole('button', { name: /^Ada, Night 20 brought/ })).toBeVisible()
  await expect(page.getByRole('button', { name: /^Moth, On 41 days/ })).toBeVisible()
  await expect(
    page.getByRole('button', { name: /^Ada, / }).getByTestId('tarnbot-status-dot-unread'),
  ).toHaveCount(0)
  await desktop.addLongChat(10, { tarnbotId: 'tarnbot-moth' })
  await expect(page.getByRole('button', { name: /^Moth, Night 10 brought/ })).toBeVisible()
  await expect(unread).not.toHaveCount(0)
})

onPhones(
  'what is said while the app is put away is news, also if the system ends it',
  async ({ phone, desktop }) => {
    const roomId = 'room-watch'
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
    await phone.seesNoMore(unread)

    await phone.open('/tarnbot/tarnbot-ada')
    await phone.sees(/Monday is early enough/)
    phone.app.setAppState('background')
    const message = { messageId: randomUUID(), role: 'user', text: 'Tell me slowly.', attachments: [] }
    const turn = { type: 'thread.turn.start', commandId: randomUUID(), threadId, message }
    await desktop.request('orchestration.dispatchCommand', turn)
    await expect.poll(() => phone.device.notifications).toMatchObject([{ title: 'Ada' }])
    await phone.startAgain()
    await phone.open('/tarnbots')
    await phone.sees(unread)
    await phone.tap(/^Ada, /)
    await phone.sees('Tell me slowly.')
    await phone.open('/tarnbots')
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
    const lists = async () => (await desktop.receivedRequests('tarnbotRoom.list')).length
    const before = await lists()
    await expect.poll(lists, { timeout: 30_000 * timeoutFactor }).toBeGreaterThan(before + 1)
    await phone.startAgain()
    await phone.open('/tarnbots')
    await phone.sees(unread)
  },
)

test('in a room the one who is meant gets the word, and what a member names opens', async ({
  phone,
  page,
  desktop,
}) => {
  const getMothOverview = async () =>
    (await desktop.request('projectAgent.getOverview', { projectId: 'tarnbot-moth' })) as {
      config: { revision: number }
    }
  await desktop.request('projectAgent.configure', {
    requestId: randomUUID(),
    projectId: 'tarnbot-moth',
    expectedRevision: (await getMothOverview()).config.revision,
    coordinatorName: 'Ada',
  })
  const lastSentMessage = async () => {
    const sent = (await desktop.receivedRequests('tarnbotRoom.send')).at(-1)
    const { text, picked } = (sent?.payload ?? {}) as { text?: string; picked?: string[] }
    return [text, ...(picked ?? [])]
  }
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  // The name alone says nothing: the second one is meant.
  await phone.write('@Ada deploy')
  await page.getByRole('checkbox', { name: 'Ask Ada' }).nth(1).click()
  await phone.send()
  await expect.poll(lastSentMessage).toEqual(['@Ada deploy', 'tarnbot-moth'])
  // It asks first; whoever says no is about to tell it what to do.
  await page.getByText('Tell Tarn what to do instead').click()
  await expect(page.getByRole('checkbox', { name: 'Ask Ada' })).toBeChecked()
  await phone.say('rather wait')
  await expect.poll(lastSentMessage).toEqual(['@Ada rather wait', 'tarnbot-moth'])

  await phone.write('@Ad')
  await page.getByRole('button', { name: '@Ada' }).first().click()
  await phone.say('show everything')
  await page.getByText('the plan', { exact: true }).click()
  await expect(page.getByText('The sensor faces north, away from its own lamp.')).toBeVisible()
  await page.goBack()
  await phone.say('See [the tests](thread:thread-tests)')
  await page.getByRole('link', { name: 'the tests' }).first().click()
  // Also where a hub has given it its work.
  await expect(page).toHaveURL(/project-lighthouse\/session\/thread-tests$/)
})

test('whoever read back in a room is led to its newest words', async ({ phone, page }) => {
  await page.setViewportSize({ width: 390, height: 440 })
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  const newest = page.getByText('Then the shutter needs a new seal.')
  await expect(newest).toBeInViewport()
  const jump = page.getByRole('button', { name: 'Jump to latest' })
  await expect(jump).toBeHidden()
  await newest.hover()
  await page.mouse.wheel(0, -2000)
  await jump.click()
  await expect(newest).toBeInViewport()
  await expect(jump).toBeHidden()
})

test('a menu that opened under a finger stays when the finger lifts, and the next tap counts', async ({
  phone,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/tarnbots')
  await phone.touch(/^Ada, /)
  const menu = page.getByRole('dialog', { name: 'Ada' })
  await expect(menu).toBeVisible()
  await phone.lift()
  // As long as a sheet takes to leave.
  await page.waitForTimeout(800)
  await expect(menu).toBeVisible()
  await page.touchscreen.tap(195, 60)
  await expect(menu).toBeHidden()
})
