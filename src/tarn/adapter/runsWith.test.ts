/*
 * Drives `RunsWith` through the requests a phone makes, against a scripted computer, and checks
 * which rights, model and planning mode count in the end. Scenarios mix changes at the computer
 * (`atComputer`), choices on the phone (`choose`), a lost link (`away`, `open`) and a restart of
 * the app. What counts is then read in two ways: as screens show it (`shown`) and as commands
 * carry it (`sent`). The helpers share `computer` and `chat`, made afresh before each test. After
 * `open`, the lists are told only when a scenario calls `told`, so the order of these calls is
 * what a scenario tests.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { unreachable } from '../link/failures'
import type { Thread } from '../live/records'
import { settle } from '../testing/manualClock'
import { sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'

const DISPATCH = 'orchestration.dispatchCommand'
const project = sampleProject()

let computer: ScriptedComputer
let chat: Thread

/** Somebody chooses it at the computer. */
function atComputer(change: Partial<Thread>): void {
  // The chat changes in any case, but the phone hears of it at once only over an open link. What
  // changed while it was away arrives with the next `told` or `showsThread`.
  chat = { ...chat, ...change }
  if (computer.link.currentState === 'open')
    computer.link.push('orchestration.subscribeShell', { kind: 'thread-upserted', thread: chat })
}

/**
 * A refusal is swallowed so that a scenario can go on after a choice without a link. Tests that
 * look at the failure make the request themselves.
 */
const choose = (choice: object) =>
  computer.adapter.request('session.configure', { conversationId: 'chat', ...choice }).catch(() => {})

function away(): void {
  computer.link.become('offline')
  computer.link.answer(DISPATCH, () => {
    throw unreachable()
  })
}

/** The link is there again, and the lists are still coming. */
function open(): void {
  computer.link.answer(DISPATCH, () => 'taken')
  computer.link.become('open')
  computer.link.moves()
}

const told = () => computer.shows([project], [chat])

/** The app ends, and is opened again. */
function restart(): void {
  // The new app gets only what the old one kept. A choice held in memory alone is gone, while one
  // for less is read again.
  computer = new ScriptedComputer([], computer.kept)
  told()
}

const shown = () => computer.adapter.runsWith.of('chat')

/** What the next message carries, and what each other way to set the agent to work. */
async function sent() {
  const settings = []
  const text = { conversationId: 'chat', text: 'Light it' }
  for (const [word, params] of [
    ['conversation.send', { ...text, messageId: 'm' }],
    ['session.fork', { conversationId: 'chat' }],
    ['session.editAndResend', { ...text, messageId: 'said' }],
  ] as const) {
    // Not awaited yet: the request may need to hear the chat from the computer first, which
    // happens only with `showsThread` below. Awaiting it here could wait forever.
    const answer = computer.adapter.request(word, params)
    await settle()
    // Editing needs a message that is already in the chat, hence the id `said`, which
    // `session.editAndResend` names above.
    const messages = [{ id: 'said', role: 'user', text: 'Light', createdAt: chat.createdAt }]
    computer.showsThread({ ...chat, activities: [], messages } as unknown as Thread)
    await answer
    settings.push(computer.commands.at(-1))
  }
  return settings as Pick<Thread, 'runtimeMode' | 'interactionMode' | 'modelSelection'>[]
}

beforeEach(() => {
  computer = new ScriptedComputer()
  // Beginning with full access leaves room for less: choosing `supervised` lowers the rights, and
  // choosing full access again merely returns to what the computer tells.
  chat = sampleThread({ id: 'chat', projectId: project.id, runtimeMode: 'full-access' })
  told()
})

/**
 * These are the phone's words. The computer's word for `supervised` is `approval-required`, so
 * expectations on commands and on `shown` differ.
 */
const full = { runtimeMode: 'full-access' }
const asks = { runtimeMode: 'supervised' }

describe('what a chat runs with is what was said last, whoever said it', () => {
  test.each<[string, () => Promise<unknown>, string]>([
    ['less, chosen here', () => choose(asks), 'approval-required'],
    [
      'less here, then more at the computer',
      async () => {
        await choose(asks)
        atComputer({ runtimeMode: 'approval-required' })
        atComputer({ runtimeMode: 'auto' })
      },
      'auto',
    ],
    [
      'less here, then the old value at the computer while the phone is away',
      async () => {
        await choose(asks)
        atComputer({ runtimeMode: 'approval-required' })
        away()
        // Not pushed, as the link is offline. The earlier choice was taken and is no longer kept,
        // so nothing holds the rights down when the lists tell of full access.
        atComputer({ runtimeMode: 'full-access' })
        open()
        told()
      },
      'full-access',
    ],
    [
      'more here, then less at the computer',
      async () => {
        atComputer({ runtimeMode: 'approval-required' })
        await choose(full)
        atComputer({ runtimeMode: 'full-access' })
        atComputer({ runtimeMode: 'approval-required' })
      },
      'approval-required',
    ],
    [
      'less here and more again, of which the computer tells only how it ends, then less there',
      async () => {
        await choose(asks)
        await choose(full)
        atComputer({ runtimeMode: 'full-access' })
        atComputer({ runtimeMode: 'approval-required' })
      },
      'approval-required',
    ],
    [
      'more here while the lists are still coming, then less at the computer',
      async () => {
        atComputer({ runtimeMode: 'approval-required' })
        open()
        await choose(full)
        // These lists still say `approval-required`, although full access was just taken. They
        // win, since less counts where the order can't be known.
        told()
      },
      'approval-required',
    ],
    [
      'less here while lists that are older are still coming',
      async () => {
        open()
        // The computer takes this, but its lists aren't there yet, so `take` goes on keeping the
        // choice. The older lists then say `full-access`, and the kept `approval-required` still
        // wins.
        await choose(asks)
        told()
      },
      'approval-required',
    ],
    [
      'less at the computer while the phone is away',
      async () => {
        away()
        atComputer({ runtimeMode: 'approval-required' })
        open()
        // Not awaited, so the scenario ends without waiting for the lists. The message must not go
        // by the `full-access` that the phone last heard.
        void computer.clock.advance(0).then(told)
      },
      'approval-required',
    ],
    [
      'less here without a computer',
      async () => {
        away()
        await choose(asks)
        open()
        told()
      },
      'approval-required',
    ],
    [
      'less here without a computer, then as much as the computer tells',
      async () => {
        away()
        await choose(asks)
        // Full access is what the computer last told, so this needs no word from it: the kept
        // choice for less is dropped, although the command itself fails.
        await choose(full)
        open()
        told()
      },
      'full-access',
    ],
    [
      'less here without a computer, then a little more',
      async () => {
        away()
        await choose(asks)
        // `auto` is more than `approval-required` but still less than the `full-access` that the
        // computer tells, so it replaces the kept choice instead of being refused.
        await choose({ runtimeMode: 'auto' })
        open()
        told()
      },
      'auto',
    ],
    [
      'less here without a computer, then more than it tells',
      async () => {
        atComputer({ runtimeMode: 'auto' })
        away()
        await choose(asks)
        // The computer told only `auto`, so full access needs its word, which can't be had here.
        // The kept `approval-required` stays.
        await choose(full)
        open()
        told()
      },
      'approval-required',
    ],
    [
      'less here without a computer, and the app ended',
      async () => {
        away()
        await choose(asks)
        restart()
      },
      'approval-required',
    ],
    [
      'more here without a computer',
      async () => {
        atComputer({ runtimeMode: 'auto' })
        away()
        await choose(full)
        open()
        told()
      },
      'auto',
    ],
    [
      'less here without a computer, then more with it',
      async () => {
        away()
        await choose(asks)
        open()
        told()
        // The lists set off the command for the kept choice. It has to be through before the
        // computer tells of it and the user chooses anew.
        await settle()
        atComputer({ runtimeMode: 'approval-required' })
        await choose(full)
      },
      'full-access',
    ],
  ])('%s', async (_, happens, runtimeMode) => {
    await happens()
    expect((await sent()).map(settings => settings.runtimeMode)).toEqual(Array(3).fill(runtimeMode))
    expect(shown()?.runtimeMode).toBe(runtimeMode === 'approval-required' ? 'supervised' : runtimeMode)
  })

  test('planning first is chosen in a tunnel, and the message that waits plans', async () => {
    away()
    await choose({ interactionMode: 'plan' })
    expect(shown()?.plansFirst).toBe(true)
    // Planning first counts as less, so it is kept and outlives the app, even though the computer
    // never took it.
    restart()
    expect((await sent()).map(settings => settings.interactionMode)).toEqual(['plan', 'plan', 'plan'])
    await choose({ interactionMode: 'default' })
    expect((await sent())[0]?.interactionMode).toBe('default')
  })

  test('a model is the computer’s, until another one was taken', async () => {
    const other = { harness: 'codex', model: 'gpt' }
    away()
    await choose(other)
    open()
    told()
    // A model is neither more nor less, so it isn't kept: once the command has failed, messages
    // carry the computer's model again.
    expect((await sent())[0]?.modelSelection).toEqual(chat.modelSelection)
    await choose(other)
    expect((await sent())[0]?.modelSelection).toMatchObject({ provider: 'codex', model: 'gpt' })
    expect(shown()).toMatchObject(other)
  })
})

test('an agent that is chosen again goes on with the account that it had in the chat', () => {
  atComputer({ modelSelection: { provider: 'claudeAgent', instanceId: 'work', model: 'opus' } })
  // This look matters for the next one: accounts are gathered from the settings shown before, so
  // `work` is remembered from here when the agent changes to `codex`.
  expect(shown()?.accounts.get('claude')).toBe('work')
  atComputer({ modelSelection: { provider: 'codex', model: 'gpt' } })
  expect(shown()?.accounts).toEqual(
    new Map([
      ['claude', 'work'],
      ['codex', undefined],
    ]),
  )
})

test('a choice for less is brought to the computer once it can be reached, and then forgotten', async () => {
  away()
  const refused = computer.adapter.request('session.configure', { conversationId: 'chat', ...asks })
  await expect(refused).rejects.toThrow('Messages you send from this phone already use the new setting')
  open()
  told()
  await settle()
  const set = { type: 'thread.runtime-mode.set', threadId: 'chat', runtimeMode: 'approval-required' }
  expect(computer.commands.at(-1)).toEqual(set)
  atComputer({ runtimeMode: 'approval-required' })
  // Had the choice still been kept after the computer took it, it would hold down this newer word.
  // The restart below shows that it is gone from memory that lasts, too.
  atComputer({ runtimeMode: 'full-access' })
  expect(shown()?.runtimeMode).toBe('full-access')
  restart()
  expect(shown()?.runtimeMode).toBe('full-access')
})

test.each(['one by one', 'all at once'])(
  'what is chosen at the computer before it has answered a choice from here counts, told %s',
  async how => {
    atComputer({ runtimeMode: 'approval-required' })
    let take = () => {}
    // The answer is held back until `take` is called, so that the computer's own news overtakes
    // it.
    computer.link.answer(DISPATCH, () => new Promise(resolve => (take = () => resolve('taken'))))
    const chosen = choose(full)
    await settle()
    // The first word confirms the choice made here, and the second is a newer change there. The
    // late answer must not bring full access back.
    const words = ['full-access', 'approval-required'].map(runtimeMode => {
      return { kind: 'thread-upserted', thread: { ...chat, runtimeMode } }
    })
    if (how === 'all at once') computer.link.push('orchestration.subscribeShell', ...words)
    else for (const word of words) computer.link.push('orchestration.subscribeShell', word)
    take()
    await chosen
    computer.link.answer(DISPATCH, () => 'taken')
    expect(shown()?.runtimeMode).toBe('supervised')
    expect((await sent())[0]?.runtimeMode).toBe('approval-required')
  },
)

test('while the lists are still coming, an open chat tells what it runs with', async () => {
  atComputer({ runtimeMode: 'approval-required' })
  open()
  const stop = computer.adapter.live.watch('chat', () => {})
  let changes = 0
  // `told` isn't called after `open`, so listeners have to hear of changes from the open chat
  // itself.
  computer.adapter.runsWith.follow('chat', () => changes++)
  const tell = (runtimeMode: string) =>
    computer.showsThread({ ...chat, runtimeMode, activities: [], messages: [] })
  tell('approval-required')
  await choose(full)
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
  atComputer({ runtimeMode: 'approval-required' })
  away()
  const refused = computer.adapter.request('session.configure', {
    conversationId: 'chat',
    runtimeMode: 'auto',
  })
  // `auto` is more than the told `approval-required`, so it isn't kept, and promising that
  // messages already use it would be untrue.
  await expect(refused).rejects.not.toThrow('Messages you send from this phone already use the new setting')
  expect(shown()?.runtimeMode).toBe('supervised')
})

test('a choice that fails once the user has made another is not told of', async () => {
  let fail = () => {}
  computer.link.answer(DISPATCH, () => new Promise((_, reject) => (fail = () => reject(unreachable()))))
  const configure = (choice: object) =>
    computer.adapter.request('session.configure', { conversationId: 'chat', ...choice })
  atComputer({ runtimeMode: 'auto' })
  const first = configure(asks)
  await settle()
  const second = configure(full)
  fail()
  await expect(first).resolves.toEqual({})
  // Choices for one chat go out in turn. Only after the first has ended is the second sent, and
  // `fail` then belongs to that one.
  await settle()
  fail()
  await expect(second).rejects.toThrow()
})

test('a message waits for what is being chosen, and for its own chat alone', async () => {
  let take = () => {}
  computer.link.answer(DISPATCH, () => new Promise(resolve => (take = () => resolve('taken'))))
  const chosen = choose(asks)
  const message = { conversationId: 'chat', text: 'Light it', messageId: 'm' }
  const said = computer.adapter.request('conversation.send', message)
  await settle()
  // Only the setting has gone out. The message waits in `untilAnswered`, or it could overtake the
  // choice.
  expect(computer.commands).toHaveLength(1)
  computer.link.answer(DISPATCH, () => 'taken')
  take()
  await Promise.all([chosen, said])
  expect(computer.commands.at(-1)).toMatchObject({ runtimeMode: 'approval-required' })

  away()
  atComputer({ runtimeMode: 'auto' })
  open()
  const next = computer.adapter.request('conversation.send', { ...message, messageId: 'n' })
  await settle()
  expect(computer.commands).toHaveLength(2)
  // All lists would take a minute more.
  computer.showsThread({ ...chat, activities: [], messages: [] })
  await next
  expect(computer.commands.at(-1)).toMatchObject({ message: { messageId: 'n' }, runtimeMode: 'auto' })
})

test('less that is chosen without a computer shows also where it has taken more and not told that yet', async () => {
  atComputer({ runtimeMode: 'approval-required' })
  open()
  await choose(full)
  away()
  // The computer still tells `approval-required`, so this is no change against its word. It is
  // kept all the same, as no more than what was told, and so holds when `full-access` is told
  // below.
  await choose(asks)
  expect(shown()?.runtimeMode).toBe('supervised')
  atComputer({ runtimeMode: 'full-access' })
  open()
  told()
  expect(shown()?.runtimeMode).toBe('supervised')
})

test('more that is chosen right after less shows at once', async () => {
  atComputer({ runtimeMode: 'auto' })
  // No answer ever comes, so both choices stay open. The first is kept as less, but a field that
  // is just being asked for ignores what is kept.
  computer.link.answer(DISPATCH, () => new Promise(() => {}))
  for (const choice of [asks, full]) void choose(choice)
  await settle()
  expect(shown()?.runtimeMode).toBe('full-access')
})

test('planning first is undone in a tunnel', async () => {
  away()
  await choose({ interactionMode: 'plan' })
  const undone = { conversationId: 'chat', interactionMode: 'default' }
  // Resolves although the command fails: `default` is what the computer tells anyway, so nothing
  // is left to bring there.
  await expect(computer.adapter.request('session.configure', undone)).resolves.toEqual({})
  expect(shown()?.plansFirst).toBe(false)
})

test('of a chat of which the computer has told nothing, only less is said, until it is undone', async () => {
  const { runsWith } = computer.adapter
  const configure = (choice: object) =>
    computer.adapter.request('session.configure', { conversationId: 'another', ...choice }).catch(() => {})
  away()
  await configure({ ...asks, interactionMode: 'plan' })
  // Without a told chat there is nothing to show in full, so `of` gives null and `keptFor` gives
  // the kept choices alone. With no mode to compare to, anything up to `auto` counts as less.
  expect([runsWith.of('another'), runsWith.keptFor('another')]).toEqual([null, { ...asks, plansFirst: true }])
  await configure({ ...full, interactionMode: 'default' })
  expect(runsWith.keptFor('another')).toEqual({})
})
