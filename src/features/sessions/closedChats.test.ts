// What was written in chats that are archived or deleted, by the user or at the computer.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { draftKey } from '@/tarn/outgoing/drafts'
import { computerFingerprintOfScope, currentPairingScope } from '@/tarn/pairing/pairingScope'
import { setLastEmergencyStopAt } from '@/tarn/stopping/lastEmergencyStopAt'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { startStorm } from './testing/storm'

type Storm = Awaited<ReturnType<typeof startStorm>>
let desktop: Storm['desktop']
let clock: Storm['clock']
let phone: Awaited<ReturnType<Storm['pairedPhone']>>
let chat: string

const workspace = () => phone.workspace.value()
const say = (text: string, more = {}) =>
  phone.outgoing.outbox.submitMessage({ conversationId: chat, text, attachments: [], ...more })
const draft = (id?: string) =>
  phone.outgoing.drafts.readDraft(draftKey(computerFingerprintOfScope(currentPairingScope()), id))
const countOf = async (text: string) =>
  (await desktop.threads()).flatMap(({ messages }) => messages).filter(each => each.text === text).length
/** At the computer. */
const rowOf = (chat: string) => workspace().sessions.find(({ id }) => id === chat)!

const removeAtComputer = async (type: 'thread.archive' | 'thread.delete') =>
  void desktop.request('orchestration.dispatchCommand', { type, threadId: chat, commandId: type })

beforeEach(async () => {
  const storm = await startStorm()
  ;({ desktop, clock } = storm)
  phone = await storm.pairedPhone()
  chat = workspace().sessions.find(({ busy }) => !busy)?.id ?? ''
}, 60_000)
afterEach(async () => {
  phone.close()
  await desktop.close()
  clearDialogs()
})

/** While the phone is out of reach. */
async function whileOffline(work: () => Promise<unknown>, atTheComputer = async () => {}): Promise<void> {
  await desktop.goOffline()
  await clock.advance(10_000)
  await work()
  await desktop.goOnline()
  await atTheComputer()
  await clock.advance(60_000)
}

test('an archived chat begins no work: what waits there waits for the user', async () => {
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'and deploy')
  await clock.advance(100)
  expect(await countOf('and deploy')).toBe(0)
  const archiving = workspace().archiveSession(chat)
  await clock.advance(120_000)
  await archiving
  expect([await countOf('slowly'), await countOf('and deploy')]).toEqual([1, 0])
  expect(phone.outgoing.queue.messages.ofChat(chat)).toHaveLength(1)
})

test('what waits in a chat that no list has, as those of a project’s workers, goes on', async () => {
  const listed = new Set(workspace().sessions.map(({ id }) => id))
  const others = (await desktop.threads()).filter(({ id, archivedAt }) => !archivedAt && !listed.has(id))
  const { id = '', projectId } = others[0] ?? {}
  chat = id
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'and report')
  await clock.advance(120_000)
  expect(await countOf('and report')).toBe(1)

  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'and deploy')
  void desktop.request('projectAgent.archive', { projectId, requestId: 'archive' })
  await clock.advance(120_000)
  expect(await countOf('and deploy')).toBe(0)
})

const coordinatorOf = async (hubId: string) => {
  const { summaries } = (await desktop.request('projectAgent.listSummaries')) as {
    summaries: { projectId: string; coordinatorThreadId: string }[]
  }
  return summaries.find(({ projectId }) => projectId === hubId)?.coordinatorThreadId ?? ''
}

test('an agent that is told to rest while its chat is open is not set to work by what waits there', async () => {
  for (const [projectId, id] of [
    ['tarnbot-ada', 'tarnbot:tarnbot-ada'],
    ['hub-season', await coordinatorOf('hub-season')],
  ] as const) {
    chat = id
    const leave = workspace().watch(chat)
    await clock.advance(2000)
    for (const [rest, back] of [
      ['pause', 'resume'],
      ['archive', 'unarchive'],
    ] as const) {
      const next = `${projectId} after ${rest}`
      await say('slowly')
      await clock.advance(300)
      phone.outgoing.queue.enqueue(chat, next)
      void desktop.request(`projectAgent.${rest}`, { projectId, requestId: next })
      await clock.advance(60_000)
      expect([next, await countOf(next)]).toEqual([next, 0])
      void desktop.request(`projectAgent.${back}`, { projectId, requestId: `${next} back` })
      await clock.advance(60_000)
      expect([next, await countOf(next)]).toEqual([next, 1])
    }
    leave()
  }
})

test('an agent that is told to rest while it does what waited is not set to work by the next message', async () => {
  chat = await coordinatorOf('hub-season')
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'slowly, too')
  phone.outgoing.queue.enqueue(chat, 'and deploy')
  while ((await countOf('slowly, too')) === 0) await clock.advance(300)
  void desktop.request('projectAgent.pause', { projectId: 'hub-season', requestId: 'pause' })
  await clock.advance(60_000)
  expect(await countOf('and deploy')).toBe(0)
})

test('an agent that is told to rest while the phone reads its lists is not set to work by what waits', async () => {
  chat = await coordinatorOf('hub-season')
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'and deploy')
  await desktop.injectFault('projectAgent.listSummaries', { kind: 'late', ms: 3000 }, 1)
  // Begins before the pause, and ends after it.
  void phone.now.command('projectHubs.restIn', { conversationId: chat, since: 0 })
  await clock.advance(100)
  void desktop.request('projectAgent.pause', { projectId: 'hub-season', requestId: 'pause' })
  await clock.advance(60_000)
  expect(await countOf('and deploy')).toBe(0)
})

test('whoever writes on to an agent that was told to rest meanwhile gets all done that waits there', async () => {
  chat = await coordinatorOf('hub-season')
  await say('slowly')
  await clock.advance(300)
  for (const text of ['first', 'second']) phone.outgoing.queue.enqueue(chat, text)
  void desktop.request('projectAgent.pause', { projectId: 'hub-season', requestId: 'pause' })
  await clock.advance(60_000)
  expect(await countOf('first')).toBe(0)
  phone.outgoing.queue.enqueue(chat, 'last')
  await clock.advance(120_000)
  expect(await Promise.all(['first', 'second', 'last'].map(countOf))).toEqual([1, 1, 1])
})

test('what waits after a failure stays when agents are told to rest, though its user had written on in a tunnel', async () => {
  const pause = (projectId: string) => async () =>
    void desktop.request('projectAgent.pause', { projectId, requestId: projectId })
  for (const [id, isOpen, rest] of [
    [chat, false, async () => setLastEmergencyStopAt(clock.now())],
    [await coordinatorOf('hub-season'), false, pause('hub-season')],
    ['tarnbot:tarnbot-ada', true, pause('tarnbot-ada')],
  ] as const) {
    chat = id
    if (isOpen) workspace().watch(chat)
    await say('Please fail')
    phone.outgoing.queue.enqueue(chat, 'next')
    await clock.advance(10_000)
    const writeOn = () => {
      phone.outgoing.queue.enqueue(chat, 'go on')
      return clock.advance(1000)
    }
    await whileOffline(writeOn, rest)
    expect([id, phone.outgoing.queue.messages.ofChat(id).length]).toEqual([id, 2])
    setLastEmergencyStopAt(0)
  }
})

test('what was written in a tunnel before an emergency stop there begins no work, and is offered again, unless its user wrote on', async () => {
  const id = chat
  await whileOffline(async () => {
    await say('and deploy')
    await say('begin', { conversationId: 'new', start: { projectId: null, choice: {} } })
    chat = 'tarnbot:tarnbot-ada'
    await say('hello')
    await clock.advance(1000)
    setLastEmergencyStopAt(clock.now())
    await clock.advance(1000)
    await say('and good night')
  })
  setLastEmergencyStopAt(0)
  const texts = ['and deploy', 'begin', 'hello', 'and good night']
  expect(await Promise.all(texts.map(countOf))).toEqual([0, 0, 1, 1])
  expect([draft(id), draft()]).toEqual(['and deploy', 'begin'])
  expect(getActiveDialog()?.message).toContain('wasn’t sent because you tapped “Emergency stop”')
})

test('a new chat that an emergency stop kept from beginning is named, as its user may look at another one by then', async () => {
  await whileOffline(async () => {
    await say('Read the log\nand the almanac', {
      conversationId: 'new',
      start: { projectId: null, choice: {} },
    })
    await clock.advance(1000)
    setLastEmergencyStopAt(clock.now())
  })
  setLastEmergencyStopAt(0)
  expect(getActiveDialog()?.title).toBe('Couldn’t send to “Read the log”')
})

test('what was written in a tunnel before its agent was told to rest begins no work, and is offered again', async () => {
  for (const [projectId, id] of [
    ['tarnbot-ada', 'tarnbot:tarnbot-ada'],
    ['hub-season', await coordinatorOf('hub-season')],
  ] as const) {
    chat = id
    await whileOffline(
      () => say(`to ${id}`).then(() => clock.advance(3000)),
      async () => void desktop.request('projectAgent.pause', { projectId, requestId: id }),
    )
    expect([await countOf(`to ${id}`), draft(id)]).toEqual([0, `to ${id}`])
    expect(getActiveDialog()?.message).toContain('the agent was paused')
    clearDialogs()
  }
})

test('what was on its way when everything was stopped sets no agent to work later, and what had arrived is not offered again', async () => {
  const free = workspace().sessions.filter(({ busy }) => !busy)
  const chats = [free[0]?.id ?? '', free[1]?.id ?? '', 'tarnbot:tarnbot-ada']
  for (const [kind, times] of [
    ['unheard', 0],
    ['unanswered', 1],
  ] as const)
    for (const id of chats) {
      chat = id
      const text = `${kind} in ${id}`
      await desktop.injectFault('orchestration.dispatchCommand', { kind }, 1)
      void say(text)
      await clock.advance(100)
      await whileOffline(async () => setLastEmergencyStopAt(clock.now()))
      expect([text, await countOf(text), draft(id)]).toEqual([text, times, times ? '' : text])
      setLastEmergencyStopAt(0)
      phone.outgoing.drafts.clearDraft(draftKey(computerFingerprintOfScope(currentPairingScope()), id))
    }
})

test('all that is written to an agent after it was told to rest is done', async () => {
  const season = await coordinatorOf('hub-season')
  for (const [rest, projectId, id] of [
    ['pause', 'tarnbot-ada', 'tarnbot:tarnbot-ada'],
    ['pause', 'hub-season', season],
    ['archive', 'hub-season', season],
  ] as const) {
    chat = id
    const next = `${projectId}, go on after ${rest}`
    void desktop.request(`projectAgent.${rest}`, { projectId, requestId: next })
    await clock.advance(10_000)
    await say('slowly')
    await clock.advance(300)
    phone.outgoing.queue.enqueue(chat, next)
    await clock.advance(120_000)
    expect([next, await countOf(next)]).toEqual([next, 1])
  }
})

test('whoever writes on to the coordinator of an archived project gets all done that waits there', async () => {
  chat = await coordinatorOf('hub-season')
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'first')
  const archive = async () =>
    void desktop.request('projectAgent.archive', { projectId: 'hub-season', requestId: 'archive' })
  await whileOffline(() => clock.advance(5000), archive)
  expect(await countOf('first')).toBe(0)
  phone.outgoing.queue.enqueue(chat, 'last')
  await clock.advance(120_000)
  expect(await Promise.all(['first', 'last'].map(countOf))).toEqual([1, 1])
})

test('what comes too late for a chat is offered again, by the name of the chat', async () => {
  for (const [type, end] of [
    ['thread.archive', 'archived'],
    ['thread.delete', 'deleted'],
  ] as const) {
    const { id = '', title } = workspace().sessions.find(({ busy }) => !busy) ?? {}
    chat = id
    const late = async () => {
      await say(end)
      await clock.advance(1000)
    }
    await whileOffline(late, () => removeAtComputer(type))
    expect([await countOf(end), draft()]).toEqual([0, end])
    expect(getActiveDialog()?.title).toBe(`“${title}” was ${end}`)
    clearDialogs()
    phone.outgoing.drafts.clearDraft(draftKey(computerFingerprintOfScope(currentPairingScope())))
  }
})

test('what comes too late for the coordinator of an archived project is offered again, too', async () => {
  chat = await coordinatorOf('hub-season')
  const late = async () => {
    await say('the ferry')
    await clock.advance(1000)
  }
  await whileOffline(
    late,
    async () =>
      void desktop.request('projectAgent.archive', {
        projectId: 'hub-season',
        requestId: 'archived meanwhile',
      }),
  )
  expect([await countOf('the ferry'), draft()]).toEqual([0, 'the ferry'])
  expect(getActiveDialog()?.title).toBe('“Ready for the season” was archived')
})

test('a message that took a while is sent without reading its whole chat again', async () => {
  // Reading takes longer than any message waits.
  await desktop.injectFault('orchestration.getThreadDetailSnapshot', { kind: 'late', ms: 600_000 }, 100)
  void say('written before', { createdAt: clock.now() - 60_000 })
  await clock.advance(1000)
  expect(await countOf('written before')).toBe(1)
  await whileOffline(() => say('written in a tunnel').then(() => clock.advance(5000)))
  expect(await countOf('written in a tunnel')).toBe(1)
})

test('what had arrived before its chat was archived is not offered again', async () => {
  await desktop.injectFault('orchestration.dispatchCommand', { kind: 'late', ms: 60_000 }, 1)
  const saying = say('there')
  await clock.advance(300)
  expect(await countOf('there')).toBe(1)
  await whileOffline(
    () => clock.advance(0),
    () => removeAtComputer('thread.archive'),
  )
  await saying
  expect([await countOf('there'), draft(), getActiveDialog()]).toEqual([1, '', null])
})

test('whoever deletes a chat deletes what was written in it, also when it has not begun', async () => {
  phone.outgoing.drafts.writeDraft(
    draftKey(computerFingerprintOfScope(currentPairingScope()), chat),
    'half a sent',
  )
  const deleting = workspace().deleteSession(rowOf(chat))
  await clock.advance(10_000)
  await deleting
  expect([draft(), draft(chat), getActiveDialog()]).toEqual(['', '', null])

  chat = 'new'
  await whileOffline(async () => {
    await say('begin', { start: { projectId: null, choice: {} } })
    expect(workspace().sessions[0]?.title).toBe('begin')
    await workspace().deleteSession(rowOf(chat))
  })
  expect(workspace().sessions.some(({ title }) => title === 'begin')).toBe(false)
  expect([await countOf('begin'), draft(), getActiveDialog()]).toEqual([0, '', null])
})

test('a chat that is archived before it has begun does not begin, and its words are where new chats are written', async () => {
  chat = 'new'
  await whileOffline(async () => {
    await say('begin', { start: { projectId: null, choice: {} } })
    await say('and go on')
    await workspace().archiveSession(chat)
    expect(workspace().sessions.some(({ title }) => title === 'begin')).toBe(false)
  })
  expect([await countOf('begin'), draft(), getActiveDialog()]).toEqual([0, 'begin\n\nand go on', null])
})

test('a chat in which somebody has begun to write goes at the second tap, also from a list that is older', async () => {
  const atComputer = (type: string, more: object) =>
    desktop.request('orchestration.dispatchCommand', { type, threadId: 'empty', commandId: type, ...more })
  const { modelSelection, projectId } = (await desktop.thread(chat))!
  await atComputer('thread.create', { projectId, title: 'Empty', modelSelection })
  await clock.advance(1000)
  const shown = rowOf('empty')
  const remove = async () => {
    const failure = workspace()
      .deleteSession(shown)
      .then(
        () => null,
        (error: Error) => error.name,
      )
    await clock.advance(30_000)
    return failure
  }
  const message = { messageId: 'first', role: 'user', text: 'Keep this!', attachments: [] }
  await atComputer('thread.turn.start', { message })
  expect(await remove()).toBe('ChangedSince')
  expect(await countOf('Keep this!')).toBe(1)
  expect(await remove()).toBeNull()
  expect(await countOf('Keep this!')).toBe(0)
})

test('what was written to a coordinated project comes back when that is deleted', async () => {
  const { id, hubId, name } = phone.now.catalog.hubChats!.find(({ own }) => own)!
  phone.outgoing.drafts.writeDraft(
    draftKey(computerFingerprintOfScope(currentPairingScope()), id),
    'Mind the pier',
  )
  // The lists change, and the phone looks where words are.
  await say('hello')
  await clock.advance(60_000)
  expect(draft(id)).toBe('Mind the pier')
  await desktop.request('projectAgent.delete', { projectId: hubId, confirmName: name, requestId: 'deleted' })
  await clock.advance(60_000)
  expect([draft(id), draft()]).toEqual(['', 'Mind the pier'])
})

test('a chat that is deleted while its copy of the project is made is gone as soon as it is there', async () => {
  await desktop.injectFault('git.createDetachedWorktree', { kind: 'held', ms: 20_000 }, 1)
  const projectId = workspace().projects[0]?.id ?? ''
  chat = 'new'
  void say('begin', { start: { projectId, choice: { workspaceMode: 'worktree' } } })
  await clock.advance(500)
  const deleting = workspace().deleteSession(rowOf(chat))
  await clock.advance(30_000)
  // Git answers in its own time, not in the test's.
  await vi.waitFor(async () => {
    await clock.advance(1000)
    expect(phone.outgoing.chatsBeingDeleted.size).toBe(0)
  }, 20_000)
  await deleting
  expect([await countOf('begin'), workspace().sessions.some(({ id }) => id === chat)]).toEqual([0, false])
})
