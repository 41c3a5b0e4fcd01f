// The chat with a Tarnbot in a browser that is slowed like a phone: it opens like any other, and what is said there goes
// out before anything is asked.
import { chromium, type Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/browser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { report } from './report.ts'
import { opening, slowPhone } from './slowPhone.ts'

const TURNS = 200
const ROUNDS = 15
const MESSAGES = 5
const LAST = `Night ${TURNS} brought`

export default async function measureTarnbots(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const chat = await desktop.thread(await desktop.addHistory(TURNS))
  await desktop.addHistory(TURNS, { tarnbotId: 'tarnbot-ada' })
  const ordinary = `/project/${chat?.projectId}/session/${chat?.id}`
  const page = await slowPhone(browser, await desktop.newPairingLink())
  const open = async (address: string) => {
    const ms = await opening(page, address, LAST)
    await page.waitForTimeout(500)
    await opening(page, '/', 'What should we build?')
    await page.waitForTimeout(500)
    return ms
  }
  const opened: number[] = []
  for (let round = -1; round < ROUNDS; round++) {
    // Neither is always the one that comes after the other.
    const pair = round % 2 ? [ordinary, '/tarnbot/tarnbot-ada'] : ['/tarnbot/tarnbot-ada', ordinary]
    const times = new Map<string, number>()
    for (const address of pair) times.set(address, await open(address))
    if (round >= 0) opened.push(times.get('/tarnbot/tarnbot-ada')! / times.get(ordinary)!)
  }

  await opening(page, '/tarnbot/tarnbot-ada', LAST)
  const asked: string[] = []
  for (let round = 0; round < MESSAGES; round++) {
    // Long enough for everything that the phone holds for a moment only.
    await page.waitForTimeout(4000)
    asked.push(...(await requestsBefore(page, `Good evening ${round}`)))
    await page.getByRole('button', { name: 'Stop', exact: true }).waitFor({ state: 'detached' })
  }
  await browser.close()
  await desktop.close()
  const held = [
    report(`the chat of ${TURNS} turns with a Tarnbot is read, against an ordinary one`, opened, 1.1),
    report('requests between the tap on "Send" and the message', [asked.length], 0),
  ]
  if (asked.length > 0) console.log(asked.join(', '))
  return held.every(Boolean)
}

/** Asked every few seconds, whatever the user does. */
const POLL = 'tarnbotRoom.list'

/** What the page asks the desktop from the tap on, until the message goes out. */
async function requestsBefore(page: Page, text: string): Promise<string[]> {
  await page.locator('#composer-input').fill(text)
  await page.waitForTimeout(300)
  const before = page.evaluate(
    ([words = '', poll = '']) =>
      new Promise<string[]>(done => {
        const { send } = WebSocket.prototype
        let tapped = false
        const asked: string[] = []
        addEventListener('pointerdown', () => (tapped = true), { capture: true, once: true })
        WebSocket.prototype.send = function (this: WebSocket, ...frame: Parameters<typeof send>) {
          const said = String(frame[0])
          const [, tag = ''] = /"_tag":"Request","id":"[^"]*","tag":"([^"]*)"/.exec(said) ?? []
          if (said.includes(words)) {
            WebSocket.prototype.send = send
            done(asked)
          } else if (tapped && tag && tag !== poll) asked.push(tag)
          return send.apply(this, frame)
        }
      }),
    [text, POLL],
  )
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  return before
}
