/*
 * Both tests run the migration by opening a phone on in-memory stores and then read what its
 * outbox, queue and drafts hold. The first test fills a separate earlier store, the second leaves
 * an old settings record in the phone's own store. The phone is offline throughout, so no message
 * leaves the outbox before it is compared.
 */
import { expect, test } from 'vitest'
import { settle } from '../testing/manualClock'
import { createMapStore, FINGERPRINT, OutgoingPhone, SCOPE } from '../testing/outgoingPhone'
import { draftKey } from './drafts'

test('texts that an earlier version stored keep their order after the update, and are moved only once', async () => {
  const message = (id: string) => ({
    owner: SCOPE,
    id,
    conversationId: 'chat',
    text: id,
    attachments: [],
    createdAt: 5,
    state: 'waiting',
  })
  const earlierStore = createMapStore(new Map())
  // Neither list is sorted by id, and all messages share the creation time 5, so only the stored
  // place of each message can bring back this order.
  const lists = { outbox: ['b', 'a', 'c'], queue: ['e', 'd'] }
  for (const [name, ids] of Object.entries(lists))
    earlierStore.set(`tarn.mobile.${name}`, JSON.stringify(ids.map(message)))
  earlierStore.set(draftKey(FINGERPRINT, 'chat'), 'half a')
  // The earlier version was killed between two writes.
  earlierStore.set('tarn.mobile.journal', JSON.stringify([[draftKey(FINGERPRINT, 'chat'), 'half a word']]))
  // The migration doesn't select this key, so it must outlive both rounds.
  earlierStore.set('tarn.mobile.catalog', 'of another room')

  const phone = new OutgoingPhone()
  phone.online = false
  phone.earlierStore = earlierStore
  // The second round finds no text left to move, and must show the same lists without duplicates.
  for (let start = 0; start < 2; start++) {
    phone.open()
    await settle()
    const { outbox, queue, drafts } = phone.outgoing
    expect(outbox.messages.ofCurrentPairing().map(({ id }) => id)).toEqual(lists.outbox)
    expect(queue.messages.ofCurrentPairing().map(({ id }) => id)).toEqual(lists.queue)
    expect(drafts.readDraft(draftKey(FINGERPRINT, 'chat'))).toBe('half a word')
    expect(earlierStore.keys()).toEqual(['tarn.mobile.catalog'])
  }
})

test('settings that were chosen for a new chat after its first message was written survive the update', async () => {
  const phone = new OutgoingPhone()
  phone.online = false
  const choice = { harness: 'claude', model: 'opus', runtimeMode: 'full-access' }
  const start = { projectId: null, choice }
  await phone.outgoing.outbox.submitMessage({ conversationId: 'new', id: 'first', text: 'begin', start })
  // The key ends with the id of the first message. Its access replaces the chosen one, and its
  // title is added.
  phone.texts.set('tarn.mobile.start.first', JSON.stringify({ runtimeMode: 'supervised', title: 'Lamp' }))
  phone.open()
  const [message] = phone.outgoing.outbox.messages.ofCurrentPairing()
  expect(message?.start?.choice).toMatchObject({ ...choice, runtimeMode: 'supervised', title: 'Lamp' })
  expect([...phone.texts.keys()].filter(key => key.includes('.start.'))).toEqual([])
})
