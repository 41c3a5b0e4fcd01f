// Benchmarks the chat with a Tarnbot in a browser with a CPU as slow as a phone's. It must open as fast as any other
// chat, and a message must be sent without any requests before it.
import { chromium, type Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'
import { openingTime, openSlowPhone } from './slowPhone.ts'

const TURNS = 200
const ROUNDS = 15
const MESSAGES = 5
const LAST_TEXT = `Night ${TURNS} brought`

export default async function measureTarnbots(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const chat = await desktop.thread(await desktop.addLongChat(TURNS))
  await desktop.addLongChat(TURNS, { tarnbotId: 'tarnbot-ada' })
  const ordinaryChat = `/project/${chat?.projectId}/session/${chat?.id}`
  const page = await openSlowPhone(browser, await desktop.newPairingLink())
  const open = async (address: string) => {
    const ms = await openingTime(page, address, LAST_TEXT)
    await page.waitForTimeout(500)
    await openingTime(page, '/', 'What should we build?')
    await page.waitForTimeout(500)
    return ms
  }
  const openingRatios: number[] = []
  for (let round = -1; round < ROUNDS; round++) {
    // Alternate the order, so that neither chat is always the second one.
    const pair = round % 2 ? [ordinaryChat, '/tarnbot/tarnbot-ada'] : ['/tarnbot/tarnbot-ada', ordinaryChat]
    const times = new Map<string, number>()
    for (const address of pair) times.set(address, await open(address))
    if (round >= 0) openingRatios.push(times.get('/tarnbot/tarnbot-ada')! / times.get(ordinaryChat)!)
  }

  await openingTime(page, '/tarnbot/tarnbot-ada', LAST_TEXT)
  const earlierRequests: string[] = []
  for (let round = 0; round < MESSAGES; round++) {
    // Wait until short-lived caches have expired. They could hide requests that are normally sent before the message.
    await page.waitForTimeout(4000)
    earlierRequests.push(...(await requestsBeforeMessage(page, `Good evening ${round}`)))
    await page.getByRole('button', { name: 'Stop', exact: true }).waitFor({ state: 'detached' })
  }
  await browser.close()
  await desktop.close()
  const results = [
    reportMedian(
      `the chat of ${TURNS} turns with a Tarnbot is read, against an ordinary one`,
      openingRatios,
      1.1,
    ),
    reportMedian('requests between the tap on "Send" and the message', [earlierRequests.length], 0),
  ]
  if (earlierRequests.length > 0) console.log(earlierRequests.join(', '))
  return results.every(Boolean)
}

/** The app sends this request every few seconds, so it doesn't count. */
const POLLED_TAG = 'tarnbotRoom.list'

/** Sends a message, and returns the tags of all requests between the tap on "Send" and the message itself. */
async function requestsBeforeMessage(page: Page, text: string): Promise<string[]> {
  await page.locator('#composer-input').fill(text)
  await page.waitForTimeout(300)
  const before = page.evaluate(
    ([messageText = '', poll = '']) =>
      new Promise<string[]>(done => {
        const { send } = WebSocket.prototype
        let isTapped = false
        const tags: string[] = []
        addEventListener('pointerdown', () => (isTapped = true), { capture: true, once: true })
        WebSocket.prototype.send = function (this: WebSocket, ...frame: Parameters<typeof send>) {
          const content = String(frame[0])
          const [, tag = ''] = /"_tag":"Request","id":"[^"]*","tag":"([^"]*)"/.exec(content) ?? []
          if (content.includes(messageText)) {
            WebSocket.prototype.send = send
            done(tags)
          } else if (isTapped && tag && tag !== poll) tags.push(tag)
          return send.apply(this, frame)
        }
      }),
    [text, POLLED_TAG],
  )
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  return before
}
