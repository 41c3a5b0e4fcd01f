// A computer whose every text is 100,000 letters long, or whose every list has a thousand rows more: each page draws what
// can be seen of them, and goes on answering.
import { randomFrom } from '@tarn/demo-desktop'
import { withLongLists, withLongTexts } from '../src/tarn/testing/swollen'
import { addresses, someOf } from './addresses'
import { expect, test } from './phone'

/** A full page has some 800 elements. */
const MOST_ELEMENTS = 8000
/** Where each reply may have a list of its own, of whose thousand rows some are drawn. */
const MOST_IN_CHATS = 20_000
const IS_CHAT = /chat|session|tarnbot|room/
/** Of plain letters a text that is read to its end may have many; a page of swollen texts would have millions. */
const MOST_LETTERS = 300_000
const AT_ONCE = 10
const seed = Number(process.env.SEED)
const random = randomFrom(seed)
/** The computer's screen is told again and again. */
const restful = addresses.filter(address => !address.includes('remote-screen'))
/** No answer came for so long: the page has all that it asked for. */
const QUIET_MS = 700

for (const [what, swell] of [
  ['texts', withLongTexts],
  ['lists', withLongLists],
] as const) {
  const played = someOf(restful, random)
  for (let first = 0; first < played.length; first += AT_ONCE) {
    const some = played.slice(first, first + AT_ONCE)
    test(`endless ${what} hold up no page, from ${some[0]} (SEED=${seed})`, async ({ phone, page }) => {
      test.slow()
      await phone.pair()
      let answeredAt = 0
      await page.routeWebSocket(/\/ws\?/, socket => {
        socket.connectToServer().onMessage(message => {
          socket.send(withSwollenAnswers(String(message), swell))
          answeredAt = Date.now()
        })
      })
      for (const address of some) {
        answeredAt = Number.POSITIVE_INFINITY
        await phone.open(address)
        await expect.poll(() => Date.now() - answeredAt, { timeout: 60_000 }).toBeGreaterThan(QUIET_MS)
        // What stands in a field can be changed, and is all there.
        const drawn = await page.evaluate(() => {
          const texts = document.body.textContent.length
          const fields = [...document.querySelectorAll('textarea')].map(field => field.textContent.length)
          const letters = texts - fields.reduce((sum, length) => sum + length, 0)
          return { elements: document.querySelectorAll('*').length, letters }
        })
        expect(drawn.elements, address).toBeLessThan(IS_CHAT.test(address) ? MOST_IN_CHATS : MOST_ELEMENTS)
        expect(drawn.letters, address).toBeLessThan(MOST_LETTERS)
      }
    })
  }
}

function withSwollenAnswers(message: string, swell: (value: unknown) => unknown): string {
  const frames: unknown = JSON.parse(message)
  const changed = (Array.isArray(frames) ? frames : [frames]).map(frame => {
    if (frame._tag === 'Chunk') return { ...frame, values: frame.values.map(swell) }
    if (frame._tag !== 'Exit' || frame.exit._tag !== 'Success') return frame
    return { ...frame, exit: { ...frame.exit, value: swell(frame.exit.value) } }
  })
  return JSON.stringify(Array.isArray(frames) ? changed : changed[0])
}
