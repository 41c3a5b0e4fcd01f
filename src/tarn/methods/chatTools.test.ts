/*
 * Checks the chat tool methods by the requests they send and by the guest shares left in the
 * cache. The scripted computer plays the other side: its answers are set by request tag, and its
 * pushes are changes that it announces itself. Two tests push from inside the answer function,
 * which places the change between the request and its answer.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { DesktopProject } from '../live/records'
import { settle } from '../testing/manualClock'
import { sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { chatToolsModule } from './chatTools'

const SHARES = 'guestShare.subscribe'
const RECAP = 'server.generateThreadRecap'
let computer: ScriptedComputer
const ask = (name: string, params: object) => computer.adapter.request(name, params)
/**
 * Takes the latest request with the tag, and gives undefined if there was none, so a comparison
 * with an expected payload then fails.
 */
const sent = (tag: string) => computer.link.requests.findLast(request => request.tag === tag)?.payload

beforeEach(() => {
  computer = new ScriptedComputer([chatToolsModule])
  const project: DesktopProject = { id: 'p', title: 'P', workspaceRoot: '/work/p', updatedAt: '' }
  const inProject = { projectId: 'p', worktreePath: null }
  computer.shows(
    [project],
    [
      sampleThread({ id: 'plain', ...inProject }),
      sampleThread({ id: 'apart', ...inProject, worktreePath: '/work/p-apart' }),
    ],
  )
})

// Each row lacks the source that decided the row before it: first the given folder, then the
// worktree, then the project. The last two rows both end at the computer's home folder.
test.each([
  [{ cwd: ' /here ', threadId: 'apart' }, '/here'],
  [{ threadId: 'apart' }, '/work/p-apart'],
  [{ threadId: 'plain' }, '/work/p'],
  [{ threadId: 'unknown' }, '/home/me'],
  [{}, '/home/me'],
])('a recap of %j is written in %s', async (request, cwd) => {
  computer.link.answer(RECAP, () => ({ recap: 'All went well.' }))
  expect(await ask('chat.recap', { material: 'a', ...request })).toEqual({ recap: 'All went well.' })
  expect(sent(RECAP)).toEqual({ cwd, newMaterial: 'a' })
})

test('a recap of a long chat is made from its end, wherever the computer keeps its folders', async () => {
  // An answer without a recap is accepted and read as an empty text.
  computer.link.answer(RECAP, () => ({}))
  computer.link.answer('server.getConfig', () => Promise.reject(new Error('lost')))
  expect(await ask('chat.recap', { material: `${'a'.repeat(5000)}${'b'.repeat(16_000)}` })).toEqual({
    recap: '',
  })
  expect(sent(RECAP)).toEqual({ cwd: '.', newMaterial: 'b'.repeat(16_000) })
})

const shown = () => computer.adapter.live.guestShares.snapshot().state.get('plain') ?? null

async function create() {
  const made = ask('guestShare.create', { threadId: 'plain', seen: null })
  // The stream must be open before the snapshot is delivered. Otherwise `?.` would skip the
  // delivery silently, and the method would still be waiting for the current shares.
  await settle()
  // All of them are told to whoever begins to follow.
  computer.link
    .following(SHARES)
    .at(-1)
    ?.onValues([{ type: 'snapshot', shares: [] }])
  await made
}

test('a share shows at once, and stays when the computer did not end it', async () => {
  const told = vi.fn()
  computer.adapter.live.guestShares.subscribe(told)
  const share = { id: 's', threadId: 'plain', relayStatus: 'online' }
  computer.link.answer('guestShare.create', () => ({ share, inviteUrl: 'https://share.example.com/s' }))
  await create()
  // That there was none, and the new one.
  expect(told).toHaveBeenCalledTimes(2)
  // The answer holds the link beside the share, while the cached share holds both in one object.
  const open = { ...share, inviteUrl: 'https://share.example.com/s' }
  expect(shown()).toEqual(open)

  computer.link.answer('guestShare.close', () => Promise.reject(new Error('lost')))
  await expect(ask('guestShare.close', { threadId: 'plain' })).rejects.toThrow('lost')
  expect(shown()).toEqual(open)
  computer.link.answer('guestShare.close', () => ({}))
  await ask('guestShare.close', { threadId: 'plain' })
  expect(shown()).toBeNull()
})

test('a share that was ended at the computer before its answer came is not shown', async () => {
  computer.adapter.live.guestShares.subscribe(() => {})
  const share = { id: 's', threadId: 'plain', relayStatus: 'online' }
  computer.link.answer('guestShare.create', () => {
    computer.link.push(SHARES, { type: 'upsert', share })
    // By the time the answer is handled, the share has come and gone. Its late copy in the answer
    // must not undo the removal.
    computer.link.push(SHARES, { type: 'remove', threadId: 'plain', shareId: 's' })
    return { share, inviteUrl: 'https://share.example.com/s' }
  })
  await create()
  expect(shown()).toBeNull()
})

test('what a guest wrote while the user decided is kept', async () => {
  const message = (id: string, status = 'pending') => ({ id, text: id, status })
  const share = (...messages: object[]) => ({
    type: 'upsert',
    share: { id: 's', threadId: 'plain', messages },
  })
  computer.adapter.live.guestShares.subscribe(() => {})
  computer.link.push(SHARES, share(message('one')))
  computer.link.answer('guestShare.resolveMessage', () => {
    computer.link.push(SHARES, share(message('one'), message('two')))
  })
  await ask('guestShare.resolveMessage', { threadId: 'plain', guestMessageId: 'one', decision: 'Send' })
  // Only the exact text 'send' posts a message, so the capital letter turns this decision into a
  // dismissal.
  expect(sent('guestShare.resolveMessage')).toMatchObject({ decision: 'dismiss' })
  // The push during the request still had 'one' as pending. The method changes just that message
  // in the current share, so 'two' stays, and stays pending.
  expect(shown()?.messages).toEqual([message('one', 'dismissed'), message('two')])
})
