// Someone works at the computer while their phone is offline, reconnecting or still loading. Then they tap on what the
// phone showed last. No text that was written in either place may be lost, unless the phone displayed it, and settings
// that were chosen at the computer must stay. To replay a failure, use the seed from the test's title: SEED=… vitest
// run twoPlaces
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { deliveryStatus } from '@/tarn/link/requestErrors'
import { draftKey } from '@/tarn/outgoing/drafts'
import { INTERRUPTED_TASK_CONTINUATION_PROMPT } from '@/tarn/words/userFacingCopy'
import { isPlainDesktop, seed, startStorm } from './testing/storm'

const ROUNDS = 50
const HUB = 'hub-season'
const GOOD = 'on a good link'
/** How long it takes until phones know of a change made at the computer. A plain desktop reports it a second late. */
const ON_ITS_WAY_MS = 50
const SYNC_DELAY_MS = ON_ITS_WAY_MS + (isPlainDesktop ? 1300 : 0)
const isOwn = ({ role }: { role: string }) => role === 'user'

test(`changes made at the computer stay, whatever the phone showed last (seed ${seed})`, async () => {
  const { random, below, oneOf, clock, desktop, pairedPhone } = await startStorm({ plain: isPlainDesktop })
  const phone = await pairedPhone()
  const workspace = () => phone.workspace.value()
  const { fingerprint } = phone.now.pairing!.desktop
  const faults: string[] = []
  const { modelSelection } = (await desktop.threads())[0]!
  let count = 0
  let chat = ''
  let round = ''
  let goalSeen = ''

  // ---- At the computer

  const dispatchAtComputer = (type: string, more: object = {}) =>
    desktop.request('orchestration.dispatchCommand', {
      type,
      threadId: chat,
      commandId: randomUUID(),
      ...more,
    })
  const write = async (wording: string) => {
    const text = `${wording} ${++count}.`
    await dispatchAtComputer('thread.turn.start', {
      message: { messageId: randomUUID(), role: 'user', text, attachments: [] },
    })
    return text
  }
  const hubNow = async () =>
    ((await desktop.request('projectAgent.getOverview', { projectId: HUB })) as { config: { goal: string } })
      .config
  /** What was changed at the computer since the phone last showed the current state. */
  interface Since {
    texts: string[]
    title?: string
    runtimeMode?: string
    accessAt: number
    accessSyncedAt: number
    goal?: string
    isDeleted?: true
  }
  const nothing = (): Since => ({ texts: [], accessAt: 0, accessSyncedAt: 0 })
  let since = nothing()
  const acts = [
    async () => void since.texts.push(await write('Written at the computer')),
    async () => void since.texts.push(await write('Never mind, leave it')),
    async function rename() {
      since.title = `Named ${++count}`
      await dispatchAtComputer('thread.meta.update', { title: since.title })
    },
    async function changeAccess() {
      const { runtimeMode } = (await desktop.thread(chat))!
      since.runtimeMode = runtimeMode === 'full-access' ? 'approval-required' : 'full-access'
      await dispatchAtComputer('thread.runtime-mode.set', { runtimeMode: since.runtimeMode })
      since.accessAt = clock.now()
      since.accessSyncedAt = since.accessAt + SYNC_DELAY_MS
    },
    async function changeGoal() {
      since.goal = `Goal ${++count}`
      const change = { projectId: HUB, requestId: randomUUID(), goal: since.goal }
      await desktop.request('projectAgent.configure', change)
    },
    async function deleteChat() {
      if (random() < 0.8) return
      since.isDeleted = true
      await dispatchAtComputer('thread.delete')
    },
  ]

  // ---- On the phone

  /** Only messages from the phone contain the access of the chat. */
  const isFromPhone = ({ tag, payload }: { tag: string; payload: Record<string, unknown> }) =>
    payload.threadId === chat && payload.runtimeMode && tag !== 'thread.runtime-mode.set'
  /**
   * What happens to the connection. Each function returns another one that restores it, or null if the phone still
   * receives all changes.
   */
  const connectionEvents: Record<string, () => Promise<(() => Promise<void>) | null>> = {
    [GOOD]: async () => null,
    async 'while its request is lost'() {
      await desktop.injectFault('orchestration.dispatchCommand', { kind: 'unheard' }, 1)
      return null
    },
    async 'while the answer is lost'() {
      await desktop.injectFault('orchestration.dispatchCommand', { kind: 'unanswered' }, 1)
      return null
    },
    async 'in a tunnel'() {
      await desktop.stall()
      return () => desktop.resume()
    },
    async 'while it finds the way back'() {
      await desktop.goOffline()
      return () => desktop.goOnline()
    },
    async 'while it still reads its lists'() {
      await desktop.injectFault('orchestration.subscribeShell', { kind: 'late', ms: 20_000 }, 1)
      await desktop.injectFault('orchestration.subscribeThread', { kind: 'late', ms: below(8000) }, 2)
      await desktop.dropConnections()
      return async () => {}
    },
  }
  const displayedItems = () => phone.workspace.turns(chat).turns.flatMap(({ items }) => items)
  /** The message that the user has sent again. The original may disappear, because the user has seen it. */
  let replaced = ''
  const sendAgain = async (wording?: string) => {
    const last = displayedItems().findLast(item => item.type === 'user')
    if (!last) return
    replaced = last.text
    const text = wording ?? last.text
    const edit = { messageId: last.id, text, seenText: last.text }
    await phone.now.command('session.editAndResend', { conversationId: chat, ...edit })
    return text
  }
  /** What the user can tap. Each function resolves to the text that must exist somewhere afterwards. */
  const taps: Record<string, () => Promise<string | undefined>> = {
    Retry: () => sendAgain(),
    'Edit and resend': () => sendAgain(`Edited ${++count}.`),
    async 'Continue or Retry under a turn'() {
      const outcome = displayedItems().findLast(item => item.type === 'outcome')
      if (!outcome?.retry) return
      const lastShown = phone.workspace.turns(chat).turns.at(-1)?.id
      const retry = { conversationId: chat, turnId: outcome.turnId, lastShown, how: outcome.retry }
      await phone.now.command('session.retry', retry)
      return undefined
    },
    async Send() {
      const text = `Written on the phone ${++count}.`
      phone.outgoing.outbox.submitMessage({ conversationId: chat, text, attachments: [] }).catch(() => {})
      return text
    },
    async 'Fork chat'() {
      const { sessionId } = await phone.now.command('session.fork', { conversationId: chat })
      const [copy, source] = [await desktop.thread(sessionId), await desktop.thread(chat)]
      // A setting that was changed after the copy was made doesn't apply to the copy.
      const isOlder = Date.parse(copy?.createdAt ?? '') < since.accessSyncedAt
      if (copy && source && !isOlder && copy.runtimeMode !== source.runtimeMode)
        faults.push(`${round}: the copy may do "${copy.runtimeMode}", its chat "${source.runtimeMode}"`)
      return undefined
    },
    async 'Delete chat'() {
      const row = workspace().sessions.find(({ id }) => id === chat)
      if (row) await workspace().deleteSession(row)
      return undefined
    },
    async 'Save goal'() {
      const goal = { text: `Goal of the phone ${++count}`, seen: goalSeen }
      await phone.now.command('projectHubs.configure', { hubId: HUB, goal })
      return undefined
    },
  }

  for (let play = 0; play < ROUNDS; play++) {
    chat = randomUUID()
    await dispatchAtComputer('thread.create', {
      projectId: 'project-lighthouse',
      title: 'Two places',
      modelSelection,
    })
    const leave = workspace().watch(chat)
    await write(oneOf(['Good evening', 'Please fail', 'slowly']))
    await clock.advance(below(2) ? 400 : 3000)
    await dispatchAtComputer('thread.turn.interrupt', { requestedBy: 'user' })
    await clock.advance(3000)

    const connectionEvent = oneOf(Object.keys(connectionEvents))
    const tap = oneOf(Object.keys(taps))
    round = `${tap}, ${connectionEvent}`
    since = nothing()
    goalSeen = (await hubNow()).goal
    const restoreConnection = await connectionEvents[connectionEvent]!()
    await clock.advance(below(12_000))
    const before = (await desktop.thread(chat))!
    const isEarly = random() < 0.3
    const work = async () => {
      // This computer accepts no requests while it is away, so reconnect before changing something there.
      if (connectionEvent === 'while it finds the way back') await restoreConnection?.()
      for (let left = 1 + below(2); left > 0 && (await desktop.thread(chat)); left--) await oneOf(acts)()
    }
    if (!isEarly) await work()
    if (!restoreConnection) {
      await clock.advance(3000)
      goalSeen = (await hubNow()).goal
    }
    if (restoreConnection && random() < 0.5) await restoreConnection().then(() => clock.advance(below(3000)))
    const seenTexts = new Set(displayedItems().flatMap(item => (item.type === 'user' ? item.text : [])))
    replaced = ''
    let end = 'open'
    let expectedText: string | undefined
    taps[tap]!().then(
      text => {
        end = 'done'
        expectedText = text
      },
      failure => {
        end = deliveryStatus(failure)
      },
    )
    if (isEarly) await clock.advance(below(500)).then(work)
    await restoreConnection?.()
    const isPending = () => end === 'open' || phone.outgoing.outbox.messages.all().length > 0
    for (let seconds = 0; seconds < 90 && isPending(); seconds++) await clock.advance(1000)
    await desktop.clearFaults()
    await clock.advance(3000)
    leave()

    const after = await desktop.thread(chat)
    const texts = (after?.messages ?? []).filter(isOwn).map(({ text }) => text)
    const times = (text: string) => texts.filter(each => each === text).length
    const unseen = since.texts.filter(text => !seenTexts.has(text))
    if (connectionEvent === GOOD ? end !== 'done' && !since.isDeleted : end === 'open')
      faults.push(`${round}: ended as "${end}"`)
    if (!after && !since.isDeleted && unseen.length > 0) faults.push(`${round}: "${unseen}" went with it`)
    if (after) {
      for (const text of new Set([...before.messages.filter(isOwn).map(({ text }) => text), ...since.texts]))
        if (text !== replaced && times(text) === 0) faults.push(`${round}: "${text}" is gone`)
      const continued = texts.lastIndexOf(INTERRUPTED_TASK_CONTINUATION_PROMPT)
      if (continued > 0 && unseen.includes(texts[continued - 1] ?? ''))
        faults.push(`${round}: went on after "${texts[continued - 1]}"`)
      // The phone couldn't know of a change that was made right before its message arrived.
      const { at = 0 } = (await desktop.receivedRequests()).findLast(isFromPhone) ?? {}
      const isUnsynced = at >= since.accessAt && at < since.accessSyncedAt
      for (const name of isUnsynced ? (['title'] as const) : (['title', 'runtimeMode'] as const))
        if (after[name] !== (since[name] ?? before[name]))
          faults.push(`${round}: "${since[name] ?? before[name]}" is "${after[name]}" again`)
    }
    const { goal } = await hubNow()
    if (since.goal && goal !== since.goal && restoreConnection)
      faults.push(`${round}: "${since.goal}" became "${goal}"`)
    if (expectedText) {
      const drafts = [chat, null].map(id => phone.outgoing.drafts.readDraft(draftKey(fingerprint, id)))
      const places = times(expectedText) + drafts.filter(draft => draft.includes(expectedText ?? '')).length
      const wasThere =
        !after && (await desktop.receivedRequests(expectedText)).some(({ outcome }) => outcome === 'answered')
      if (places !== 1 && !wasThere) faults.push(`${round}: "${expectedText}" is there ${places} times`)
    }
  }
  expect(faults).toEqual([])
  phone.close()
  await desktop.close()
}, 120_000)
