/*
 * Runs a real demo desktop with one paired phone and checks which screen requests it accepts, what
 * the user's settings and the emergency stop block, and with which codes the browser stream
 * closes. The tests share both objects, so a changed setting or a stop lasts beyond the test that
 * made it. `desktop.request` acts for the user at the computer and `phone.request` for the phone.
 * Tests that need an agent create a thread, start a turn with a message, and then wait for its
 * effects.
 */
import { randomUUID } from 'node:crypto'
import { SERVER_BROWSER_STREAM_ACK, SERVER_BROWSER_STREAM_PATH } from '@tarn/shared/serverBrowser/protocol'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DemoDesktop } from '../demoDesktop.ts'
import { startDemoDesktop } from '../startDemoDesktop.ts'
import { TestPhone } from '../testing/testPhone.ts'

let desktop: DemoDesktop
let phone: TestPhone
beforeAll(async () => {
  desktop = await startDemoDesktop()
  phone = await TestPhone.pair(desktop)
})
afterAll(() => desktop.close())

const updateComputerUse = (computerUse: object) => desktop.request('server.updateSettings', { computerUse })

// Each row breaks one rule, and `why` is a part of the expected message. In the drag row, `to` is
// missing, which is reported as a place off the screen. `Enter` fails because key names are lower
// case.
test.each<[tag: string, payload: object, why: string]>([
  ['computer.input.click', { x: 1280, y: 10 }, 'no such place'],
  ['computer.input.click', { x: 10.5, y: 10 }, 'no such place'],
  ['computer.input.click', { x: 10, y: 10, clickCount: 3 }, 'clickCount'],
  ['computer.drag', { from: { x: 1, y: 1 } }, 'no such place'],
  ['computer.input.key', { key: 'Enter' }, 'no key'],
  ['computer.input.key', { key: 'a', modifiers: ['fn'] }, 'no modifier'],
  ['computer.typeText', { text: '' }, '1 to 4096'],
  ['computer.getState', { includeScreenshot: true, windowId: 'none' }, 'no longer open'],
  ['computer.setControlEnabled', { threadId: 'none', enabled: false }, 'no such chat'],
])('%s with %j is rejected', async (tag, payload, why) => {
  await expect(phone.request(tag, payload)).rejects.toThrow(why)
})

test("phones can't use what was turned off on the computer", async () => {
  await updateComputerUse({ enabled: false })
  await expect(phone.request('computer.input.click', { x: 1, y: 1 })).rejects.toThrow('turned off')
  // With the screen turned off, this request still succeeds and merely lacks the screenshot,
  // unlike the click above.
  expect((await phone.request('computer.getState', { includeScreenshot: true })).screenshot).toBeUndefined()
  // The screen is turned on again here, so the next rejection can only come from the history
  // setting.
  await updateComputerUse({ enabled: true, history: false })
  await expect(phone.request('computerHistory.listHistory', {})).rejects.toThrow('disabled')
  await updateComputerUse({ history: true })
  const { entries } = await phone.request('computerHistory.listHistory', { limit: 3 })
  expect(entries).toHaveLength(3)
})

test("after an emergency stop, agents can't control the screen, but the user can", async () => {
  // `desktop` is accepted in place of a chat's id.
  await phone.request('computer.setControlEnabled', { threadId: 'desktop', enabled: false })
  await phone.request('computer.input.click', { x: 478, y: 172 })
  const [sample] = await desktop.threads()
  const threadId = randomUUID()
  const command = (type: string, fields: object) =>
    phone.request('orchestration.dispatchCommand', { type, commandId: randomUUID(), threadId, ...fields })
  // The project and the model are borrowed from an existing thread, so that the new one is valid.
  const { projectId, modelSelection } = sample!
  await command('thread.create', { projectId, title: 'Lamp', modelSelection })
  await command('thread.turn.start', {
    message: { messageId: randomUUID(), role: 'user', text: 'Light the lamp', attachments: [] },
  })
  // The answer is written during the turn, so the last message is the agent's only once the thread
  // is idle.
  await desktop.untilIdle(threadId)
  expect((await desktop.thread(threadId))!.messages.at(-1)?.text).toContain('can’t control this computer')
})

test("a viewer needs a valid token, and is disconnected if it sends invalid input or acknowledges a frame that wasn't sent", async () => {
  const [thread] = await desktop.threads()
  const closeCodeOf = async (query: object, ...messages: string[]) => {
    // Replaces the first `http` only, which turns `https` into `wss` as well.
    const address = `${desktop.origin.replace('http', 'ws')}${SERVER_BROWSER_STREAM_PATH}`
    const params = { maxWidth: '960', maxHeight: '720', quality: '65', interactive: 'true', ...query }
    const socket = new WebSocket(`${address}?${new URLSearchParams(params as Record<string, string>)}`)
    socket.onopen = () => {
      for (const text of messages) socket.send(text)
    }
    // Resolves only when the connection closes. If the desktop wrongly kept it open, the test
    // would run into its time limit.
    return new Promise(resolve => {
      socket.onclose = ({ code }) => resolve(code)
    })
  }
  const token = async () => {
    const headers = { authorization: `Bearer ${phone.bearer}` }
    const reply = await fetch(`${desktop.origin}/api/auth/ws-token`, { method: 'POST', headers })
    return (await reply.json()).token
  }
  // Clients report 1006 when a connection ends without a close frame, so a wrong token never gets
  // a proper close. With a valid token, the desktop closes the connection with its own code.
  expect(await closeCodeOf({ threadId: thread!.id, wsToken: 'wrong' })).toBe(1006)
  expect(await closeCodeOf({ threadId: thread!.id, wsToken: await token() })).toBe(4404)

  const threadId = randomUUID()
  const { projectId, modelSelection } = thread!
  const command = (type: string, fields: object) =>
    phone.request('orchestration.dispatchCommand', { type, commandId: randomUUID(), threadId, ...fields })
  await command('thread.create', { projectId, title: 'Ferries', modelSelection })
  await command('thread.turn.start', {
    message: { messageId: randomUUID(), role: 'user', text: 'Look for ferries', attachments: [] },
  })
  // Polls until the turn has recorded two activities, because the stream is opened while the agent
  // is at work.
  while ((await desktop.thread(threadId))!.activities.length < 2)
    await new Promise(soon => setTimeout(soon, 20))
  // The acknowledgement is sent as soon as the socket opens, before a frame has arrived. That is a
  // protocol error (1002), while an unknown message type violates the policy (1008).
  expect(await closeCodeOf({ threadId, wsToken: await token() }, SERVER_BROWSER_STREAM_ACK)).toBe(1002)
  expect(await closeCodeOf({ threadId, wsToken: await token() }, '{"type":"jump"}')).toBe(1008)
  // Ends the turn, which would otherwise go on after the test.
  await command('thread.turn.interrupt', {})
})
