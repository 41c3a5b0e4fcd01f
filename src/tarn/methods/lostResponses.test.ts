// The computer carries out a request, but its response is lost. The request must take effect only once, and must not be
// reported as failed.
import { setTimeout } from 'node:timers/promises'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { type Clock, systemClock } from '../clock'
import { buildConversation } from '../conversation/buildConversation'
import { RequestOutcomeUnknownError } from '../link/requestErrors'
import { ComputerStores } from '../perComputerStorage'
import { createMapStore } from '../testing/createMapStore'
import { pairedAdapter } from '../testing/pairedAdapter'
import type { LibraryRow, libraryOf } from '../words/fileLibrary'
import type { CommandParams, ComputerCommandName } from './command'
import type { WorkingTreeFile } from './gitMethods'

/**
 * Shortens all waits, because some of these computers never respond. A plain desktop reports changes after a fixed
 * delay, so short waits keep their length there.
 */
const createFastClock = (plain: boolean): Clock => ({
  ...systemClock,
  // On the full desktop each wait shrinks to a quarter, so 30,000 ms becomes 7,500. On the plain
  // one the same wait becomes 9,500 (2,000 + 7,500), while 1,000 stays 1,000, because the formula
  // would give more than the original. Waits up to about 2,666 ms keep their length there.
  after: (ms, run) => systemClock.after(plain ? Math.min(ms, 2000 + ms / 4) : ms / 4, run),
})
/**
 * Every phone in these tests is paired with this one store, so a replacement phone or a second
 * window starts from what the earlier one left there, as a restarted app would.
 */
const memory = new ComputerStores(createMapStore(new Map()))

/**
 * Both variables are assigned in beforeAll, and some tests replace the phone. Tables built while
 * tests are being collected must therefore read them inside functions.
 */
let desktop: DemoDesktop
let phone: TarnAdapter

const DISPATCH = 'orchestration.dispatchCommand'
const chat = { conversationId: 'thread-welcome' }
const lighthouse = { projectId: 'project-lighthouse' }
const evening = { pageId: 'page-evening' }
const task = {
  ...lighthouse,
  name: 'Tides at dawn',
  prompt: 'Tell the tides.',
  schedule: { type: 'daily', timeOfDay: '07:30', timezone: 'UTC' },
  enabled: false,
  runtimeMode: 'approval-required',
  worktreeMode: 'auto',
  acknowledgedRisks: ['local-checkout'],
}

/**
 * The mapped type is indexed by its own names, which gives a union of tuples. Each row's params
 * are thus checked against that row's command, not against the params of all commands together.
 */
type Row<Name extends ComputerCommandName = ComputerCommandName> = {
  [Each in Name]: readonly [
    command: Each,
    params: CommandParams<Each>,
    faultyTag: string,
    /** The request whose response contains the trace. */
    traceQuery: readonly [tag: string, payload?: object],
    /** Text that occurs in that response once for each time the method took effect. */
    trace: string,
  ]
}[Name]

const shell = ['orchestration.getShellSnapshot'] as const
const agents = ['projectAgent.listSummaries'] as const
const tasks = ['automation.list'] as const
const messages = ['orchestration.getThreadDetailSnapshot', { threadId: 'thread-welcome' }] as const
const library = ['library.list', { includeTrashed: true }] as const
const pages = ['pages.list'] as const
const drafts = ['pages.drafts', { ...evening, includeResolved: true }] as const
/**
 * This has no id, so withCurrentState finds no folder for it and passes it on as it stands.
 */
const onMain = { branch: 'main', upstream: true, ahead: 0, behind: 0 }
const branches = ['git.listBranches', { cwd: '/home/demo/lighthouse' }] as const

/**
 * Calls that create something. If the user repeats one with the same parameters before its outcome is known, both count
 * as the same request.
 */
const CREATING_CALLS: readonly Row[] = [
  [
    'projectHubs.create',
    { name: 'Harbour two', instructions: 'Split it.', icon: 'layers' },
    DISPATCH,
    agents,
    '"coordinatorName":"Harbour two"',
  ],
  [
    'tarnbot.create',
    { name: 'Flint', instructions: 'Strike it.' },
    DISPATCH,
    agents,
    '"coordinatorName":"Flint"',
  ],
  [
    'tarnbot.room.create',
    { name: 'Night watch', memberIds: ['tarnbot-ada'] },
    'tarnbotRoom.create',
    ['tarnbotRoom.list'],
    '"name":"Night watch"',
  ],
  [
    'pages.mutate',
    { op: 'create', title: 'Fog signals' },
    'pages.mutate',
    ['pages.list'],
    '"title":"Fog signals"',
  ],
  [
    'pages.textCommentMutate',
    { op: 'save', ...evening, quote: '', note: 'Oil first' },
    'pages.textCommentMutate',
    ['pages.textComments', evening],
    'Oil first',
  ],
  [
    'library.createFolder',
    { title: 'Old charts' },
    'library.createFolder',
    ['library.list'],
    '"title":"Old charts"',
  ],
  // The task form passes the time of the first request itself.
  [
    'automations.save',
    { ...task, name: 'Tides at dusk', askedAt: Date.now() },
    'automation.create',
    tasks,
    'Tides at dusk',
  ],
  ['session.fork', chat, DISPATCH, shell, '"title":"Why does the lamp flicker?"'],
]

/**
 * These rows run in order on one desktop and build on each other. The chat that is renamed to
 * "Renamed once" here is looked up by that title in the later copying tests. Empty ids and the
 * revision 0 are placeholders, which withCurrentState fills in just before the request.
 */
const CHANGING_CALLS: readonly Row[] = [
  [
    'session.retry',
    { ...chat, turnId: '', how: 'continue' },
    DISPATCH,
    messages,
    '"text":"Continue the interrupted',
  ],
  [
    'session.editAndResend',
    { ...chat, messageId: '', text: 'Mended' },
    DISPATCH,
    messages,
    '"text":"Mended"',
  ],
  ['library.delete', { seen: [{ id: 'library-6' } as LibraryRow] }, 'library.delete', library, 'library-6'],
  [
    'library.deleteFolder',
    { seen: { id: 'folder-harbour', title: '', count: 0 } },
    'library.deleteFolder',
    library,
    '"id":"folder-harbour"',
  ],
  [
    'tarnbot.room.send',
    { roomId: 'room-watch', text: 'Oil both hinges' },
    'tarnbotRoom.send',
    ['tarnbotRoom.get', { roomId: 'room-watch' }],
    '"text":"Oil both hinges"',
  ],
  [
    'tarnbot.room.delete',
    { roomId: 'room-watch', seen: {} },
    'tarnbotRoom.delete',
    ['tarnbotRoom.list'],
    'room-watch"',
  ],
  ['automations.save', task, 'automation.create', tasks, 'Tides at dawn'],
  ['automations.runNow', { id: 'task-papers' }, 'automation.runNow', tasks, '"type":"manual"'],
  [
    'automations.setEnabled',
    { id: 'task-papers', enabled: false },
    'automation.update',
    tasks,
    '"enabled":false',
  ],
  [
    'automations.resolveProposal',
    { id: 'task-tides', accept: false },
    'automation.resolveProposal',
    tasks,
    '"dismissed"',
  ],
  ['todos.add', { title: 'Oil the hinges twice' }, 'todo.create', ['todo.list'], 'hinges twice'],
  ['todos.update', { id: 'todo-horn', completed: true }, 'todo.update', ['todo.list'], '"completedAt"'],
  [
    'session.rename',
    { conversationId: 'thread-nights', title: 'Renamed once' },
    DISPATCH,
    shell,
    'Renamed once',
  ],
  [
    'projectHubs.configure',
    { hubId: 'hub-season', name: 'Autumn' },
    'projectAgent.configure',
    agents,
    '"coordinatorName":"Autumn"',
  ],
  [
    'pages.mutate',
    { op: 'rename', ...evening, expectedRevision: 0, title: 'Evenings' },
    'pages.mutate',
    pages,
    'Evenings',
  ],
  [
    'pages.draftsMutate',
    { ...evening, draftIds: ['draft-battery'], action: 'discard' },
    'pages.draftsMutate',
    drafts,
    '"discarded"',
  ],
  [
    'project.gitAction',
    { ...lighthouse, action: 'createBranch', branch: 'new-lamp', seen: onMain },
    'git.createBranch',
    branches,
    '"name":"new-lamp"',
  ],
]

/**
 * Asks the computer directly instead of the phone, so the count shows what really happened there,
 * whatever the phone believes.
 */
async function countTraces(tag: string, payload: object | undefined, trace: string): Promise<number> {
  // Splitting gives one piece more than there are matches: no match leaves 1 piece and counts 0,
  // two matches leave 3 pieces and count 2. The search runs on JSON text, which is why most traces
  // include quotation marks.
  return JSON.stringify(await desktop.request(tag, payload as never)).split(trace).length - 1
}

/** Fills in the ids and revisions that the user currently sees. */
async function withCurrentState(params: object): Promise<object> {
  // A chat that can't be found counts as one without messages or turns, so the lookups below give
  // undefined or null instead of throwing.
  const { messages = [], latestTurn } = (await desktop.thread(chat.conversationId)) ?? {}
  if ('messageId' in params)
    return { ...params, messageId: messages.findLast(({ role }) => role === 'user')?.id }
  // A chat without a turn passes null, not the placeholder.
  if ('turnId' in params) return { ...params, turnId: latestTurn?.turnId ?? null }
  const { items, folders } = (await phone.request('library.list')) as ReturnType<typeof libraryOf>
  if ('seen' in params) {
    const { seen } = params as { seen: { id: string } | { id: string }[] }
    // The result holds nothing but the rows seen, so other params would be dropped. The one row
    // that passes an array, 'library.delete', has no others.
    if (Array.isArray(seen)) return { seen: items.filter(({ id }) => seen.some(each => each.id === id)) }
    // A folder is replaced by its full current entry. If no folder has the id, as with the room
    // and git rows, the given value is kept.
    return { ...params, seen: folders.find(({ id }) => id === seen.id) ?? seen }
  }
  if (!('expectedRevision' in params)) return params
  // The revision has to be read right before the change, because earlier rows may have edited the
  // same page and raised it.
  const { page } = (await desktop.request('pages.read', evening)) as { page: { revision: number } }
  return { ...params, expectedRevision: page.revision }
}

// The whole suite runs twice, each time with its own desktop. The flag decides which rows run, how
// waits are shortened and how long to wait for reports.
describe.each([
  ['with the full demo desktop', false],
  ['with a desktop that has only the guaranteed features', true],
])('%s', (_, plain) => {
  /**
   * For these requests, the plain desktop doesn't remember ids, or refuses a known one. It also reports changes late.
   */
  const TAGS_WITHOUT_IDS = [DISPATCH, 'automation.create', 'pages.mutate', 'todo.create', 'tarnbotRoom.send']
  const rows = (all: readonly Row[]) =>
    all.filter(([, , faultyTag]) => !plain || TAGS_WITHOUT_IDS.includes(faultyTag))
  const clock = createFastClock(plain)
  // This is the promise version of setTimeout and runs in real time, not on the shortened clock.
  // Counting earlier on the plain desktop could miss a change that has already been made.
  const untilReported = () => setTimeout(plain ? 1100 : 0)

  beforeAll(async () => {
    desktop = await startDemoDesktop({ speed: 50, plain })
    phone = await pairedAdapter(desktop, { memory, clock })
  }, 60_000)

  afterAll(async () => {
    // Disposes of whichever phone is current, since tests that pair again have already disposed of
    // the one before.
    phone.dispose()
    await desktop.close()
  })

  test.each(rows(CHANGING_CALLS))(
    '"%s" %j takes effect once, and doesn\'t fail if its response is lost',
    async (...row) => {
      const [command, params, faultyTag, [tag, payload], trace] = row
      const before = await countTraces(tag, payload, trace)
      // One lost response leaves the phone room to repeat the request or check the outcome, so the
      // call below has to succeed. The tests that expect an unknown outcome use up three attempts
      // instead.
      await desktop.injectFault(faultyTag, { kind: 'unanswered' }, 1)
      // The current state is read while the fault is already set, so withCurrentState must not
      // depend on the faulty tag itself.
      await phone.request(command, await withCurrentState(params))
      await desktop.clearFaults()
      await untilReported()
      // Some rows add a trace and others remove one, hence the absolute difference. 0 would mean
      // that the change was lost, and 2 that it was made twice.
      expect(Math.abs((await countTraces(tag, payload, trace)) - before)).toBe(1)
    },
  )

  test.each(rows(CREATING_CALLS))(
    '"%s" %j creates only one item if the phone is paired again before it knows the outcome',
    async (...row) => {
      const [command, params, faultyTag, [tag, payload], trace] = row
      const before = await countTraces(tag, payload, trace)
      // The item does get created during this first attempt, but none of the three responses comes
      // back.
      await desktop.injectFault(faultyTag, { kind: 'unanswered' }, 3)
      // The phone can't check the outcome either.
      await desktop.injectFault(tag, { kind: 'unheard' }, 9)
      // An ordinary error would tell the user that nothing was created, which is false here. The
      // phone has to say that it doesn't know.
      await expect(phone.request(command, params)).rejects.toThrow(RequestOutcomeUnknownError)
      await desktop.clearFaults()
      phone.dispose()
      // What identifies the repeated request as the same one must survive this call. Anything that
      // is cleared here can't be used to recognise it.
      memory.clear(desktop.origin, true)
      phone = await pairedAdapter(desktop, { memory, clock })
      await desktop.injectFault(faultyTag, { kind: 'unanswered' }, 1)
      // The params are the same object as before, so the row with askedAt repeats the time that
      // was computed once, when the table was built.
      await phone.request(command, params)
      await desktop.clearFaults()
      await untilReported()
      // One more than before covers both attempts together: the first already created the item,
      // and the second must find it instead of adding another.
      expect(await countTraces(tag, payload, trace)).toBe(before + 1)
    },
  )

  test.each([
    ['more than 10 minutes have passed', 11],
    ["the phone's clock was ahead and has been corrected", -11],
  ])('a repeated request creates another item if %s', async (_, minutes) => {
    // The name contains the minutes, so the two rows don't count each other's rooms and the total
    // at the end can be compared with a plain 2.
    const room = { name: `Watch after ${minutes}`, memberIds: ['tarnbot-ada'] }
    await desktop.injectFault('tarnbotRoom.create', { kind: 'unanswered' }, 3)
    await expect(phone.request('tarnbot.room.create', room)).rejects.toThrow(RequestOutcomeUnknownError)
    await desktop.clearFaults()
    // Only the time of day is shifted, by 660,000 ms in either direction. Waits still come from
    // the usual clock, so the test doesn't really last 11 minutes.
    const now = () => clock.now() + minutes * 60_000
    const phoneLater = await pairedAdapter(desktop, { memory, clock: { ...clock, now } })
    await phoneLater.request('tarnbot.room.create', room)
    phoneLater.dispose()
    // One room comes from the unanswered attempt and one from the later request, which lies
    // outside the period in which equal requests count as one.
    expect(await countTraces('tarnbotRoom.list', undefined, `"name":"${room.name}"`)).toBe(2)
  })

  test.each([
    [
      'automations.save',
      { ...task, name: 'Two tides', schedule: { type: 'manual' } },
      tasks,
      '"name":"Two tides"',
    ],
    ['pages.mutate', { op: 'create', title: 'Log', content: 'Fair' }, pages, '"title":"Log"'],
    ['pages.mutate', { op: 'create', title: 'Notes' }, pages, '"title":"Notes"'],
  ] as const)(
    '"%s" creates a second, similar item, even if the first attempt never arrives',
    async (...row) => {
      const [command, params, [tag], trace] = row
      // The existing item shares its name with the next one but differs in one detail: the task in
      // its schedule (daily, not manual), the pages in their content ("Foul", not "Fair" or none).
      await phone.request(command, { ...params, schedule: task.schedule, content: 'Foul' })
      const before = await countTraces(tag, undefined, trace)
      // The first attempt leaves nothing on the computer. A phone that looked for its result by
      // name alone would find the similar item and wrongly report success.
      await desktop.injectFault(
        command === 'pages.mutate' ? command : 'automation.create',
        { kind: 'unheard' },
        1,
      )
      // This must resolve without a second tap, because the phone can see that the similar item
      // isn't the one requested.
      await phone.request(command, params)
      expect(await countTraces(tag, undefined, trace)).toBe(before + 1)
    },
  )

  test('a second task with the same name is created, even if this takes a second tap', async () => {
    const similarTask = { ...task, name: 'Tides at noon' }
    await phone.request('automations.save', similarTask)
    // All three attempts are lost on the way, and the list that could settle the matter is out of
    // reach too, so the phone can't tell whether a task was created.
    await desktop.injectFault('automation.create', { kind: 'unheard' }, 3)
    await desktop.injectFault('automation.list', { kind: 'unheard' }, 9)
    // Taken after the first task was created and before the failing request. Both tasks have equal
    // params, so this time is what separates the older task from a result of the lost attempt.
    const askedAt = Date.now()
    await expect(phone.request('automations.save', similarTask)).rejects.toThrow(RequestOutcomeUnknownError)
    await desktop.clearFaults()
    await phone.request('automations.save', { ...similarTask, askedAt })
    await untilReported()
    // The first task and the one from the second tap make 2. A result of 1 would mean that the
    // older task was mistaken for the new one.
    expect(await countTraces('automation.list', undefined, '"name":"Tides at noon"')).toBe(2)
  })

  test.each(CREATING_CALLS.filter(([, , faultyTag]) => faultyTag === DISPATCH))(
    '"%s" %j creates only one item in two attempts, even if the lists that would show it are late',
    async (...row) => {
      const [command, params, faultyTag, [tag, payload], trace] = row
      const before = await countTraces(tag, payload, trace)
      // The delay outlasts the test, so the second attempt can't wait for the list to show whether
      // the first one worked.
      await desktop.injectFault('orchestration.subscribeShell', { kind: 'late', ms: 60_000 }, 9)
      await desktop.injectFault(faultyTag, { kind: 'unheard' }, 3)
      await expect(phone.request(command, params)).rejects.toThrow(RequestOutcomeUnknownError)
      // The three faults are used up by now, so this attempt arrives. The late lists stay in place
      // until it has succeeded.
      await phone.request(command, params)
      await desktop.clearFaults()
      await untilReported()
      expect(await countTraces(tag, payload, trace)).toBe(before + 1)
    },
  )

  test.each([
    ['session.retry', async () => withCurrentState({ ...chat, turnId: '', how: 'continue' })],
    ['session.resumeUsage', async () => ({ ...chat, token: await reachUsageLimit() })],
  ])('"%s" takes effect once if two windows request it at the same time', async (command, getParams) => {
    // Sharing the store makes this a second window of the same app, not another phone.
    const otherWindow = await pairedAdapter(desktop, { memory, clock })
    // Read once, so both windows send identical params. It also has to come before the count,
    // because reaching the usage limit adds messages to the chat.
    const params = await getParams()
    const prompts = () => countTraces(...messages, '"text":"Continue the interrupted')
    const before = await prompts()
    // The second window may be refused or may succeed, and both are acceptable. Promise.all would
    // fail the test on a refusal.
    const [first] = await Promise.allSettled(
      [phone, otherWindow].map(window => window.request(command, params)),
    )
    expect(first?.status).toBe('fulfilled')
    await untilReported()
    expect(await prompts()).toBe(before + 1)
    otherWindow.dispose()
  })

  /** Sends a message that reaches the usage limit, and returns the token for resuming afterwards. */
  async function reachUsageLimit(): Promise<string> {
    const { conversationId } = chat
    await phone.request('conversation.send', { conversationId, text: 'Reach the usage limit' })
    await desktop.untilIdle(conversationId)
    // The token is taken from the computer's own copy of the chat, after the turn has ended.
    // Without a usage limit there, the next line throws and the test stops.
    const now = buildConversation((await desktop.thread(conversationId)) as never, Date.now())
    return now.usageLimit!.token
  }

  // Changes the computer without involving the phone. Each call has a fresh id, so the computer
  // takes it as a new command and not as a repetition.
  const dispatchCommand = (command: object) =>
    desktop.request(DISPATCH, { ...command, commandId: crypto.randomUUID() })

  /**
   * Each row creates an item without the phone learning about it. The last function then changes that item on the
   * computer.
   */
  const LATER_CHANGES: readonly [
    command: ComputerCommandName,
    params: object,
    of: 'projects' | 'threads',
    title: string,
    changeItem: (id: string) => Promise<unknown>,
  ][] = [
    [
      'tarnbot.create',
      { name: 'Tinder', instructions: 'Strike it.' },
      'projects',
      'Tinder',
      projectId => dispatchCommand({ type: 'project.meta.update', projectId, title: 'Spark' }),
    ],
    [
      'session.fork',
      { conversationId: 'thread-nights' },
      'threads',
      'Renamed once',
      threadId => {
        // A new message makes the copied chat differ from a fresh copy, while its title stays the
        // same.
        const message = { messageId: 'later', role: 'user', text: 'Go on', attachments: [] }
        return dispatchCommand({ type: 'thread.turn.start', threadId, message })
      },
    ],
  ]

  test.each(LATER_CHANGES)(
    '"%s" %j creates another item if the first one has been changed since',
    async (...row) => {
      const [command, params, of, title, changeItem] = row
      const ids = async () => {
        const lists = (await desktop.request(...shell)) as Record<typeof of, { id: string; title: string }[]>
        return lists[of].filter(each => each.title === title).map(({ id }) => id)
      }
      const before = await ids()
      await desktop.injectFault(DISPATCH, { kind: 'unanswered' }, 3)
      await expect(phone.request(command, params)).rejects.toThrow(RequestOutcomeUnknownError)
      await desktop.clearFaults()
      await untilReported()
      // Items with this title may exist already, so the one that the unanswered request created is
      // found by comparing the ids before and after.
      const [first] = (await ids()).filter(id => !before.includes(id))
      await changeItem(first!)
      await untilReported()
      // Counted again after the change, because renaming "Tinder" to "Spark" removes it from this
      // list, while the copied chat stays in it. Adding 1 to this count fits both rows.
      const existingIds = await ids()
      // The changed item is no longer what the user asked for. Returning it as the result would
      // hand over something that is already in use.
      await phone.request(command, params)
      await untilReported()
      expect(await ids()).toHaveLength(existingIds.length + 1)
    },
  )

  test.each([
    ['the link breaks', 1900],
    ['the app restarts', 1000],
  ])('a chat is copied exactly once if %s while the computer copies it', async (what, delayMs) => {
    const copies = () => countTraces(...shell, undefined, '"title":"Renamed once"')
    const fork = () => phone.request('session.fork', { conversationId: 'thread-nights' })
    const before = await copies()
    // The computer receives the second request just after it has finished the first.
    for (const ms of [2500, delayMs]) await desktop.injectFault(DISPATCH, { kind: 'held', ms }, 1)
    let copyRequest = fork()
    // Long enough for the request to leave, and far shorter than the 2,500 ms for which the
    // computer holds it, so the interruption falls in the middle of the copying.
    await setTimeout(200)
    if (what === 'the link breaks') await desktop.dropConnections()
    else {
      // The abandoned request may still fail when its phone is disposed of. Without a handler,
      // that would surface as an unhandled rejection and fail the run.
      copyRequest.catch(() => {})
      phone.dispose()
      phone = await pairedAdapter(desktop, { memory, clock })
      // After a restart nobody waits for the old promise, so the request is made again. If just
      // the link breaks, the original promise itself has to resolve.
      copyRequest = fork()
    }
    await copyRequest
    await untilReported()
    expect(await copies()).toBe(before + 1)
  })

  test('a commit is reported as successful if the link breaks while git is running', async () => {
    const { projectId } = lighthouse
    const { files } = (await phone.request('project.changes', { projectId })) as { files: WorkingTreeFile[] }
    const paths = files.map(({ relative }) => relative)
    await phone.request('project.gitAction', { projectId, action: 'stageAll', paths })
    // Read after staging, because the commit is sent with the state that the user sees at that
    // moment.
    const seen = await phone.request('project.git', { projectId })
    const commit = { projectId, action: 'commit', message: 'Light it', seen, files }
    const commitRequest = phone.request('project.gitAction', commit)
    // Dropping the link any earlier could lose the request itself, which is a different case.
    await desktop.untilReceived('git.runStackedAction')
    // Delay this response, so that git has finished by the time the phone checks the outcome.
    await desktop.injectFault('git.status', { kind: 'held', ms: 1000 }, 1)
    await desktop.dropConnections()
    await commitRequest
    const after = (await phone.request('project.changes', { projectId })) as { files: object[] }
    // An empty list afterwards proves a commit only if there were changes to begin with, so both
    // are checked together.
    expect([files.length > 0, after.files]).toEqual([true, []])
  })

  const withSeenTask = async (changes: object) => {
    // Fetched anew for each row, because the rows before it have changed the same task.
    const { tasks } = await phone.live.tasks.fetchState()
    return { id: 'task-lamp', seen: tasks.find(({ id }) => id === 'task-lamp'), ...changes }
  }
  const highEffort = { harness: 'claude', model: 'claude-opus-5-5', modelSettings: { effort: 'high' } }
  const folderWatch = { mode: 'on-change', sources: [{ type: 'folder', path: 'docs' }] }

  // In some rows, the computer has no value yet for what is changed.
  test.each([
    ['automations.save', 'automation.update', () => withSeenTask({ schedule: { type: 'manual' } })],
    ['automations.save', 'automation.update', () => withSeenTask({ model: highEffort })],
    ['automations.save', 'automation.update', () => withSeenTask({ watch: folderWatch })],
    [
      'projectHubs.configure',
      'projectAgent.configure',
      async () => ({ hubId: 'hub-season', continueOnUsageLimitReset: true }),
    ],
    [
      'pages.mutate',
      'pages.mutate',
      () => withCurrentState({ op: 'trash', ...evening, expectedRevision: 0 }),
    ],
  ])('"%s" fails if the request is lost, and changes the item on the second attempt', async (...row) => {
    const [command, faultyTag, getParams] = row
    const params = await getParams()
    await desktop.injectFault(faultyTag, { kind: 'unheard' }, 3)
    // Nothing reached the computer, so success must not be reported. A value that is missing on
    // the computer mustn't be taken as a sign that the change was made.
    await expect(phone.request(command, params)).rejects.toThrow()
    await desktop.clearFaults()
    // The params still describe the state before the failure. They remain valid because the lost
    // attempts changed nothing, so this request has to go through.
    await phone.request(command, params)
  })
})
