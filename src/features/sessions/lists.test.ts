/*
 * Drives the workspace lists against a scripted computer and checks how changes made on the phone
 * are laid over what the computer reports. A test usually makes a change through `now()`, lets the
 * computer accept, refuse or delay it, and then has new threads reported to see which side wins.
 * Time is moved by hand, so nothing arrives until the clock is advanced or a promise is awaited.
 * The phone is made anew before each test, but `projects` is shared by all of them, so a test that
 * extends it has to restore it.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { TarnRpcError } from '@/tarn/link/requestErrors'
import { withProjectShown } from '@/tarn/pairing/hiddenWorkspaceItems'
import { sampleProject, sampleThread } from '@/tarn/testing/sampleThreads'
import { ScriptedPhone } from '../connection/testing/scriptedPhone'

/**
 * "home" is of the kind "chat": it can be reached by its URL but isn't listed among the projects,
 * hence the counts 1 and 2 in the first test.
 */
const projects = [sampleProject({ id: 'shop' }), sampleProject({ id: 'home', kind: 'chat' })]
const chat = (id: string, fields: object = {}) =>
  sampleThread({ id, projectId: 'shop', title: id, ...fields })

let phone: ScriptedPhone
/**
 * Read again at each use, because a change replaces the workspace value. One that was stored in a
 * variable keeps showing the earlier state.
 */
const now = () => phone.workspace.value()
const row = (id: string) => now().sessions.find(session => session.id === id)

/** Sets the threads that the computer reports from now on. */
async function reportThreads(...threads: ReturnType<typeof chat>[]): Promise<void> {
  phone.computer.setLists(projects, threads)
  await phone.clock.advance(150)
}
/** Disconnects, runs `meanwhile`, and reconnects to a computer on which all changes were reverted. */
async function reconnectAfter(meanwhile: () => void): Promise<void> {
  phone.computer.link.setState('connecting')
  await phone.clock.advance(5000)
  // Runs before the link opens, so what it expects is checked against the offline state.
  meanwhile()
  phone.computer.link.setState('open')
  // Both chats come with their default fields, so a title given on the phone is missing from this
  // report.
  await reportThreads(chat('one'), chat('two'))
}
/**
 * Holds for all commands that follow, until a test registers another response.
 */
const refuseCommands = () =>
  phone.computer.link.respond('orchestration.dispatchCommand', () => Promise.reject(new Error('No')))

beforeEach(async () => {
  phone = new ScriptedPhone()
  phone.computer.link.respond('orchestration.getShellSnapshot', () => ({}))
  phone.computer.setLists(projects, [chat('one'), chat('two')])
  await phone.start()
})

test('hiding a project also hides its chats, even if the choice cannot be stored, and its URL still works', async () => {
  const before = now()
  // The choice has to take effect in the running app even though writing it down throws.
  phone.store.set = () => {
    throw new Error('No room')
  }
  expect([before.projects.length, before.routeProjects.length]).toEqual([1, 2])
  await phone.connection.value().select(now => withProjectShown(now, 'shop', false))
  expect(now()).toMatchObject({ projects: [], sessions: [] })
  expect([now().allProjects, now().routeProjects]).toEqual([before.allProjects, before.routeProjects])
})

test('a new title shows once the computer has accepted it, until the computer reports another one', async () => {
  const session = row('one')
  if (!session) throw new Error('No chat')
  const renaming = now().renameSession(session, 'Lamp')
  // A rename waits for the computer's answer before it shows, unlike pinning and deleting, which
  // show at once.
  expect(row('one')?.title).toBe('one')
  await renaming
  expect(row('one')?.title).toBe('Lamp')
  // `session` was read before the first rename and still says "one", so the current title is
  // passed with it.
  await now().renameSession({ ...session, title: 'Lamp' }, 'Tower')
  expect(row('one')?.title).toBe('Tower')
  await reportThreads(chat('one', { title: 'Set at the desk' }), chat('two'))
  expect(row('one')?.title).toBe('Set at the desk')
})

test('a title set at the computer stays, even if the response to an earlier rename arrives later', async () => {
  // A placeholder until the promise below is created. Its callback runs at once, so `answer` is
  // the real one before anything calls it.
  let answer = () => {}
  const late = new Promise<object>(resolve => {
    answer = () => resolve({})
  })
  phone.computer.link.respond('orchestration.dispatchCommand', () => late)
  const renaming = now().renameSession(row('one')!, 'Lamp')
  // The computer reports the new title before it answers the command, and then another title. The
  // late answer to the first rename must not bring "Lamp" back.
  await reportThreads(chat('one', { title: 'Lamp' }), chat('two'))
  await reportThreads(chat('one', { title: 'Set at the desk' }), chat('two'))
  answer()
  await renaming
  expect(row('one')?.title).toBe('Set at the desk')
})

// The changes are functions because this table is built while the file loads, before `beforeEach`
// has created a phone.
test.each([
  ['renaming', () => now().renameSession(row('one')!, 'Lamp')],
  ['pinning', () => now().pinSession('one', true)],
  ['archiving', () => now().archiveSession('one')],
])('%s a chat again is a new command, because the value may have been changed since', async (_, change) => {
  const ids: unknown[] = []
  phone.computer.link.respond('orchestration.dispatchCommand', payload => {
    ids.push((payload as { commandId: string }).commandId)
    // The first attempt is refused and the second accepted. Two different ids make a set of 2; a
    // repeated id would leave 1.
    if (ids.length === 1) throw new TarnRpcError('No.')
    return {}
  })
  await expect(change()).rejects.toThrow('No.')
  await change()
  expect(new Set(ids).size).toBe(2)
})

test('changes that are reverted at the computer are reverted on the phone', async () => {
  await now().pinSession('one', true)
  await now().renameSession(row('one')!, 'Lamp')
  expect(row('one')).toMatchObject({ title: 'Lamp', pinned: true })
  // The computer first confirms both changes. From then on its reports decide, so the next one,
  // without pin and title, takes them back.
  phone.computer.pinnedThreadIds = ['one']
  await reportThreads(chat('one', { title: 'Lamp' }), chat('two'))
  expect(row('one')).toMatchObject({ title: 'Lamp', pinned: true })
  phone.computer.pinnedThreadIds = []
  await reportThreads(chat('one'), chat('two'))
  // An unpinned chat has no `pinned` at all, rather than false.
  expect([row('one')?.title, row('one')?.pinned]).toEqual(['one', undefined])
})

test('changes that were reverted at the computer while the phone was offline are reverted on the phone', async () => {
  await now().pinSession('one', true)
  await now().renameSession(row('one')!, 'Lamp')
  // The computer hasn't reported the changes before the link is lost. They stay visible while
  // offline and give way to the first lists after reconnecting.
  await reconnectAfter(() => expect(row('one')).toMatchObject({ title: 'Lamp', pinned: true }))
  expect([row('one')?.title, row('one')?.pinned]).toEqual(['one', undefined])
})

test('a chat that was archived here and restored at the computer while the phone was offline is listed again', async () => {
  await now().archiveSession('one')
  await reconnectAfter(() => expect(row('one')).toBeUndefined())
  expect(row('one')).toBeDefined()
})

describe('a change that the computer refuses is reverted:', () => {
  test('pinning a chat', async () => {
    refuseCommands()
    // Not awaited yet, so that the pin can be seen before the refusal arrives.
    const pinning = now().pinSession('one', true)
    expect(row('one')?.pinned).toBe(true)
    await expect(pinning).rejects.toThrow('No')
    expect(row('one')?.pinned).toBeUndefined()
  })

  test('deleting a chat', async () => {
    refuseCommands()
    // As with the pin, the chat disappears before the answer and returns with the refusal.
    const removing = now().deleteSession(row('one')!)
    expect(row('one')).toBeUndefined()
    await expect(removing).rejects.toThrow('No')
    expect(row('one')).toBeDefined()
  })
})

test('an archived chat stays hidden while the computer still reports it', async () => {
  await now().archiveSession('one')
  // The new title makes this report differ from the last one, so it can't pass for a repetition.
  // It still contains the chat, which may have been sent before the archiving took effect.
  await reportThreads(chat('one', { title: 'again' }), chat('two'))
  expect(row('one')).toBeUndefined()
  // A report without the chat confirms the archiving. If the chat is reported after that, it was
  // restored at the computer and must be listed.
  await reportThreads(chat('two'))
  await reportThreads(chat('one'), chat('two'))
  expect(row('one')).toBeDefined()
})

test('the chat of a hub’s worker no longer waits for the user once it is archived', async () => {
  const summary = {
    agentKind: 'hub',
    projectId: 'season',
    configured: true,
    coordinatorThreadId: 'coordinator',
    memberThreadIds: ['one'],
  }
  phone.computer.link.respond('projectAgent.listSummaries', () => ({ summaries: [summary] }))
  // Gives the hub's summary time to arrive. It names "one" as a member, and the pending approval
  // then makes that chat wait for the user.
  await phone.clock.advance(2000)
  await reportThreads(chat('one', { hasPendingApprovals: true }), chat('two'))
  await phone.clock.advance(2000)
  const waitingIds = () => now().waitingHubChats.map(({ id }) => id)
  expect(waitingIds()).toEqual(['one'])
  await now().archiveSession('one')
  // No new report has come in between: archiving alone has to take the chat off.
  expect(waitingIds()).toEqual([])
})

test('an old chat that is in no list can be renamed and deleted, too', async () => {
  const old = { ...row('one')!, id: 'old', title: 'old' }
  // This id is in none of the computer's reports, so the phone knows the chat by this call alone.
  now().rememberSession(old)
  // Kept for the comparison at the end: `edited` must be another function once its results have
  // changed.
  const { edited } = now()
  await now().renameSession(old, 'Lamp')
  expect(now().edited(old)?.title).toBe('Lamp')
  await now().deleteSession(old)
  await reportThreads(chat('one', { title: 'again' }), chat('two'))
  // Null stands for a chat that is gone, so that a screen can tell it from one without changes.
  expect([now().edited(old), row('old')]).toEqual([null, undefined])
  // Screens that show the chat must render it again.
  expect(now().edited).not.toBe(edited)
})

const ago = { updatedAt: '2020-01-01T00:00:00.000Z' }
/**
 * Enough newer chats to push an older one out of the list. The tests below rely on that.
 */
const newer = Array.from({ length: 60 }, (_, index) => chat(`newer-${index}`))

test('hiding a project with many new chats does not hide older chats of other projects', async () => {
  projects.push(sampleProject({ id: 'harbour' }))
  await reportThreads(...newer, chat('boats', { ...ago, projectId: 'harbour' }))
  expect(row('boats')).toBeUndefined()
  await phone.connection.value().select(now => withProjectShown(now, 'shop', false))
  await phone.clock.advance(150)
  // The 60 chats of the hidden project no longer take up places, so the older chat of "harbour"
  // moves up.
  expect(now().sessions.map(({ id }) => id)).toEqual(['boats'])
  // Later tests use the same array.
  projects.pop()
})

test('an old chat stays listed after it was opened, with its current title', async () => {
  await reportThreads(...newer, chat('old', ago))
  expect(row('old')).toBeUndefined()
  // Begins after the first 60 chats, which are the newer ones, so the first result is "old".
  const [old] = (await now().listSessions('shop', '', 60)).sessions
  now().rememberSession(old!)
  expect(row('old')).toBe(old)
  await reportThreads(...newer, chat('old', { ...ago, title: 'Set at the desk' }))
  expect(row('old')?.title).toBe('Set at the desk')
  phone.computer.link.setState('connecting')
  // A lost link alone must not drop the chat. It goes when a report after the reconnection no
  // longer contains it.
  expect(row('old')).toBeDefined()
  phone.computer.link.setState('open')
  await reportThreads(...newer)
  expect(row('old')).toBeUndefined()
})

test('an old chat that was archived here shows again once the computer lists it again', async () => {
  await reportThreads(...newer, chat('old', ago))
  const oldest = async () => (await now().listSessions('shop', '', 60)).sessions[0]!
  const old = await oldest()
  await now().archiveSession('old')
  // Here the computer confirms by marking the chat as archived instead of leaving it out. The next
  // report without the mark brings it back.
  await reportThreads(...newer, chat('old', { ...ago, archivedAt: ago.updatedAt }))
  expect(now().edited(old)).toBeNull()
  await reportThreads(...newer, chat('old', ago))
  expect(now().edited(await oldest())).toEqual(old)
})

test('an old chat that was unpinned here shows again once it is pinned at the computer', async () => {
  phone.computer.pinnedThreadIds = ['old']
  await reportThreads(...newer, chat('old', ago))
  await now().pinSession('old', false)
  // The computer confirms the unpinning, and without its pin the chat is too old for the list.
  // Because of that confirmation, the later pin counts as a new change and isn't hidden by the one
  // made here.
  phone.computer.pinnedThreadIds = []
  await reportThreads(...newer, chat('old', ago))
  expect(row('old')).toBeUndefined()
  phone.computer.pinnedThreadIds = ['old']
  await reportThreads(...newer, chat('old', { ...ago, title: 'again' }))
  expect(row('old')).toMatchObject({ title: 'again', pinned: true })
})

test('new chats come first until the computer lists them', async () => {
  const start = { projectId: null, choice: { harness: 'codex' } }
  // The title is made from the first line, cut to 60 characters: 59 letters and the ellipsis. With
  // 61 letters, the line is just too long by one.
  const text = `${'x'.repeat(61)}\nmore`
  // The command stays unanswered, so the chat exists on the phone alone until the report below.
  // Then the computer's title replaces the one made from the message.
  phone.computer.link.respond('orchestration.dispatchCommand', () => new Promise(() => {}))
  phone.outgoing.outbox.submitMessage({ conversationId: 'new', text, start })
  expect(now().sessions.map(({ id }) => id)).toEqual(['new', 'one', 'two'])
  expect(row('new')).toMatchObject({
    title: `${'x'.repeat(59)}…`,
    projectId: 'no-project',
    harness: 'codex',
    busy: true,
  })
  await reportThreads(chat('new'), chat('one'), chat('two'))
  expect(now().sessions.map(({ id }) => id)).toEqual(['new', 'one', 'two'])
  expect(row('new')?.title).toBe('new')
})

test('a chat starts with the settings chosen while it is created, and only the latest later change is sent to it', async () => {
  const copy = Promise.withResolvers<object>()
  // While the worktree is being made, the chat can't be created at the computer. Title and mode
  // chosen in this time go into `thread.create` itself and need no commands of their own.
  phone.computer.link.respond('git.createDetachedWorktree', () => copy.promise)
  const start = { projectId: 'shop', choice: { workspaceMode: 'worktree' } }
  phone.outgoing.outbox.submitMessage({ conversationId: 'new', text: 'begin', start })
  await phone.clock.advance(60_000)
  await now().renameSession(row('new')!, 'Lamp')
  await now().configureSession('new', { runtimeMode: 'auto' })
  expect(row('new')).toMatchObject({ title: 'Lamp', runtimeMode: 'auto' })

  // Holds the start of the turn open. Both later modes are chosen while it is unanswered, so the
  // first of them is replaced before it is sent.
  const turn = Promise.withResolvers<object>()
  phone.computer.link.respond('orchestration.dispatchCommand', command =>
    (command as { type: string }).type === 'thread.turn.start' ? turn.promise : {},
  )
  copy.resolve({ worktree: { path: '/copy', branch: 'tarn/new' } })
  await phone.clock.advance(1000)
  await now().configureSession('new', { runtimeMode: 'full-access' })
  await now().configureSession('new', { runtimeMode: 'supervised' })
  turn.resolve({})
  await phone.clock.advance(1000)
  // The arrays must have the same length, so this also proves that "full-access" was not sent.
  // "supervised" is called "approval-required" in the command.
  expect(phone.computer.commands).toMatchObject([
    { type: 'thread.create', title: 'Lamp', runtimeMode: 'auto' },
    { type: 'thread.turn.start', runtimeMode: 'auto' },
    { type: 'thread.runtime-mode.set', runtimeMode: 'approval-required' },
  ])
})

test('lists in which nothing has changed stay the same objects', async () => {
  await phone.connection.value().refresh()
  const before = now()
  await reportThreads(chat('one'), chat('two', { title: 'changed' }))
  const after = now()
  expect(after.sessions).not.toBe(before.sessions)
  // The list is new because "two" has changed, but the entry of "one" is still the same object, so
  // what depends on it needn't be drawn again.
  expect(after.sessions[0]).toBe(before.sessions[0])
  expect(after.projects).toBe(before.projects)
  expect(after.sendMessage).toBe(before.sendMessage)
  await phone.connection.value().refresh()
  expect(now()).toBe(after)
})

test('each change to a Tarnbot shows at once, and a refused change reverts only itself', async () => {
  const bot = { id: 'bot', name: 'Ada', mascot: 'owl', color: 'red', projectIds: ['shop'] }
  let reported: object = bot
  const updates: object[] = []
  let outcome = () => Promise.resolve({})
  // Bound before the method is replaced, so that the replacement can pass on all other requests
  // without calling itself.
  const request = phone.computer.adapter.request.bind(phone.computer.adapter)
  phone.computer.adapter.request = async (name, params, ...rest) => {
    if (name === 'workspace.list')
      return { ...((await request(name, params, ...rest)) as object), tarnbots: [reported] }
    if (name !== 'tarnbot.update') return request(name, params, ...rest)
    updates.push(params ?? {})
    return outcome()
  }
  await phone.connection.value().refresh()
  const displayedTarnbot = () => now().tarnbots[0]!
  for (const name of ['Bea', 'Cleo']) {
    const editing = now().editTarnbot(displayedTarnbot(), { name: ` ${name} ` })
    // Shown without the outer spaces and before the answer, while the request carries the name as
    // it was typed.
    expect(displayedTarnbot().name).toBe(name)
    await editing
    // The computer takes over the name before the next round, so the second edit starts from a
    // confirmed one.
    reported = { ...bot, name }
    await phone.connection.value().refresh()
  }
  expect(updates).toEqual(['Bea', 'Cleo'].map(name => ({ tarnbotId: 'bot', name: ` ${name} ` })))

  // Two updates are recorded already. The color is the third and is refused; the project is the
  // fourth and is accepted, as are later ones.
  outcome = () => (updates.length < 4 ? Promise.reject(new Error('No')) : Promise.resolve({}))
  const refused = now().editTarnbot(displayedTarnbot(), { color: 'blue' })
  const later = now().editTarnbot(displayedTarnbot(), { addProject: 'home' })
  expect(displayedTarnbot()).toMatchObject({ color: '#718fa8', projectIds: ['shop', 'home'] })
  await expect(refused).rejects.toThrow('No')
  await later
  // The color falls back to the reported one, while the added project stays although the computer
  // hasn't reported it yet.
  expect(displayedTarnbot()).toMatchObject({ name: 'Cleo', color: 'red', projectIds: ['shop', 'home'] })

  await now().editTarnbot(displayedTarnbot(), { name: 'Dora' })
  // `reported` still says "Cleo", so the accepted but unreported "Dora" lasts until the
  // reconnection.
  await reconnectAfter(() => expect(displayedTarnbot().name).toBe('Dora'))
  expect(displayedTarnbot().name).toBe('Cleo')
})
