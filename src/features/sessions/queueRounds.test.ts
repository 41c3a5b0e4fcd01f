// Messages that wait behind a turn, on a phone whose user looks elsewhere.
import { expect, test } from 'vitest'
import { startStorm } from './testing/storm'

// Three chats on one simulated clock get a first message and two queued ones each, and the
// desktop's threads, not the phone's queue, show what arrived. Only the first chat is watched. Its
// queue is still held when the loop ends, which the last step builds on by writing there once
// more.
test('a queue goes on wherever the user is, also after a stop, and waits for him after a failure', async () => {
  const { clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  const [open = '', ...closed] = (await desktop.threads()).map(({ id }) => id)
  const { queue } = phone.outgoing
  const workspace = phone.workspace.value()
  const said = async (id: string) => {
    const messages = (await desktop.thread(id))?.messages ?? []
    return messages.flatMap(({ role, text }) => (role === 'user' ? text : [])).slice(-3)
  }
  workspace.watch(open)
  await clock.advance(2000)

  for (const [chat, first, goesOn] of [
    [open, 'usage limit', false],
    [closed[0], 'Please fail', false],
    [closed[1], 'slowly', true],
  ] as const) {
    const id = chat ?? ''
    await phone.outgoing.outbox.submitMessage({ conversationId: id, text: first, attachments: [] })
    queue.enqueue(id, 'next')
    queue.enqueue(id, 'last')
    await clock.advance(1000)
    expect(await said(id)).toContain(first)
    if (goesOn) void workspace.stop(id)
    await clock.advance(120_000)
    // `first` stands on both sides only so that a failed comparison names its chat. The stopped
    // chat must show all three texts in order, the other two must not show "next".
    expect([first, await said(id)]).toEqual([
      first,
      goesOn ? [first, 'next', 'last'] : expect.not.arrayContaining(['next']),
    ])
  }
  // Whoever writes on wants the chat to go on.
  queue.enqueue(open, 'and this')
  await clock.advance(120_000)
  expect(await said(open)).toEqual(['next', 'last', 'and this'])
  phone.close()
  await desktop.close()
}, 60_000)
