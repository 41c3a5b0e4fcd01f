// Tests that changes at the computer reach the phone, whatever problems the network has.
import { randomUUID } from 'node:crypto'
import type { Page } from '@playwright/test'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { navigateWithoutReload } from './appPaths'
import { expect, type Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

/** Simulates that the user leaves the app or returns to it. */
async function setVisibility(page: Page, visibility: 'visible' | 'hidden'): Promise<void> {
  // The property is defined on the document itself, where it hides the inherited getter. It has to
  // be configurable, because a test that hides the page and shows it again defines it twice.
  // Changing the value notifies nobody, so the event is dispatched by hand afterwards.
  await page.evaluate(state => {
    Object.defineProperty(document, 'visibilityState', { value: state, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }, visibility)
}

test('if Tarn on the computer is too old, the app asks the user to update it', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.pair()
  // The refusal affects only new negotiations, so the connection that pairing opened has to be
  // dropped next. The app then has to negotiate again and gets status 426.
  await desktop.refuse('GET /ws/negotiate', 'Too old.', { status: 426 })
  await desktop.dropConnections()
  await phone.openChat('lamp flicker')
  const updateNotice = page.getByText('Update Tarn on your computer to use this phone app.')
  await expect(updateNotice).toBeVisible()
  await navigateWithoutReload(page, '/computer')
  await phone.tap('View computer screen')
  const sheet = page.getByRole('dialog')
  await expect(sheet.getByText('Update Tarn on your computer to use this phone app.')).toBeVisible()
  // The computer is awake and answers, so advice to wake it would mislead the user. The sheet has
  // to show the specific reason instead.
  await expect(sheet.getByText('Wake your computer')).toBeHidden()
  await sheet.getByRole('button', { name: 'Close' }).first().click()
  await desktop.clearFaults()
  // Counts only visible notices, since a page that stays mounted in the background may still
  // contain one. The long timeout leaves time for the app's next attempt to connect after the
  // faults are cleared.
  await expect(updateNotice.filter({ visible: true })).toHaveCount(0, { timeout: 30_000 * timeoutFactor })
})

/**
 * Sends the message straight to the desktop, without the phone, so the phone can learn about it
 * only through its own connection. Fresh IDs on each call make each message a command of its own.
 */
async function sayAtComputer(desktop: DemoDesktop, threadId: string, text: string): Promise<void> {
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: randomUUID(),
    threadId,
    message: { messageId: randomUUID(), role: 'user', text, attachments: [] },
  })
}

test('a chat continues after a tunnel, a restart of the computer, time in the background and a change of network', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  // Each new socket replaces this function, so a call cuts off the latest connection only. Until
  // the first socket opens, it does nothing.
  let cutOff = () => {}
  let sockets = 0
  await page.routeWebSocket(/\/ws\?/, socket => {
    sockets++
    const computer = socket.connectToServer()
    let dead = false
    // Neither side is told that the connection is gone. Both sockets stay open and messages in
    // both directions vanish, so the app can find out only by checking.
    cutOff = () => {
      dead = true
    }
    socket.onMessage(message => dead || computer.send(message))
    computer.onMessage(message => dead || socket.send(message))
  })
  // The clock and the socket route are set up before the app opens, because they don't take over
  // timers and sockets that already exist.
  await page.clock.install()
  await phone.wasPaired()
  const [thread] = (await desktop.threads()).filter(({ title }) => title.includes('lamp flicker'))
  if (!thread) throw new Error('The desktop has no such chat')
  await phone.open(`/project/${thread.projectId}/session/${thread.id}`)
  await expect(page.getByText('The lamp flickers after sunset.')).toBeVisible()
  // Without a reason to check, the app notices a dead connection only after eight seconds. The shorter timeout proves
  // that the app checks the connection right away.
  const expectMessage = async (text: string) => {
    await sayAtComputer(desktop, thread.id, text)
    await expect(page.getByText(text, { exact: true }).first()).toBeVisible({ timeout: 6000 * timeoutFactor })
  }
  await expectMessage('Before the tunnel')

  // The phone goes offline before its connections are dropped. In the opposite order, it could
  // reconnect at once and never be in the tunnel.
  await page.context().setOffline(true)
  await desktop.dropConnections()
  // Fires all timers of a whole minute, including repeated ones, so that attempts to reconnect
  // fail while the phone is offline. The message afterwards shows that the app hasn't given up or
  // settled into a long wait.
  await page.clock.runFor(60_000)
  await page.context().setOffline(false)
  await expectMessage('Behind the tunnel')

  await desktop.restart()
  await page.clock.runFor(2000)
  await expectMessage('After the restart')

  // The old socket swallows everything after the cut, so the last message can arrive only through
  // a new one. The count at the end confirms that a socket was opened after this point.
  const before = sockets
  await setVisibility(page, 'hidden')
  cutOff()
  // Unlike runFor, fastForward jumps ahead and fires each due timer at most once, much like a
  // device that was asleep. Regular checks therefore don't run 20 seconds' worth of times while
  // the page is hidden.
  await page.clock.fastForward(20_000)
  await setVisibility(page, 'visible')
  await expectMessage('Out of the pocket')
  expect(sockets).toBeGreaterThan(before)
})

test('a page that was never loaded says so without a connection, and loads when the computer is back', async ({
  phone,
  desktop,
}) => {
  // Six pages open at the same time, and each waits ten seconds before it shows the message.
  test.slow()
  const { page } = phone
  await phone.pair()
  // Leave the app. It would otherwise load data that the other pages then find on the phone.
  await page.goto('about:blank')
  const context = page.context()
  // Deletes all saved data except the pairing. Pages still load from the computer, but can't connect to it until
  // `isBack` is set.
  await context.addInitScript(() => {
    // Object.keys returns a finished list, so removing entries during the loop skips none. The
    // script runs in each new document of the context before the page's own code, which therefore
    // never sees the old data.
    for (const key of Object.keys(localStorage)) if (!key.endsWith('.pairing')) localStorage.removeItem(key)
    const { WebSocket } = window
    // The address is chosen anew for each connection. Until isBack is set, attempts go to a local
    // port instead of the computer. Once it is set, the app's next attempt gets through without a
    // reload, which would run this script again and lose the flag.
    window.WebSocket = class extends WebSocket {
      constructor(address: string | URL, protocols?: string | string[]) {
        super('isBack' in window ? address : 'ws://127.0.0.1:9', protocols)
      }
    }
  })
  // Maps each address to a text that the page can show only after its data has arrived.
  const textsByPath: Record<string, string> = {
    '/models?projectId=project-lighthouse': 'Claude Sonnet 5.5',
    '/settings/models': 'Claude Sonnet 5.5',
    '/projects': 'Logbook',
    '/tarnbots': 'Moth',
    '/tarnbot/tarnbot-ada': 'Which errands are open this week?',
    '/tarnbot-profile/tarnbot-ada': 'Memory & notes',
  }
  // The pages are opened in parallel so that their ten-second waits overlap. One after another,
  // the waits alone would take a minute.
  const pages = await Promise.all(
    Object.entries(textsByPath).map(async ([address, text]) => {
      const tab = await context.newPage()
      await tab.goto(desktop.origin + address, { referer: `${desktop.origin}/` })
      return { tab, text, address }
    }),
  )
  for (const { tab, address } of pages)
    await expect(
      tab.getByText('This isn’t available offline yet.').filter({ visible: true }).first(),
      address,
    ).toBeVisible({ timeout: 40_000 })
  // Every page gets its connection back before the first one is checked, so they also load in
  // parallel. The address is passed to expect as the message, which names the page that failed.
  for (const { tab } of pages) await tab.evaluate(() => Object.assign(window, { isBack: true }))
  for (const { tab, text, address } of pages)
    await expect(tab.getByText(text).filter({ visible: true }).first(), address).toBeVisible({
      timeout: 40_000,
    })
})

test('a message that is sent before the code of the chat has loaded is shown right away, and the chat opens afterwards', async ({
  phone,
}) => {
  const { page } = phone
  let releaseCode = () => {}
  // The promise runs its callback immediately, so releaseCode is the real resolver before any
  // request can be held back. The route below keeps each matching request waiting until the test
  // calls it.
  const whenReleased = new Promise<void>(resolve => {
    releaseCode = resolve
  })
  await page.route(/laterPages/, async route => {
    await whenReleased
    await route.continue()
  })
  await phone.pair()
  await phone.say('Hello lamp')
  // While the code is held back, the page has to show progress, the message and a way back. All
  // three are checked before the release, since afterwards the finished chat could satisfy them
  // too.
  await expect(page.getByRole('progressbar').filter({ visible: true })).toBeVisible()
  await phone.sees('Hello lamp')
  await expect(page.getByRole('button', { name: 'Back', exact: true })).toBeVisible()
  releaseCode()
  // The reply shows that the message reached the computer and that the real chat has taken the
  // place of the waiting page.
  await phone.sees(/^You said: /)
})

/**
 * Simulates a network with one megabit per second, in which messages from the computer arrive one after another.
 * `breakWith` closes the connection when the phone next sends a message with this text, and the message is lost.
 * `comeBack` allows new connections.
 */
async function simulateSlowNetwork(page: Page) {
  // The time at which the line has delivered everything sent so far. All sockets share it, as they
  // would share one slow line.
  let freeAt = 0
  let breakAtText: string | null = null
  let isLost = false
  const network = {
    /** Time of the first connection, or of the first one after `comeBack`. */
    connectedAt: 0,
    breakWith(text: string) {
      breakAtText = text
    },
    comeBack() {
      isLost = false
      network.connectedAt = 0
    },
  }
  await page.routeWebSocket(/\/ws\?/, socket => {
    // While the network is lost, new connections are closed at once, so the app keeps failing
    // until comeBack is called.
    if (isLost) return socket.close()
    // Zero means that there was no connection yet, so later connections don't overwrite the time
    // of the first one.
    network.connectedAt ||= Date.now()
    const computer = socket.connectToServer()
    socket.onMessage(message => {
      // Once the text is found, the message isn't forwarded and both ends are closed. The text is
      // forgotten at the same time, so the same message gets through when the phone repeats it
      // after comeBack.
      isLost ||= breakAtText !== null && message.includes(breakAtText)
      if (!isLost) return computer.send(message)
      breakAtText = null
      socket.close()
      computer.close()
    })
    computer.onMessage(message => {
      const now = Date.now()
      // One megabit per second is 125 bytes per millisecond, with one byte counted per character.
      // A message of 2,000,000 characters on a free line takes 16,000 ms. If one of 12,500
      // characters comes right after it, it has to wait and arrives after 16,100 ms.
      freeAt = Math.max(freeAt, now) + message.length / 125
      // The loss is checked again at the time of delivery, so messages that were still under way
      // when the connection broke never arrive.
      setTimeout(() => isLost || socket.send(message), freeAt - now)
    })
  })
  return network
}

/** Opens a chat of two megabytes over a slow network. */
async function openLongChat(phone: Phone, desktop: DemoDesktop) {
  const { page } = phone
  const id = await desktop.addLongChat(900)
  const chat = await desktop.thread(id)
  // Guards the premise of the tests. If the chat became smaller, the slow network would no longer
  // delay anything and they would pass without proving much.
  expect(JSON.stringify(chat).length).toBeGreaterThan(2_000_000)
  // The route has to exist before the phone opens the chat, since only sockets created later go
  // through it.
  const network = await simulateSlowNetwork(page)
  await phone.wasPaired()
  await phone.open(`/project/${chat?.projectId}/session/${id}`)
  await expect(page.getByText('Night 900.')).toBeVisible({ timeout: 60_000 })
  return network
}

test('in a long chat on a slow network, "Retry" works with the first tap, and questions appear right away', async ({
  phone,
  desktop,
  page,
}) => {
  test.slow()
  await openLongChat(phone, desktop)
  for (const tap of [1, 2]) {
    await phone.say('fail')
    const retry = page.getByRole('button', { name: 'Retry', exact: true })
    await expect(retry).toBeVisible()
    const tappedAt = Date.now()
    await retry.click()
    // Each round sends two turns, one for the message and one for the retry. So two are expected
    // after the first round and four after the second. A first tap that was swallowed would leave
    // the count one short.
    await desktop.untilReceived('thread.turn.start', 2 * tap)
    // The limit is far below the roughly 16 seconds that the whole chat needs on this line, so a
    // retry that waits for the chat to load again would fail.
    expect(Date.now() - tappedAt).toBeLessThan(3000 * timeoutFactor)
  }
  await phone.say('deploy')
  const deny = page.getByRole('button', { name: 'Deny', exact: true })
  await expect(deny).toBeVisible({ timeout: 5000 * timeoutFactor })
  await deny.click()
  await expect(page.getByText('All right, nothing was deployed.')).toBeVisible({
    timeout: 5000 * timeoutFactor,
  })
})

test('in a long chat on a slow network, a message that may have been lost is sent again as soon as the connection is back', async ({
  phone,
  desktop,
  page,
}) => {
  test.slow()
  const network = await openLongChat(phone, desktop)
  network.breakWith('Hello harbour')
  await phone.say('Hello harbour')
  // The connection breaks as the message is sent, and for these three seconds each attempt to
  // reconnect is refused.
  await page.waitForTimeout(3000)
  network.comeBack()
  await desktop.untilReceived('Hello harbour')
  // comeBack has reset connectedAt, so the time counts from the first new connection. How long the
  // app waited before it tried to connect doesn't matter here.
  expect(Date.now() - network.connectedAt).toBeLessThan(2000 * timeoutFactor)
  // Sending again must not create a second copy in the chat.
  expect(await desktop.countMessages('Hello harbour')).toBe(1)
})

test.describe('with a plain desktop', () => {
  test.use({ plain: true })

  test('a message whose response was lost appears once, even if the lists update late and the network is slow', async ({
    phone,
    desktop,
    page,
  }) => {
    test.slow()
    await openLongChat(phone, desktop)
    // The computer gets the message but the phone never gets the answer, so the phone can't tell
    // whether it arrived. The count at the end shows that this uncertainty doesn't lead to a
    // duplicate.
    await desktop.injectFault('thread.turn.start', { kind: 'unanswered' })
    await phone.say('Hello lamp')
    await expect(page.getByText(/^You said: “Hello lamp/)).toBeVisible({ timeout: 60_000 })
    expect(await desktop.countMessages('Hello lamp')).toBe(1)
  })
})
