import { beforeEach, describe, expect, test } from 'vitest'
import { unreachableError } from '../link/failures'
import type { Thread } from '../live/records'
import { settle } from '../testing/manualClock'
import { sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'

const DISPATCH = 'orchestration.dispatchCommand'
const project = sampleProject()

let computer: ScriptedComputer
let chat: Thread

/** Somebody chooses it at the computer. */
function changeOnComputer(change: Partial<Thread>): void {
  chat = { ...chat, ...change }
  if (computer.link.currentState === 'open')
    computer.link.push('orchestration.subscribeShell', { kind: 'thread-upserted', thread: chat })
}

const choose = (choice: object) =>
  computer.adapter.request('session.configure', { conversationId: 'chat', ...choice }).catch(() => {})

function goOffline(): void {
  computer.link.setState('offline')
  computer.link.respond(DISPATCH, () => {
    throw unreachableError()
  })
}

/** The link is there again, and the lists are still coming. */
function reconnect(): void {
  computer.link.respond(DISPATCH, () => 'taken')
  computer.link.setState('open')
  computer.link.switchConnection()
}

const syncLists = () => computer.setLists([project], [chat])

/** The app ends, and is opened again. */
function restart(): void {
  computer = new ScriptedComputer([], computer.storedTexts)
  syncLists()
}

const shown = () => computer.adapter.runSettings.settingsOf('chat')

/** What the next message carries, and what each other way to set the agent to work. */
async function sentSettings() {
  const settings = []
  const text = { conversationId: 'chat', text: 'Light it' }
  for (const [word, params] of [
    ['conversation.send', { ...text, messageId: 'm' }],
    ['session.fork', { conversationId: 'chat' }],
    ['session.editAndResend', { ...text, messageId: 'said' }],
  ] as const) {
    const answer = computer.adapter.request(word, params)
    await settle()
    const messages = [{ id: 'said', role: 'user', text: 'Light', createdAt: chat.createdAt }]
    computer.setThread({ ...chat, activities: [], messages } as unknown as Thread)
    await answer
    settings.push(computer.commands.at(-1))
  }
  return settings as Pick<Thread, 'runtimeMode' | 'interactionMode' | 'modelSelection'>[]
}

beforeEach(() => {
  computer = new ScriptedComputer()
  chat = sampleThread({ id: 'chat', projectId: project.id, runtimeMode: 'full-access' })
  syncLists()
})

const FULL_ACCESS = { runtimeMode: 'full-access' }
const SUPERVISED = { runtimeMode: 'supervised' }

describe('what a chat runs with is what was said last, whoever said it', () => {
  test.each<[string, () => Promise<unknown>, string]>([
    ['less, chosen here', () => choose(SUPERVISED), 'approval-required'],
    [
      'less here, then more at the computer',
      async () => {
        await choose(SUPERVISED)
        changeOnComputer({ runtimeMode: 'approval-required' })
        changeOnComputer({ runtimeMode: 'auto' })
      },
      'auto',
    ],
    [
      'less here, then the old value at the computer while the phone is away',
      async () => {
        await choose(SUPERVISED)
        changeOnComputer({ runtimeMode: 'approval-required' })
        goOffline()
        changeOnComputer({ runtimeMode: 'full-access' })
        reconnect()
        syncLists()
      },
      'full-access',
    ],
    [
      'more here, then less at the computer',
      async () => {
        changeOnComputer({ runtimeMode: 'approval-required' })
        await choose(FULL_ACCESS)
        changeOnComputer({ runtimeMode: 'full-access' })
        changeOnComputer({ runtimeMode: 'approval-required' })
      },
      'approval-required',
    ],
    [
      'less here and more again, of which the computer tells only how it ends, then less there',
      async () => {
        await choose(SUPERVISED)
        await choose(FULL_ACCESS)
        changeOnComputer({ runtimeMode: 'full-access' })
        changeOnComputer({ runtimeMode: 'approval-required' })
      },
      'approval-required',
    ],
    [
      'more here while the lists are still coming, then less at the computer',
      async () => {
        changeOnComputer({ runtimeMode: 'approval-required' })
        reconnect()
        await choose(FULL_ACCESS)
        syncLists()
      },
      'approval-required',
    ],
    [
      'less here while lists that are older are still coming',
      async () => {
        reconnect()
        await choose(SUPERVISED)
        syncLists()
      },
      'approval-required',
    ],
    [
      'less at the computer while the phone is away',
      async () => {
        goOffline()
        changeOnComputer({ runtimeMode: 'approval-required' })
        reconnect()
        void computer.clock.advance(0).then(syncLists)
      },
      'approval-required',
    ],
    [
      'less here without a computer',
      async () => {
        goOffline()
        await choose(SUPERVISED)
        reconnect()
        syncLists()
      },
      'approval-required',
    ],
    [
      'less here without a computer, then as much as the computer tells',
      async () => {
        goOffline()
        await choose(SUPERVISED)
        await choose(FULL_ACCESS)
        reconnect()
        syncLists()
      },
      'full-access',
    ],
    [
      'less here without a computer, then a little more',
      async () => {
        goOffline()
        await choose(SUPERVISED)
        await choose({ runtimeMode: 'auto' })
        reconnect()
        syncLists()
      },
      'auto',
    ],
    [
      'less here without a computer, then more than it tells',
      async () => {
        changeOnComputer({ runtimeMode: 'auto' })
        goOffline()
        await choose(SUPERVISED)
        await choose(FULL_ACCESS)
        reconnect()
        syncLists()
      },
      'approval-required',
    ],
    [
      'less here without a computer, and the app ended',
      async () => {
        goOffline()
        await choose(SUPERVISED)
        restart()
      },
      'approval-required',
    ],
    [
      'more here without a computer',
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
      'less here without a computer, then more with it',
      async () => {
        goOffline()
        await choose(SUPERVISED)
        reconnect()
        syncLists()
        await settle()
        changeOnComputer({ runtimeMode: 'approval-required' })
        await choose(FULL_ACCESS)
      },
      'full-access',
    ],
  ])('%s', async (_, happens, runtimeMode) => {
    await happens()
    expect((await sentSettings()).map(settings => settings.runtimeMode)).toEqual(Array(3).fill(runtimeMode))
    expect(shown()?.runtimeMode).toBe(runtimeMode === 'approval-required' ? 'supervised' : runtimeMode)
  })

  test('planning first is chosen in a tunnel, and the message that waits plans', async () => {
    goOffline()
    await choose({ interactionMode: 'plan' })
    expect(shown()?.plansFirst).toBe(true)
    restart()
    expect((await sentSettings()).map(settings => settings.interactionMode)).toEqual(['plan', 'plan', 'plan'])
    await choose({ interactionMode: 'default' })
    expect((await sentSettings())[0]?.interactionMode).toBe('default')
  })

  test('a model is the computer’s, until another one was taken', async () => {
    const other = { harness: 'codex', model: 'gpt' }
    goOffline()
    await choose(other)
    reconnect()
    syncLists()
    expect((await sentSettings())[0]?.modelSelection).toEqual(chat.modelSelection)
    await choose(other)
    expect((await sentSettings())[0]?.modelSelection).toMatchObject({ provider: 'codex', model: 'gpt' })
    expect(shown()).toMatchObject(other)
  })
})

test('an agent that is chosen again goes on with the account that it had in the chat', () => {
  changeOnComputer({ modelSelection: { provider: 'claudeAgent', instanceId: 'work', model: 'opus' } })
  expect(shown()?.accounts.get('claude')).toBe('work')
  changeOnComputer({ modelSelection: { provider: 'codex', model: 'gpt' } })
  expect(shown()?.accounts).toEqual(
    new Map([
      ['claude', 'work'],
      ['codex', undefined],
    ]),
  )
})

test('a choice for less is brought to the computer once it can be reached, and then forgotten', async () => {
  goOffline()
  const refused = computer.adapter.request('session.configure', { conversationId: 'chat', ...SUPERVISED })
  await expect(refused).rejects.toThrow('Messages you send from this phone already use the new setting')
  reconnect()
  syncLists()
  await settle()
  const set = { type: 'thread.runtime-mode.set', threadId: 'chat', runtimeMode: 'approval-required' }
  expect(computer.commands.at(-1)).toEqual(set)
  changeOnComputer({ runtimeMode: 'approval-required' })
  changeOnComputer({ runtimeMode: 'full-access' })
  expect(shown()?.runtimeMode).toBe('full-access')
  restart()
  expect(shown()?.runtimeMode).toBe('full-access')
})

test.each(['one by one', 'all at once'])(
  'what is chosen at the computer before it has answered a choice from here counts, told %s',
  async how => {
    changeOnComputer({ runtimeMode: 'approval-required' })
    let take = () => {}
    computer.link.respond(DISPATCH, () => new Promise(resolve => (take = () => resolve('taken'))))
    const chosen = choose(FULL_ACCESS)
    await settle()
    const words = ['full-access', 'approval-required'].map(runtimeMode => {
      return { kind: 'thread-upserted', thread: { ...chat, runtimeMode } }
    })
    if (how === 'all at once') computer.link.push('orchestration.subscribeShell', ...words)
    else for (const word of words) computer.link.push('orchestration.subscribeShell', word)
    take()
    await chosen
    computer.link.respond(DISPATCH, () => 'taken')
    expect(shown()?.runtimeMode).toBe('supervised')
    expect((await sentSettings())[0]?.runtimeMode).toBe('approval-required')
  },
)

test('while the lists are still coming, an open chat tells what it runs with', async () => {
  changeOnComputer({ runtimeMode: 'approval-required' })
  reconnect()
  const stop = computer.adapter.live.watch('chat', () => {})
  let changes = 0
  computer.adapter.runSettings.subscribe('chat', () => changes++)
  const tell = (runtimeMode: string) =>
    computer.setThread({ ...chat, runtimeMode, activities: [], messages: [] })
  tell('approval-required')
  await choose(FULL_ACCESS)
  const before = changes
  tell('full-access')
  expect(changes).toBeGreaterThan(before)
  tell('approval-required')
  expect(shown()?.runtimeMode).toBe('supervised')
  tell('full-access')
  expect(shown()?.runtimeMode).toBe('full-access')
  stop()
})

test('more that was chosen without a computer is refused as such, also when it is less than all', async () => {
  changeOnComputer({ runtimeMode: 'approval-required' })
  goOffline()
  const refused = computer.adapter.request('session.configure', {
    conversationId: 'chat',
    runtimeMode: 'auto',
  })
  await expect(refused).rejects.not.toThrow('Messages you send from this phone already use the new setting')
  expect(shown()?.runtimeMode).toBe('supervised')
})

test('a choice that fails once the user has made another is not told of', async () => {
  let fail = () => {}
  computer.link.respond(DISPATCH, () => new Promise((_, reject) => (fail = () => reject(unreachableError()))))
  const configure = (choice: object) =>
    computer.adapter.request('session.configure', { conversationId: 'chat', ...choice })
  changeOnComputer({ runtimeMode: 'auto' })
  const first = configure(SUPERVISED)
  await settle()
  const second = configure(FULL_ACCESS)
  fail()
  await expect(first).resolves.toEqual({})
  await settle()
  fail()
  await expect(second).rejects.toThrow()
})

test('a message waits for what is being chosen, and for its own chat alone', async () => {
  let take = () => {}
  computer.link.respond(DISPATCH, () => new Promise(resolve => (take = () => resolve('taken'))))
  const chosen = choose(SUPERVISED)
  const message = { conversationId: 'chat', text: 'Light it', messageId: 'm' }
  const said = computer.adapter.request('conversation.send', message)
  await settle()
  expect(computer.commands).toHaveLength(1)
  computer.link.respond(DISPATCH, () => 'taken')
  take()
  await Promise.all([chosen, said])
  expect(computer.commands.at(-1)).toMatchObject({ runtimeMode: 'approval-required' })

  goOffline()
  changeOnComputer({ runtimeMode: 'auto' })
  reconnect()
  const next = computer.adapter.request('conversation.send', { ...message, messageId: 'n' })
  await settle()
  expect(computer.commands).toHaveLength(2)
  // All lists would take a minute more.
  computer.setThread({ ...chat, activities: [], messages: [] })
  await next
  expect(computer.commands.at(-1)).toMatchObject({ message: { messageId: 'n' }, runtimeMode: 'auto' })
})

test('less that is chosen without a computer shows also where it has taken more and not told that yet', async () => {
  changeOnComputer({ runtimeMode: 'approval-required' })
  reconnect()
  await choose(FULL_ACCESS)
  goOffline()
  await choose(SUPERVISED)
  expect(shown()?.runtimeMode).toBe('supervised')
  changeOnComputer({ runtimeMode: 'full-access' })
  reconnect()
  syncLists()
  expect(shown()?.runtimeMode).toBe('supervised')
})

test('more that is chosen right after less shows at once', async () => {
  changeOnComputer({ runtimeMode: 'auto' })
  computer.link.respond(DISPATCH, () => new Promise(() => {}))
  for (const choice of [SUPERVISED, FULL_ACCESS]) void choose(choice)
  await settle()
  expect(shown()?.runtimeMode).toBe('full-access')
})

test('planning first is undone in a tunnel', async () => {
  goOffline()
  await choose({ interactionMode: 'plan' })
  const undone = { conversationId: 'chat', interactionMode: 'default' }
  await expect(computer.adapter.request('session.configure', undone)).resolves.toEqual({})
  expect(shown()?.plansFirst).toBe(false)
})

test('of a chat of which the computer has told nothing, only less is said, until it is undone', async () => {
  const { runSettings } = computer.adapter
  const configure = (choice: object) =>
    computer.adapter.request('session.configure', { conversationId: 'another', ...choice }).catch(() => {})
  goOffline()
  await configure({ ...SUPERVISED, interactionMode: 'plan' })
  expect([runSettings.settingsOf('another'), runSettings.pendingRestrictions('another')]).toEqual([
    null,
    { ...SUPERVISED, plansFirst: true },
  ])
  await configure({ ...FULL_ACCESS, interactionMode: 'default' })
  expect(runSettings.pendingRestrictions('another')).toEqual({})
})
