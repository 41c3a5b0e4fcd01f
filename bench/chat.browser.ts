// Benchmarks the most common tasks in a browser with a CPU as slow as a phone's: opening a chat, sending a message, and
// reading the reply while it streams.
import { chromium, type Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { WebSocket } from 'ws'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'
import { openingTime, openSlowPhone, whenReadable } from './slowPhone.ts'

const FRAME_MS = 1000 / 60
const ROUNDS = 7
/**
 * The results are close to whole numbers of frames. With fewer messages, the median could be either of two neighboring
 * numbers by chance.
 */
const MESSAGES = 19

/** Number of frames from the page's first event of a touch on "Send" to the first frame that shows the message. */
async function measureSending(page: Page, text: string): Promise<number> {
  await page.locator('#composer-input').fill(text)
  const displayTime = page.evaluate(
    expectedText =>
      whenReadable(
        expectedText,
        () =>
          new Promise(resolve =>
            // Start the measurement when the event reaches the page, because the browser automation delays it on the
            // way there.
            addEventListener('pointerdown', () => resolve(performance.now()), { capture: true, once: true }),
          ),
      ),
    text,
  )
  const button = await page.getByRole('button', { name: 'Send', exact: true }).boundingBox()
  if (!button) throw new Error('Nothing can be sent')
  // As with a real thumb, the last letter is already visible before the tap, and the message appears while the button
  // is still pressed.
  await page.waitForTimeout(300)
  const cdpSession = await page.context().newCDPSession(page)
  const touchPoints = [{ x: button.x + button.width / 2, y: button.y + button.height / 2 }]
  await cdpSession.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints })
  const frames = (await displayTime) / FRAME_MS
  await cdpSession.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await cdpSession.detach()
  return frames
}

interface TimedText {
  time: number
  /** Without white space. */
  text: string
}

/**
 * Records what the demo desktop has sent of a streaming reply, and when. Each entry contains all complete words so far.
 * The returned array grows with the reply.
 */
function recordSentText(): TimedText[] {
  const sentTexts: TimedText[] = []
  const { send } = WebSocket.prototype
  const textPattern =
    /"thread.message-sent","payload":{"messageId":"[^"]*","role":"assistant","text":("(?:[^"\\]|\\.)*")/g
  let reply = ''
  WebSocket.prototype.send = function (this: WebSocket, ...args: Parameters<typeof send>) {
    for (const [, text = ''] of String(args[0]).matchAll(textPattern)) {
      reply += JSON.parse(text)
      sentTexts.push({ time: Date.now(), text: reply.replace(/\S+$/, '').replace(/[\s#]/g, '') })
    }
    return send.apply(this, args)
  } as typeof send
  return sentTexts
}

/** Streams a reply, and returns for each word the milliseconds from the desktop to the screen. Ends after 8 seconds. */
async function measureStreaming(page: Page): Promise<number[]> {
  const sentTexts = recordSentText()
  await page.locator('#composer-input').fill('Tell it slowly')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  const shownTexts = await page.evaluate(
    () =>
      new Promise<TimedText[]>(done => {
        const frames: TimedText[] = []
        const recordFrame = () => {
          const text = (document.body.textContent ?? '').replace(/\s/g, '')
          if (text !== frames.at(-1)?.text) frames.push({ time: Date.now(), text })
          requestAnimationFrame(recordFrame)
        }
        recordFrame()
        setTimeout(() => done(frames), 8000)
      }),
  )
  return sentTexts.flatMap(({ time, text }) => {
    const frame = text && shownTexts.find(each => each.text.includes(text))
    return frame ? frame.time - time : []
  })
}

export default async function measureChat(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const page = await openSlowPhone(browser, await desktop.newPairingLink())
  // Open both pages once before the measurement, so that their code is already loaded.
  await openingTime(page, '/project/project-logbook/session/thread-nights', 'Night 200 brought')
  await page.waitForTimeout(500)
  const openingRatios: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const empty = await openingTime(page, '/', 'What should we build?')
    const chat = await openingTime(
      page,
      '/project/project-logbook/session/thread-nights',
      'Night 200 brought',
    )
    openingRatios.push(chat / empty)
    await page.waitForTimeout(500)
  }
  const sendingFrames: number[] = []
  for (let round = 0; round < MESSAGES; round++) {
    sendingFrames.push(await measureSending(page, `Good evening ${round}`))
    await page.getByText(`You said: “Good evening ${round}”`).waitFor()
    await page.getByRole('button', { name: 'Stop', exact: true }).waitFor({ state: 'detached' })
  }
  const streamingMs = await measureStreaming(page)
  await browser.close()
  await desktop.close()
  const results = [
    reportMedian('a chat of 200 turns is read, against an empty one', openingRatios, 1.5),
    reportMedian('the own message after send, in frames', sendingFrames, 2),
    reportMedian('a streamed word from the desktop to the screen, in ms', streamingMs, 100),
  ]
  return results.every(Boolean)
}
