// "Stop" stops every agent, wherever it works, even if the connection is lost or the user leaves the page.
import type { DemoDesktop } from '@tarn/demo-desktop'
import { type AnyPhone, everywhere } from './everywhere'
import { expect, Phone, test } from './phone'

/** At normal speed, the agents are still working when the test stops them. */
test.use({ speed: 1 })

/**
 * Counts the threads whose session has the status "running". A thread without a session isn't
 * counted. Each call asks the computer anew, so the function can be polled.
 */
const countRunningAgents = async (desktop: DemoDesktop) =>
  (await desktop.threads()).filter(({ session }) => session?.status === 'running').length

/** Sends a message and waits until an agent works on it. With the default text, the agent never finishes. */
async function startAgent(
  phone: AnyPhone,
  desktop: DemoDesktop,
  address: string,
  text = 'Please hang',
): Promise<void> {
  // Read before the message is sent. If it were read later, the new agent could already be
  // included, and the poll would wait for one too many. With one agent already at work, the poll
  // waits for 2.
  const before = await countRunningAgents(desktop)
  await phone.open(address)
  await phone.say(text)
  await expect.poll(() => countRunningAgents(desktop)).toBe(before + 1)
  // The next message is queued only if the phone also knows that the agent is working.
  await phone.sees('Stop')
}

/**
 * Disconnects only the phone, so that the agents continue. `goOffline` would shut down the computer and interrupt them.
 */
async function goOffline({ page }: Phone, desktop: DemoDesktop): Promise<void> {
  // The network goes first. Otherwise the page could connect again as soon as the computer has
  // dropped the connections.
  await page.context().setOffline(true)
  await desktop.dropConnections()
}

test('the emergency stop also stops Tarnbots, and is confirmed only when no agent is working', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const id = await phone.openChat('lamp flicker')
  // Only the path is kept, so that the chat can be opened again after the visit to the Tarnbot.
  const chat = new URL(page.url()).pathname
  await startAgent(phone, desktop, '/tarnbot/tarnbot-ada')
  await phone.open(chat)
  await phone.say('Are there any ferries?')
  // This text shows that the reply has begun. The emergency stop now meets two agents: Ada, who
  // hangs, and the one in this chat.
  await expect(page.getByText('I’m looking for boats to North Isle')).toBeVisible()
  await phone.open(`/remote-screen?mode=browser&threadId=${id}`)
  await phone.tap('Emergency stop')
  await phone.sees('Stopped')
  // Read once, without polling. Polling would also accept a "Stopped" that appears while an agent
  // is still working.
  expect(await countRunningAgents(desktop)).toBe(0)
  await phone.open('/')
  await phone.sees('Ada, No reply')
})

test('a stop without a connection is shown as not confirmed, and is sent after reconnecting, even if the user has left the chat', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const id = await phone.openChat('lamp flicker')
  await startAgent(phone, desktop, new URL(page.url()).pathname)
  await goOffline(phone, desktop)
  // Without `exact`, the name would match any button that contains "stop", in upper or lower case.
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await phone.sees('Stopping…')
  await phone.tap('Back')
  await phone.sees('Stop not confirmed')
  await page.context().setOffline(false)
  // The agent never finishes by itself, and the test doesn't tap "Stop" again. The chat can
  // therefore become idle only through the stop that was tapped offline.
  await desktop.untilIdle(id)
  await expect(page.getByText('Stop not confirmed')).toHaveCount(0)
})

test('a stop without a connection is sent even if the app was closed in between', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const id = await phone.openChat('lamp flicker')
  await startAgent(phone, desktop, new URL(page.url()).pathname)
  await goOffline(phone, desktop)
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await phone.sees('Stopping…')
  // Unloads the app while it is still offline. If the network came back first, the old page could
  // send the stop, and the test would prove nothing about a closed app.
  await page.goto('about:blank')
  await page.context().setOffline(false)
  await phone.open('/')
  await desktop.untilIdle(id)
})

test('a stop without a connection is sent after a reload over HTTP, once the user has paired again', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.pairOverHttp()
  await phone.openDrawer()
  await phone.tap(/lamp flicker/)
  await page.waitForURL(/session/)
  // The ID is the last part of the path: "/session/abc" gives "abc". This needs the wait above,
  // because the address changes only when the chat has opened.
  const id = new URL(page.url()).pathname.split('/').at(-1)!
  // The same count as in `startAgent`, but for the chat that is already open, without loading an
  // address.
  const before = await countRunningAgents(desktop)
  await phone.say('Please hang')
  await expect.poll(() => countRunningAgents(desktop)).toBe(before + 1)
  await goOffline(phone, desktop)
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await phone.sees('Stopping…')
  await page.goto('about:blank')
  await page.context().setOffline(false)
  await phone.pairOverHttp()
  await desktop.untilIdle(id)
})

test('after an emergency stop, a queued message waits until the user sends another one, also after a reload', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const id = await phone.openChat('lamp flicker')
  const chat = new URL(page.url()).pathname
  await startAgent(phone, desktop, chat)
  await phone.say('And then?')
  await phone.open(`/remote-screen?mode=browser&threadId=${id}`)
  await phone.tap('Emergency stop')
  await phone.sees('Stopped')
  await phone.open(chat)
  // Returns the texts of the last two user messages, oldest first. Messages of other roles become
  // empty lists, which `flatMap` removes.
  const lastUserMessages = async () =>
    (await desktop.thread(id))?.messages.flatMap(({ role, text }) => (role === 'user' ? text : [])).slice(-2)
  // Give the queued message enough time to be sent by mistake.
  await page.waitForTimeout(3000)
  expect(await lastUserMessages()).not.toContain('And then?')
  await phone.say('Thanks')
  // The new message goes first and the queued one follows it, so the order differs from the order
  // in which they were written.
  await expect.poll(lastUserMessages, { timeout: 30_000 }).toEqual(['Thanks', 'And then?'])
})

test('after an emergency stop, a queued message in a group chat offers “Send” instead of “Steer”', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const room = '/tarnbot-room/room-watch'
  await phone.wasPaired()
  await startAgent(phone, desktop, room)
  await phone.say('And then?')
  // The button's name contains the message and stays the same, while its visible text changes. The
  // locator searches anew on each use, so it also works after the room is opened again.
  const sendNow = page.getByRole('button', { name: 'Send now: And then?' })
  await expect(sendNow).toHaveText('Steer')
  await phone.open('/remote-screen')
  await phone.tap('Emergency stop')
  await phone.sees('Stopped')
  await phone.open(room)
  await expect(sendNow).toHaveText('Send')
  await sendNow.click()
  await desktop.untilReceived('tarnbotRoom.send', 2)
})

everywhere(
  'an agent that stops slowly causes no warning after an emergency stop, and a task that is started later runs normally',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await startAgent(phone, desktop, '/tarnbot/tarnbot-ada', 'Please rest after 2.5 s')
    await phone.open('/remote-screen')
    await phone.tap('Emergency stop')
    await phone.sees('Stopped')
    expect(await countRunningAgents(desktop)).toBe(0)
    await phone.open('/automations/task-papers')
    await phone.tap('Run now')
    // Gives undefined until a manual run exists, so the poll below simply goes on. Runs with
    // another trigger are ignored.
    const manualRunStatus = async () => {
      const { runs } = (await desktop.request('automation.list')) as {
        runs: { trigger: { type: string }; status: string }[]
      }
      return runs.find(({ trigger }) => trigger.type === 'manual')?.status
    }
    await expect.poll(manualRunStatus).toBe('succeeded')
  },
)

test('the emergency stop also stops messages that another phone has queued, but not those that are sent later', async ({
  phone,
  page,
  desktop,
}) => {
  // A new browser context shares no storage with the first one, so the second phone has a pairing
  // and a queue of its own.
  const context = await page.context().browser()!.newContext()
  const other = new Phone(await context.newPage(), desktop)
  await phone.wasPaired()
  await other.wasPaired()
  await other.openChat('lamp flicker')
  const chat = new URL(other.page.url()).pathname
  // Leaves one hanging agent and one queued message in both places. In the second round
  // `startAgent` begins with a count of 1 and waits for 2.
  for (const address of [chat, '/tarnbot-room/room-watch']) {
    await startAgent(other, desktop, address)
    await other.say('Please hang on')
  }
  await other.open(chat)
  await phone.open('/remote-screen')
  await phone.tap('Emergency stop')
  await phone.sees('Stopped')
  // Give the queued messages enough time to start, and to be stopped.
  await page.waitForTimeout(5000)
  expect(await countRunningAgents(desktop)).toBe(0)
  await startAgent(other, desktop, chat)
  await page.waitForTimeout(3000)
  // Exactly one: the agent started after the stop still runs, and none of the queued messages has
  // started another.
  expect(await countRunningAgents(desktop)).toBe(1)
  await context.close()
})
