/*
 * Tests the chat tool methods against a scripted computer. A test sets the response for a request
 * tag, calls the method by name through the adapter, and then checks the result, the last payload
 * sent or the cached guest shares. Those shares change through pushed stream values as well as
 * through responses, so the order of the two matters. A new computer before each test keeps
 * responses and shares from carrying over.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { connectionLostError } from '../link/requestErrors'
import type { DesktopProject } from '../live/projectAndThreadRecords'
import { settle } from '../testing/manualClock'
import { sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { chatToolsModule } from './chatToolMethods'

const SHARES = 'guestShare.subscribe'
const RECAP = 'server.generateThreadRecap'
let computer: ScriptedComputer
const callMethod = (name: string, params: object) => computer.adapter.request(name, params)
const lastPayload = (tag: string) => computer.link.requests.findLast(request => request.tag === tag)?.payload

beforeEach(() => {
  computer = new ScriptedComputer([chatToolsModule])
  const project: DesktopProject = { id: 'p', title: 'P', workspaceRoot: '/work/p', updatedAt: '' }
  const inProject = { projectId: 'p', worktreePath: null }
  computer.setLists(
    [project],
    [
      sampleThread({ id: 'plain', ...inProject }),
      sampleThread({ id: 'apart', ...inProject, worktreePath: '/work/p-apart' }),
    ],
  )
})

// The rows follow the order of preference: a given `cwd`, trimmed, wins over the thread's
// worktree, which wins over the project's root. An unknown or missing thread has neither, so the
// computer's own paths supply the folder.
test.each([
  [{ cwd: ' /here ', threadId: 'apart' }, '/here'],
  [{ threadId: 'apart' }, '/work/p-apart'],
  [{ threadId: 'plain' }, '/work/p'],
  [{ threadId: 'unknown' }, '/home/me'],
  [{}, '/home/me'],
])('a recap of %j runs in the folder %s', async (request, cwd) => {
  computer.link.respond(RECAP, () => ({ recap: 'All went well.' }))
  expect(await callMethod('chat.recap', { material: 'a', ...request })).toEqual({ recap: 'All went well.' })
  expect(lastPayload(RECAP)).toEqual({ cwd, newMaterial: 'a' })
})

test("a recap of a long chat uses the end of the chat, even if the computer's folders can't be read", async () => {
  computer.link.respond(RECAP, () => ({}))
  // Without a thread, only the computer's paths could supply a folder. Their failure is caught, so
  // the recap is still requested, with '.' as the folder.
  computer.link.respond('server.getConfig', () => Promise.reject(new Error('lost')))
  // The material has 21,000 characters, so keeping the last 16,000 drops exactly the 5,000 a's.
  expect(await callMethod('chat.recap', { material: `${'a'.repeat(5000)}${'b'.repeat(16_000)}` })).toEqual({
    recap: '',
  })
  expect(lastPayload(RECAP)).toEqual({ cwd: '.', newMaterial: 'b'.repeat(16_000) })
})

const shownShare = () => computer.adapter.live.guestShares.snapshot().state.get('plain') ?? null

async function createShare() {
  // Not awaited yet, because the method first reads the current shares, and that read needs the
  // snapshot delivered below. An empty snapshot matches `seen: null`, so the request is then sent.
  const response = callMethod('guestShare.create', { threadId: 'plain', seen: null })
  await settle()
  // New subscribers first receive a snapshot of all shares.
  computer.link
    .openStreams(SHARES)
    .at(-1)
    ?.onValues([{ type: 'snapshot', shares: [] }])
  await response
}

test('a new share appears at once, and stays if closing it fails', async () => {
  const onChange = vi.fn()
  computer.adapter.live.guestShares.subscribe(onChange)
  const share = { id: 's', threadId: 'plain', relayStatus: 'online' }
  computer.link.respond('guestShare.create', () => ({ share, inviteUrl: 'https://share.example.com/s' }))
  await createShare()
  // Once for the empty snapshot, and once for the new share.
  expect(onChange).toHaveBeenCalledTimes(2)
  const open = { ...share, inviteUrl: 'https://share.example.com/s' }
  expect(shownShare()).toEqual(open)

  // A snapshot, as after a reconnect, doesn't contain the link.
  computer.link.push(SHARES, { type: 'snapshot', shares: [share] })
  expect(shownShare()).toEqual(open)

  // The removal is applied only after the request succeeds, so a failed close must leave the share
  // and its link in place.
  computer.link.respond('guestShare.close', () => Promise.reject(new Error('lost')))
  await expect(callMethod('guestShare.close', { threadId: 'plain' })).rejects.toThrow('lost')
  expect(shownShare()).toEqual(open)
  computer.link.respond('guestShare.close', () => ({}))
  await callMethod('guestShare.close', { threadId: 'plain' })
  expect(shownShare()).toBeNull()
})

test('says that the link must be created again if the response that contained it was lost', async () => {
  const share = { id: 's', threadId: 'plain', relayStatus: 'online' }
  computer.link.respond('guestShare.create', () => Promise.reject(connectionLostError()))
  const creating = createShare()
  // The phone reads the shares before the request, and again after the lost response.
  await vi.waitFor(() => {
    expect(computer.link.requestCount('guestShare.create')).toBe(1)
    expect(computer.link.openStreams(SHARES)).toHaveLength(1)
  })
  // This snapshot shows that the share exists but has no link, so the method must reject instead
  // of reporting success.
  computer.link.push(SHARES, { type: 'snapshot', shares: [share] })
  await expect(creating).rejects.toThrow('create a new link')
})

test('a share that was closed on the computer before the response arrived is not shown', async () => {
  computer.adapter.live.guestShares.subscribe(() => {})
  const share = { id: 's', threadId: 'plain', relayStatus: 'online' }
  computer.link.respond('guestShare.create', () => {
    // Both changes arrive before the response. Adding the share from the response afterwards would
    // bring back one that is already closed.
    computer.link.push(SHARES, { type: 'upsert', share })
    computer.link.push(SHARES, { type: 'remove', threadId: 'plain', shareId: 's' })
    return { share, inviteUrl: 'https://share.example.com/s' }
  })
  await createShare()
  expect(shownShare()).toBeNull()
})

test('guest messages that arrive while the user resolves another message are kept', async () => {
  const message = (id: string, status = 'pending') => ({ id, text: id, status })
  const share = (...messages: object[]) => ({
    type: 'upsert',
    share: { id: 's', threadId: 'plain', messages },
  })
  computer.adapter.live.guestShares.subscribe(() => {})
  computer.link.push(SHARES, share(message('one')))
  computer.link.respond('guestShare.resolveMessage', () => {
    // The second message arrives while the request is under way. The method reads the cached share
    // only after the response; a copy taken earlier would overwrite this change and lose the
    // message.
    computer.link.push(SHARES, share(message('one'), message('two')))
  })
  await callMethod('guestShare.resolveMessage', {
    threadId: 'plain',
    guestMessageId: 'one',
    decision: 'Send',
  })
  // 'Send' isn't exactly 'send', so the message is dismissed, not posted in the user's name.
  expect(lastPayload('guestShare.resolveMessage')).toMatchObject({ decision: 'dismiss' })
  expect(shownShare()?.messages).toEqual([message('one', 'dismissed'), message('two')])
})
