/*
 * Checks which access, plan mode and model a chat runs with when the phone and the computer both
 * change them, across lost links, late lists and restarts. `chat` stands for what the computer
 * holds, `computer` for the scripted link and the phone's adapter, and both are made anew before
 * each test. A test changes either side, delivers the computer's state by push, list or thread,
 * and then compares the commands that were sent with the settings that the phone shows. The order
 * of these steps is what is tested: an offline change reaches the phone only with a later
 * `syncLists` or `setThread`.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { unreachableError } from '../link/requestErrors'
import type { Thread } from '../live/projectAndThreadRecords'
import { settle } from '../testing/manualClock'
import { sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'

/**
 * The tests script the answer to this request, so that a command is accepted, fails or stays open.
 */
const DISPATCH = 'orchestration.dispatchCommand'
const project = sampleProject()

let computer: ScriptedComputer
let chat: Thread

/** The user changes the chat on the computer. */
function changeOnComputer(change: Partial<Thread>): void {
  // A new object each time, so that a thread pushed earlier keeps the values it was sent with.
  chat = { ...chat, ...change }
  // While offline, the change stays in `chat` alone, and the phone learns of it with the next
  // lists or thread.
  if (computer.link.currentState === 'open')
    computer.link.push('orchestration.subscribeShell', { kind: 'thread-upserted', thread: chat })
}

/**
 * Choices made offline may be refused. The failure is swallowed because these cases look at what
 * remains of the choice, not at its answer.
 */
const choose = (choice: object) =>
  computer.adapter.request('session.configure', { conversationId: 'chat', ...choice }).catch(() => {})

function goOffline(): void {
  computer.link.setState('offline')
  computer.link.respond(DISPATCH, () => {
    throw unreachableError()
  })
}

/** The link is open again, but the lists aren't synced yet. */
function reconnect(): void {
  // Set before the link opens, so that a command sent the moment it opens no longer meets the
  // failing answer of `goOffline`.
  computer.link.respond(DISPATCH, () => 'taken')
  computer.link.setState('open')
  computer.link.switchConnection()
}

const syncLists = () => computer.setLists([project], [chat])

/** Restarts the app, which keeps only what was stored. */
function restart(): void {
  // The new instance also lacks the offline state and the scripted answers, so no `reconnect` is
  // needed after a restart.
  computer = new ScriptedComputer([], computer.storedTexts)
  syncLists()
}

const currentSettings = () => computer.adapter.runSettings.settingsOf('chat')

/** Sends a message, a fork and an edit, and returns the settings that each of them carries. */
async function sentSettings() {
  const settings = []
  const text = { conversationId: 'chat', text: 'Light it' }
  for (const [word, params] of [
    ['conversation.send', { ...text, messageId: 'm' }],
    ['session.fork', { conversationId: 'chat' }],
    ['session.editAndResend', { ...text, messageId: 'said' }],
  ] as const) {
    // Not awaited yet: the edit can finish only once the clock has moved on and the thread below
    // has arrived.
    const answer = computer.adapter.request(word, params)
    // After a reconnect, an edit waits until the lists contain the latest messages.
    await computer.clock.advance(1300)
    // Has the id that the edit refers to. The thread also carries the settings in `chat`, so each
    // round reports the computer's current state again.
    const messages = [{ id: 'said', role: 'user', text: 'Light', createdAt: chat.createdAt }]
    computer.setThread({ ...chat, activities: [], messages } as unknown as Thread)
    await answer
    // The last command is taken as the message's own, since a kept setting may have been sent
    // before it.
    settings.push(computer.commands.at(-1))
  }
  return settings as Pick<Thread, 'runtimeMode' | 'interactionMode' | 'modelSelection'>[]
}

beforeEach(() => {
  computer = new ScriptedComputer()
  // Full access is the starting point, so a case about raising access first lowers `chat`.
  chat = sampleThread({ id: 'chat', projectId: project.id, runtimeMode: 'full-access' })
  syncLists()
})

const FULL_ACCESS = { runtimeMode: 'full-access' }
/**
 * The phone says 'supervised' where the computer's threads and commands say 'approval-required'.
 */
const SUPERVISED = { runtimeMode: 'supervised' }

describe("the newest change of a chat's access counts, on the phone or on the computer", () => {
  // Each row has its name, its steps and the mode that all three messages must carry. From least
  // to most access, the modes are 'approval-required', 'auto' and 'full-access'.
  test.each<[string, () => Promise<unknown>, string]>([
    ['less on the phone', () => choose(SUPERVISED), 'approval-required'],
    [
      'less on the phone, then more on the computer',
      async () => {
        await choose(SUPERVISED)
        // The first report only confirms the phone's choice. The one after it is the computer's
        // own change.
        changeOnComputer({ runtimeMode: 'approval-required' })
        changeOnComputer({ runtimeMode: 'auto' })
      },
      'auto',
    ],
    [
      'less on the phone, then the old value on the computer while the phone is offline',
      async () => {
        await choose(SUPERVISED)
        changeOnComputer({ runtimeMode: 'approval-required' })
        goOffline()
        // This is the value from before the phone's choice, but that choice was already confirmed,
        // so the lists bring a real change and not an outdated state.
        changeOnComputer({ runtimeMode: 'full-access' })
        reconnect()
        syncLists()
      },
      'full-access',
    ],
    [
      'more on the phone, then less on the computer',
      async () => {
        changeOnComputer({ runtimeMode: 'approval-required' })
        await choose(FULL_ACCESS)
        changeOnComputer({ runtimeMode: 'full-access' })
        changeOnComputer({ runtimeMode: 'approval-required' })
      },
      'approval-required',
    ],
    [
      'less and then more on the phone, of which the computer reports only the last, then less on the computer',
      async () => {
        await choose(SUPERVISED)
        await choose(FULL_ACCESS)
        // The first choice never gets a report of its own. If the phone still waited for one, it
        // would take the next 'approval-required' for that late report and go on using full
        // access.
        changeOnComputer({ runtimeMode: 'full-access' })
        changeOnComputer({ runtimeMode: 'approval-required' })
      },
      'approval-required',
    ],
    [
      'more on the phone before the lists are synced, then less on the computer',
      async () => {
        changeOnComputer({ runtimeMode: 'approval-required' })
        reconnect()
        await choose(FULL_ACCESS)
        // The lists say less than the accepted choice, and less wins. In the next case they say
        // more than the choice, and the choice wins.
        syncLists()
      },
      'approval-required',
    ],
    [
      'less on the phone before outdated lists arrive',
      async () => {
        reconnect()
        await choose(SUPERVISED)
        syncLists()
      },
      'approval-required',
    ],
    [
      'less on the computer while the phone is offline',
      async () => {
        goOffline()
        changeOnComputer({ runtimeMode: 'approval-required' })
        reconnect()
        // Not awaited, so the case doesn't hold back the first message until the lists are there.
        // The message has to wait for them itself.
        void computer.clock.advance(0).then(syncLists)
      },
      'approval-required',
    ],
    [
      'less on the phone while offline',
      async () => {
        goOffline()
        await choose(SUPERVISED)
        reconnect()
        syncLists()
      },
      'approval-required',
    ],
    [
      'less on the phone while offline, then the same as on the computer',
      async () => {
        goOffline()
        await choose(SUPERVISED)
        // Full access is what the computer has anyway, so this only lifts the phone's own
        // restriction and nothing is left to enforce.
        await choose(FULL_ACCESS)
        reconnect()
        syncLists()
      },
      'full-access',
    ],
    [
      'less on the phone while offline, then a little more',
      async () => {
        goOffline()
        await choose(SUPERVISED)
        // 'auto' is more than 'supervised' but still less than the computer's full access, so it
        // replaces the restriction instead of lifting it.
        await choose({ runtimeMode: 'auto' })
        reconnect()
        syncLists()
      },
      'auto',
    ],
    [
      'less on the phone while offline, then more than on the computer',
      async () => {
        changeOnComputer({ runtimeMode: 'auto' })
        goOffline()
        await choose(SUPERVISED)
        // Here the computer is on 'auto', so full access would be a raise, which can't be made
        // offline. The earlier restriction therefore stays in force.
        await choose(FULL_ACCESS)
        reconnect()
        syncLists()
      },
      'approval-required',
    ],
    [
      'less on the phone while offline, then a restart of the app',
      async () => {
        goOffline()
        await choose(SUPERVISED)
        restart()
      },
      'approval-required',
    ],
    [
      'more on the phone while offline',
      async () => {
        changeOnComputer({ runtimeMode: 'auto' })
        goOffline()
        await choose(FULL_ACCESS)
        reconnect()
        syncLists()
      },
      'auto',
    ],
    [
      'less on the phone while offline, then more after the reconnect',
      async () => {
        goOffline()
        await choose(SUPERVISED)
        reconnect()
        syncLists()
        // Gives the kept restriction time to be sent, before the computer reports it and the user
        // raises access again.
        await settle()
        changeOnComputer({ runtimeMode: 'approval-required' })
        await choose(FULL_ACCESS)
      },
      'full-access',
    ],
  ])('%s', async (_, happens, runtimeMode) => {
    await happens()
    expect((await sentSettings()).map(settings => settings.runtimeMode)).toEqual(Array(3).fill(runtimeMode))
    // The phone shows its own word for the mode: 'approval-required' appears as 'supervised', the
    // other two unchanged.
    expect(currentSettings()?.runtimeMode).toBe(
      runtimeMode === 'approval-required' ? 'supervised' : runtimeMode,
    )
  })

  test('plan mode that was turned on offline applies to the next message, even after a restart', async () => {
    goOffline()
    await choose({ interactionMode: 'plan' })
    expect(currentSettings()?.plansFirst).toBe(true)
    restart()
    expect((await sentSettings()).map(settings => settings.interactionMode)).toEqual(['plan', 'plan', 'plan'])
    // The app is online again after the restart, so this choice can be accepted and ends the
    // stored plan mode.
    await choose({ interactionMode: 'default' })
    expect((await sentSettings())[0]?.interactionMode).toBe('default')
  })

  test('a model chosen offline is dropped, and one chosen online is used', async () => {
    const other = { harness: 'codex', model: 'gpt' }
    goOffline()
    await choose(other)
    reconnect()
    syncLists()
    // Unlike a restriction of access or plan mode, the model isn't kept for later: the message
    // carries the one the computer has.
    expect((await sentSettings())[0]?.modelSelection).toEqual(chat.modelSelection)
    await choose(other)
    expect((await sentSettings())[0]?.modelSelection).toMatchObject({ provider: 'codex', model: 'gpt' })
    expect(currentSettings()).toMatchObject(other)
  })
})

test('an agent that is chosen again uses the account that it had in this chat', () => {
  changeOnComputer({ modelSelection: { provider: 'claudeAgent', instanceId: 'work', model: 'opus' } })
  expect(currentSettings()?.accounts.get('claude')).toBe('work')
  changeOnComputer({ modelSelection: { provider: 'codex', model: 'gpt' } })
  // The switch to codex doesn't erase the account of claude. Codex gets an entry without an
  // account, because its selection has no `instanceId`.
  expect(currentSettings()?.accounts).toEqual(
    new Map([
      ['claude', 'work'],
      ['codex', undefined],
    ]),
  )
})

test('less access chosen offline is sent after the reconnect, and then no longer enforced by the phone', async () => {
  goOffline()
  const refused = computer.adapter.request('session.configure', { conversationId: 'chat', ...SUPERVISED })
  await expect(refused).rejects.toThrow('Messages you send from this phone already use the new setting')
  reconnect()
  syncLists()
  // Nothing is requested here: the kept restriction goes out by itself once the link is back.
  await settle()
  const command = { type: 'thread.runtime-mode.set', threadId: 'chat', runtimeMode: 'approval-required' }
  expect(computer.commands.at(-1)).toEqual(command)
  // This report confirms the restriction and so releases it. Without that, the phone would hold
  // the following full access to be outdated.
  changeOnComputer({ runtimeMode: 'approval-required' })
  changeOnComputer({ runtimeMode: 'full-access' })
  expect(currentSettings()?.runtimeMode).toBe('full-access')
  // Shows that the restriction is gone from storage too, not just from memory.
  restart()
  expect(currentSettings()?.runtimeMode).toBe('full-access')
})

test.each(['one by one', 'all at once'])(
  "a change on the computer counts if the phone's own change wasn't confirmed before it, with updates arriving %s",
  async how => {
    changeOnComputer({ runtimeMode: 'approval-required' })
    let take = () => {}
    computer.link.respond(DISPATCH, () => new Promise(resolve => (take = () => resolve('taken'))))
    const chosen = choose(FULL_ACCESS)
    // `take` does nothing until the command has reached the link, so the command must be under way
    // first.
    await settle()
    // The first update matches the phone's choice, the second is a later change on the computer.
    // Both arrive before the command is answered.
    const updates = ['full-access', 'approval-required'].map(runtimeMode => {
      return { kind: 'thread-upserted', thread: { ...chat, runtimeMode } }
    })
    if (how === 'all at once') computer.link.push('orchestration.subscribeShell', ...updates)
    else for (const update of updates) computer.link.push('orchestration.subscribeShell', update)
    take()
    await chosen
    // Otherwise the messages below would get an answer that never resolves.
    computer.link.respond(DISPATCH, () => 'taken')
    expect(currentSettings()?.runtimeMode).toBe('supervised')
    expect((await sentSettings())[0]?.runtimeMode).toBe('approval-required')
  },
)

test('an open chat shows its current settings before the lists are synced', async () => {
  changeOnComputer({ runtimeMode: 'approval-required' })
  reconnect()
  // Watching makes this the open chat, whose state arrives through `setThread` without any list.
  const stop = computer.adapter.live.watch('chat', () => {})
  let changes = 0
  computer.adapter.runSettings.subscribe('chat', () => changes++)
  const reportRuntimeMode = (runtimeMode: string) =>
    computer.setThread({ ...chat, runtimeMode, activities: [], messages: [] })
  reportRuntimeMode('approval-required')
  await choose(FULL_ACCESS)
  // Counted after the choice, so that its own notifications can't pass for the one that the report
  // must cause.
  const before = changes
  reportRuntimeMode('full-access')
  expect(changes).toBeGreaterThan(before)
  reportRuntimeMode('approval-required')
  expect(currentSettings()?.runtimeMode).toBe('supervised')
  reportRuntimeMode('full-access')
  expect(currentSettings()?.runtimeMode).toBe('full-access')
  stop()
})

test("more access chosen offline fails, even if it isn't full access", async () => {
  changeOnComputer({ runtimeMode: 'approval-required' })
  goOffline()
  const refused = computer.adapter.request('session.configure', {
    conversationId: 'chat',
    runtimeMode: 'auto',
  })
  // It must still reject, but without the promise that messages already use the new setting, which
  // holds only for less access.
  await expect(refused).rejects.not.toThrow('Messages you send from this phone already use the new setting')
  expect(currentSettings()?.runtimeMode).toBe('supervised')
})

test("a failed change isn't reported if the user has made another one since", async () => {
  let fail = () => {}
  computer.link.respond(DISPATCH, () => new Promise((_, reject) => (fail = () => reject(unreachableError()))))
  const configure = (choice: object) =>
    computer.adapter.request('session.configure', { conversationId: 'chat', ...choice })
  changeOnComputer({ runtimeMode: 'auto' })
  const first = configure(SUPERVISED)
  await settle()
  const second = configure(FULL_ACCESS)
  // Called without a pause after the second choice, so `fail` still belongs to the first command.
  // After the `settle` below, it belongs to the second.
  fail()
  // The first choice failed as well, but it has been replaced, so only the second one reports a
  // failure.
  await expect(first).resolves.toEqual({})
  await settle()
  fail()
  await expect(second).rejects.toThrow()
})

test('a message waits for unconfirmed settings, and for its own chat only', async () => {
  let take = () => {}
  computer.link.respond(DISPATCH, () => new Promise(resolve => (take = () => resolve('taken'))))
  const chosen = choose(SUPERVISED)
  const message = { conversationId: 'chat', text: 'Light it', messageId: 'm' }
  const sending = computer.adapter.request('conversation.send', message)
  await settle()
  // This one command is the setting. The message is held until the setting has been answered.
  expect(computer.commands).toHaveLength(1)
  computer.link.respond(DISPATCH, () => 'taken')
  take()
  await Promise.all([chosen, sending])
  expect(computer.commands.at(-1)).toMatchObject({ runtimeMode: 'approval-required' })

  goOffline()
  // The phone misses this change, so after the reconnect its last known settings are outdated and
  // the next message must not rely on them.
  changeOnComputer({ runtimeMode: 'auto' })
  reconnect()
  const next = computer.adapter.request('conversation.send', { ...message, messageId: 'n' })
  await settle()
  // Still the setting and the first message: 'n' waits for news of its chat.
  expect(computer.commands).toHaveLength(2)
  // Syncing all lists would take another minute.
  computer.setThread({ ...chat, activities: [], messages: [] })
  await next
  expect(computer.commands.at(-1)).toMatchObject({ message: { messageId: 'n' }, runtimeMode: 'auto' })
})

test.each([
  ['access', SUPERVISED, { runtimeMode: 'approval-required' }],
  ['plan mode', { interactionMode: 'plan' }, { interactionMode: 'plan' }],
  [
    'model',
    { harness: 'claude', model: 'opus' },
    { modelSelection: { provider: 'claudeAgent', model: 'opus' } },
  ],
])(
  'a message that is held up is sent with the %s that the user has chosen since',
  async (_, choice, settings) => {
    const { link } = computer
    const request = link.request.bind(link)
    // Holds up one request only. Those that `choose` makes meanwhile pass through as usual, or
    // they would wait for each other.
    vi.spyOn(link, 'request').mockImplementationOnce(async (...message) => {
      await choose(choice)
      await settle()
      return request(...message)
    })
    await computer.adapter.request('conversation.send', {
      conversationId: 'chat',
      text: 'Light it',
      messageId: 'm',
    })
    expect(computer.commands.at(-1)).toMatchObject({ message: { messageId: 'm' }, ...settings })
  },
)

test('less access chosen offline is shown, even if the computer has accepted more without reporting it yet', async () => {
  changeOnComputer({ runtimeMode: 'approval-required' })
  reconnect()
  await choose(FULL_ACCESS)
  goOffline()
  // The last reported mode is already 'approval-required', so a comparison with the report alone
  // would drop this choice as no change, although the computer has accepted full access.
  await choose(SUPERVISED)
  expect(currentSettings()?.runtimeMode).toBe('supervised')
  changeOnComputer({ runtimeMode: 'full-access' })
  reconnect()
  syncLists()
  expect(currentSettings()?.runtimeMode).toBe('supervised')
})

test('more access chosen right after less is shown at once', async () => {
  changeOnComputer({ runtimeMode: 'auto' })
  computer.link.respond(DISPATCH, () => new Promise(() => {}))
  // Not awaited, because the commands are never answered. The newest choice has to show without
  // any confirmation.
  for (const choice of [SUPERVISED, FULL_ACCESS]) void choose(choice)
  await settle()
  expect(currentSettings()?.runtimeMode).toBe('full-access')
})

test('plan mode can be turned off again while offline', async () => {
  goOffline()
  await choose({ interactionMode: 'plan' })
  const undone = { conversationId: 'chat', interactionMode: 'default' }
  // Resolves although commands fail, since it only takes back what the phone had kept for itself.
  await expect(computer.adapter.request('session.configure', undone)).resolves.toEqual({})
  expect(currentSettings()?.plansFirst).toBe(false)
})

test("for a chat that the computer hasn't reported yet, the phone knows only its own restrictions, until they are undone", async () => {
  const { runSettings } = computer.adapter
  const configure = (choice: object) =>
    computer.adapter.request('session.configure', { conversationId: 'another', ...choice }).catch(() => {})
  goOffline()
  await configure({ ...SUPERVISED, interactionMode: 'plan' })
  // Without a report there are no settings to show, hence null, but the phone's restrictions are
  // known on their own.
  expect([runSettings.settingsOf('another'), runSettings.pendingAccessRestrictions('another')]).toEqual([
    null,
    { ...SUPERVISED, plansFirst: true },
  ])
  await configure({ ...FULL_ACCESS, interactionMode: 'default' })
  expect(runSettings.pendingAccessRestrictions('another')).toEqual({})
})

test.each([
  ['full-access', 'listed', 1],
  ['approval-required', 'listed', 0],
  ['full-access', 'not listed yet', 1],
  ['approval-required', 'not listed yet', 0],
])(
  'restricting a chat with %s to "auto" never gives its agent more access (%s)',
  async (runtimeMode, state, count) => {
    chat = { ...chat, runtimeMode }
    // When the chat isn't listed, its mode is unknown until `setThread` below, and only then can
    // it be decided whether 'auto' is less.
    computer.setLists([project], state === 'listed' ? [chat] : [])
    const restricting = computer.adapter.runSettings.restrict('chat', { runtimeMode: 'auto' })
    await settle()
    computer.setThread({ ...chat, activities: [], messages: [] })
    await restricting
    const command = { type: 'thread.runtime-mode.set', threadId: 'chat', runtimeMode: 'auto' }
    // From 'full-access', 'auto' is a restriction and is sent once. From 'approval-required' it
    // would be a raise, so the expected list is empty.
    expect(computer.commands).toEqual(Array(count).fill(command))
  },
)
