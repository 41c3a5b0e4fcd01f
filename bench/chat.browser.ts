// The main job in a browser slowed like a phone: opening a chat, sending in it, reading the answer as it comes.
import { chromium, type Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { WebSocket } from 'ws'
import { findBrowser } from '../scripts/browser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { report } from './report.ts'
import { opening, slowPhone, whenReadable } from './slowPhone.ts'

const FRAME_MS = 1000 / 60
const ROUNDS = 7
/** Single frames are counted: the middle of a few would be one of two neighbours by chance. */
const MESSAGES = 19

/** Frames from the moment in which the page hears of a touch on "Send" to the first one that shows the message. */
async function sending(page: Page, text: string): Promise<number> {
  await page.locator('#composer-input').fill(text)
  const shown = page.evaluate(
    wanted =>
      whenReadable(
        wanted,
        () =>
          new Promise(touched =>
            // Before it hears of it, the test runner has looked at the touch.
            addEventListener('pointerdown', () => touched(performance.now()), { capture: true, once: true }),
          ),
      ),
    text,
  )
  const button = await page.getByRole('button', { name: 'Send', exact: true }).boundingBox()
  if (!button) throw new Error('Nothing can be sent')
  // The last letter has been drawn when a thumb arrives, and the thumb stays longer than a few frames.
  await page.waitForTimeout(300)
  const finger = await page.context().newCDPSession(page)
  const touchPoints = [{ x: button.x + button.width / 2, y: button.y + button.height / 2 }]
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints })
  const frames = (await shown) / FRAME_MS
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await finger.detach()
  return frames
}

interface Words {
  at: number
  /** Without white space. */
  text: string
}

/** Every whole word of a streaming reply, at the moment in which the desktop lets go of it. */
function wordsLeaving(): Words[] {
  const left: Words[] = []
  const { send } = WebSocket.prototype
  const piece =
    /"thread.message-sent","payload":{"messageId":"[^"]*","role":"assistant","text":("(?:[^"\\]|\\.)*")/g
  let reply = ''
  WebSocket.prototype.send = function (this: WebSocket, ...sent: Parameters<typeof send>) {
    for (const [, text = ''] of String(sent[0]).matchAll(piece)) {
      reply += JSON.parse(text)
      left.push({ at: Date.now(), text: reply.replace(/\S+$/, '').replace(/[\s#]/g, '') })
    }
    return send.apply(this, sent)
  } as typeof send
  return left
}

/** Milliseconds from the desktop to the screen, for each word that arrives within some seconds. */
async function streaming(page: Page): Promise<number[]> {
  const left = wordsLeaving()
  await page.locator('#composer-input').fill('Tell it slowly')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  const seen = await page.evaluate(
    () =>
      new Promise<Words[]>(done => {
        const frames: Words[] = []
        const look = () => {
          const text = (document.body.textContent ?? '').replace(/\s/g, '')
          if (text !== frames.at(-1)?.text) frames.push({ at: Date.now(), text })
          requestAnimationFrame(look)
        }
        look()
        setTimeout(() => done(frames), 8000)
      }),
  )
  return left.flatMap(({ at, text }) => {
    const frame = text && seen.find(each => each.text.includes(text))
    return frame ? frame.at - at : []
  })
}

export default async function measureChat(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const page = await slowPhone(browser, await desktop.newPairingLink())
  // Both have been shown once when the rounds begin.
  await opening(page, '/project/project-logbook/session/thread-nights', 'Night 200 brought')
  await page.waitForTimeout(500)
  const opened: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const empty = await opening(page, '/', 'What should we build?')
    const chat = await opening(page, '/project/project-logbook/session/thread-nights', 'Night 200 brought')
    opened.push(chat / empty)
    await page.waitForTimeout(500)
  }
  const sent: number[] = []
  for (let round = 0; round < MESSAGES; round++) {
    sent.push(await sending(page, `Good evening ${round}`))
    await page.getByText(`You said: “Good evening ${round}”`).waitFor()
    await page.getByRole('button', { name: 'Stop', exact: true }).waitFor({ state: 'detached' })
  }
  const streamed = await streaming(page)
  await browser.close()
  await desktop.close()
  const held = [
    report('a chat of 200 turns is read, against an empty one', opened, 1.5),
    report('the own message after send, in frames', sent, 2),
    report('a streamed word from the desktop to the screen, in ms', streamed, 100),
  ]
  return held.every(Boolean)
}
