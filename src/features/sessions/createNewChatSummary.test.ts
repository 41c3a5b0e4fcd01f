/*
 * Checks that changes to a new chat reach the computer if they are made while its first message
 * still waits. Both tests take the computer offline before the message is submitted, change the
 * title or the agent of the waiting chat, and then let the simulated clock run until the message
 * has been sent.
 */
import { expect, test } from 'vitest'
import { startStorm } from './testing/storm'

test('a new chat that is renamed while it waits for the computer starts with its new title', async () => {
  const { desktop, clock, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  const row = () => phone.workspace.value().sessions.find(({ id }) => id === 'new')
  await desktop.goOffline()
  await clock.advance(10_000)
  const start = { projectId: null, choice: {} }
  const message = { conversationId: 'new', text: 'Order bricks', attachments: [], start }
  await phone.outgoing.outbox.submitMessage(message)
  const waiting = row()
  // `choice` has no title yet, so the row shows the first line of the message, which fits within
  // 60 characters.
  expect(waiting?.title).toBe('Order bricks')
  if (waiting) await phone.workspace.value().renameSession(waiting, 'The wall')
  expect(row()?.title).toBe('The wall')
  await desktop.goOnline()
  await clock.advance(60_000)
  // `{}` accepts any second message, but there must be exactly two.
  expect(await desktop.thread('new')).toMatchObject({
    title: 'The wall',
    messages: [{ text: 'Order bricks' }, {}],
  })
  expect(row()?.title).toBe('The wall')
  phone.close()
  await desktop.close()
}, 60_000)

test('a new chat that is switched to another agent while it waits does not use the first agent’s account', async () => {
  const { desktop, clock, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  await desktop.goOffline()
  await clock.advance(10_000)
  const choice = { harness: 'claude', model: 'claude-opus-5-5', providerAccountId: 'claudeAgent' }
  const message = { conversationId: 'new', text: 'Order bricks', attachments: [] }
  await phone.outgoing.outbox.submitMessage({ ...message, start: { projectId: null, choice } })
  const [waiting] = phone.outgoing.outbox.messages.ofChat('new')
  // The new settings name no account, so 'claudeAgent' must not be carried over from the queued
  // choice.
  phone.outgoing.outbox.updateNewChatSettings(waiting?.id ?? '', { harness: 'opencode', model: 'default' })
  await desktop.goOnline()
  await clock.advance(60_000)
  expect(await desktop.thread('new')).toMatchObject({ modelSelection: { provider: 'opencode' } })
  phone.close()
  await desktop.close()
}, 60_000)
