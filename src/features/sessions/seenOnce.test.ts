// Checks what users see of their own messages until the computer has them: each message exactly once at any time,
// whatever happens to the connection and whoever else writes. To replay a failure, use the seed from the test's title:
// SEED=… vitest run seenOnce
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { outboxTurns } from '@/tarn/outgoing/outboxTurns'
import { estimateComputerTime, resetClockOffset, updateClockOffset } from '@/ui/time/computerClock'
import { isPlainDesktop, seed, startStorm } from './testing/storm'

const MESSAGES = 60

test(`a message is displayed exactly once from the moment it is sent (seed ${seed})`, async () => {
  const { random, below, clock, desktop, pairedPhone } = await startStorm({ plain: isPlainDesktop })
  const phone = await pairedPhone()
  // The chat must be watched before anything is sent, since the check reads its turns from the
  // phone's workspace.
  const conversationId = (await desktop.threads())[0]?.id ?? ''
  phone.workspace.value().watch(conversationId)
  await clock.advance(1000)

  const { outbox } = phone.outgoing
  const sentTexts = new Set<string>()
  // Wrong counts are collected instead of thrown, because most checks run in a `setImmediate`
  // callback, outside the awaited test body. The assertion at the end reports them together.
  const wrongCounts: string[] = []
  // Joins the turns of the workspace with those that `outboxTurns` still adds for the outbox, then
  // counts each sent text by exact equality, so "Message 1" doesn't match "Message 10". A count of
  // 0 means that a message vanished, 2 that it is shown from both sources.
  const checkTexts = () => {
    const { turns } = phone.workspace.turns(conversationId)
    const texts = [...turns, ...outboxTurns(outbox.messages.ofChat(conversationId), turns)].flatMap(
      ({ items }) => items.flatMap(item => (item.type === 'user' ? item.text : [])),
    )
    for (const text of sentTexts) {
      const times = texts.filter(each => each === text).length
      if (times !== 1) wrongCounts.push(`${text}: ${times} times`)
    }
  }
  // Check after all simultaneous changes, because screens also render only then.
  let isCheckScheduled = false
  // Many changes in one go lead to a single check. The flag is cleared before the check, so a
  // change that comes later schedules a new one.
  const scheduleCheck = () => {
    if (isCheckScheduled) return
    isCheckScheduled = true
    setImmediate(() => {
      isCheckScheduled = false
      checkTexts()
    })
  }
  // A message passes from the outbox to the workspace's turns, so a change on either side can make
  // the count wrong.
  phone.workspace.subscribe(scheduleCheck)
  outbox.messages.subscribe(scheduleCheck)

  await desktop.startRandomFaults({ seed: below(1e9), oneIn: 8, upToMs: 3000 })
  for (let count = 0; count < MESSAGES; count++) {
    // One number picks the disturbance: 0.05 drops the connections, 0.15 puts the phone in the
    // background, 0.25 writes from the computer, and from 0.3 on nothing extra happens. The phone
    // sends its own message in every pass.
    const event = random()
    if (event < 0.1) await desktop.dropConnections()
    else if (event < 0.2) {
      phone.setAppState('background')
      // Not awaited, so the loop goes on sending while the app is in the background.
      clock.after(below(15_000), () => phone.setAppState('active'))
    } else if (event < 0.3) {
      // These texts are not added to `sentTexts`: they only compete with the phone's messages.
      const message = {
        messageId: randomUUID(),
        role: 'user',
        text: `At the computer ${count}`,
        attachments: [],
      }
      const turn = { type: 'thread.turn.start', commandId: randomUUID(), threadId: conversationId, message }
      await desktop.request('orchestration.dispatchCommand', turn)
    }
    const text = `Message ${count}`
    // Added before the submission, so that a check which the submission triggers already expects
    // the text. A rejected submission takes it out again.
    sentTexts.add(text)
    outbox.submitMessage({ conversationId, text, attachments: [] }).catch(() => sentTexts.delete(text))
    // About 40% of the pauses are shorter than 60 ms, so that messages overlap. The others last up
    // to 4 seconds.
    await clock.advance(below(random() < 0.4 ? 60 : 4000))
  }
  await desktop.clearFaults()
  await clock.advance(60_000)
  // Subscriptions only check after a change, so the settled state gets a check of its own.
  checkTexts()
  expect(wrongCounts).toEqual([])
  // Rejected messages leave the set. Without this minimum of 31 out of 60, the test could pass
  // with hardly anything checked.
  expect(sentTexts.size).toBeGreaterThan(MESSAGES / 2)
  phone.close()
  await desktop.close()
}, 60_000)

test('a message that has arrived stays on screen while its chat loads slowly after a lost connection', async () => {
  const { clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  const conversationId = (await desktop.threads())[0]?.id ?? ''
  phone.workspace.value().watch(conversationId)
  await clock.advance(1000)
  const { outbox } = phone.outgoing
  const displayedTurns = () => {
    const { turns } = phone.workspace.turns(conversationId)
    return turns.filter(({ items }) => items.some(item => item.type === 'user' && item.text === 'Is it lit?'))
  }

  // Set before the connections drop, so that it meets the renewed subscription. The test spends 3
  // + 10 seconds before its first assertions, less than the delay of 30.
  await desktop.injectFault('orchestration.subscribeThread', { kind: 'late', ms: 30_000 })
  await desktop.dropConnections()
  await clock.advance(3000)
  await outbox.submitMessage({ conversationId, text: 'Is it lit?', attachments: [] })
  await clock.advance(10_000)
  // The outbox no longer holds the message, so the turn found next can only come from the
  // workspace.
  expect(outbox.messages.ofChat(conversationId)).toEqual([])
  expect(displayedTurns()).toHaveLength(1)
  // The computer sends no more updates for a deleted chat.
  const deletion = { type: 'thread.delete', commandId: randomUUID(), threadId: conversationId }
  await desktop.request('orchestration.dispatchCommand', deletion)
  await clock.advance(10_000)
  expect(displayedTurns()).toHaveLength(0)
  phone.close()
  await desktop.close()
})

test('work that began during a lost connection does not make the phone believe that its clock is wrong', async () => {
  const { clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  // An idle chat, so that being busy later can only come from the turn started here.
  const threadId = phone.workspace.value().sessions.find(({ busy }) => !busy)?.id ?? ''
  phone.workspace.value().watch(threadId)
  await clock.advance(1000)
  const sayAtComputer = (text: string) => {
    const message = { messageId: randomUUID(), role: 'user', text, attachments: [] }
    const turn = { type: 'thread.turn.start', commandId: randomUUID(), threadId, message }
    return desktop.request('orchestration.dispatchCommand', turn)
  }
  // The offset is shared between rounds and tests, so each round resets it.
  for (const offlineMs of [300_000, 8000]) {
    resetClockOffset()
    phone.network.goOffline()
    // The phone hears of this turn only after reconnecting. Taken as live, the first round's event
    // would put the estimate about 300,000 ms off.
    await sayAtComputer('stall')
    await clock.advance(offlineMs)
    phone.network.goOnline()
    await clock.advance(60_000)
    expect(phone.workspace.status(threadId).busy).toBe(true)
    expect(estimateComputerTime(clock.now())).toBe(clock.now())
    void phone.workspace.value().stop(threadId)
    await clock.advance(60_000)
  }
  phone.close()
  await desktop.close()
})

test('the phone estimates the time from live work, also in a new chat and after a lost connection', async () => {
  // A plain desktop doesn't report the first events of a new chat as they happen.
  const { clock, desktop, pairedPhone } = await startStorm({ plain: false })
  const phone = await pairedPhone()
  const threadId = phone.workspace.value().sessions.find(({ busy }) => !busy)?.id ?? ''
  // The first round uses an existing chat. The second sends `start` along with a fresh id, which
  // begins a new one.
  for (const newChat of [{}, { start: { projectId: null, choice: {} } }]) {
    const conversationId = 'start' in newChat ? randomUUID() : threadId
    phone.workspace.value().watch(conversationId)
    await clock.advance(1000)
    phone.network.goOffline()
    await clock.advance(20_000)
    phone.network.goOnline()
    await clock.advance(10_000)
    resetClockOffset()
    // A wrong estimate, which the first live event has to correct.
    updateClockOffset(clock.now() - 300_000, clock.now())
    await phone.outgoing.outbox.submitMessage({ conversationId, text: 'run the tests', ...newChat })
    await clock.advance(30_000)
    // Exact equality: the wrong offset of 300,000 ms has to be replaced, not just averaged down.
    expect(estimateComputerTime(clock.now())).toBe(clock.now())
  }
  phone.close()
  await desktop.close()
})
