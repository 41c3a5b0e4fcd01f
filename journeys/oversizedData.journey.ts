// A computer whose every text is 100,000 letters long, or whose every list has a thousand rows more: each page draws what
// can be seen of them, and goes on answering.
import { seededRandom } from '@tarn/demo-desktop'
import { withLongLists, withLongTexts } from '../src/tarn/testing/oversizedValues'
import { appPaths, pickPaths } from './appPaths'
import { expect, test } from './phone'

/** A full page has some 800 elements. */
const MAX_ELEMENTS = 8000
/** Where each reply may have a list of its own, of whose thousand rows some are drawn. */
const MAX_CHAT_ELEMENTS = 20_000
const CHAT_PATH = /chat|session|tarnbot|room/
/** Of plain letters a text that is read to its end may have many; a page of swollen texts would have millions. */
const MAX_CHARACTERS = 300_000
const PATHS_PER_TEST = 10
const seed = Number(process.env.SEED)
const random = seededRandom(seed)
/** The computer's screen is told again and again. */
const testablePaths = appPaths.filter(address => !address.includes('remote-screen'))
/** No answer came for so long: the page has all that it asked for. */
const IDLE_MS = 700

for (const [what, enlarge] of [
  ['texts', withLongTexts],
  ['lists', withLongLists],
] as const) {
  const selectedPaths = pickPaths(testablePaths, random)
  for (let first = 0; first < selectedPaths.length; first += PATHS_PER_TEST) {
    const some = selectedPaths.slice(first, first + PATHS_PER_TEST)
    test(`endless ${what} hold up no page, from ${some[0]} (SEED=${seed})`, async ({ phone, page }) => {
      test.slow()
      await phone.pair()
      let lastResponseAt = 0
      await page.routeWebSocket(/\/ws\?/, socket => {
        socket.connectToServer().onMessage(message => {
          socket.send(enlargeResponses(String(message), enlarge))
          lastResponseAt = Date.now()
        })
      })
      for (const address of some) {
        lastResponseAt = Number.POSITIVE_INFINITY
        await phone.open(address)
        await expect.poll(() => Date.now() - lastResponseAt, { timeout: 60_000 }).toBeGreaterThan(IDLE_MS)
        // What stands in a field can be changed, and is all there.
        const rendered = await page.evaluate(() => {
          const texts = document.body.textContent.length
          const fields = [...document.querySelectorAll('textarea')].map(field => field.textContent.length)
          const letters = texts - fields.reduce((sum, length) => sum + length, 0)
          return { elements: document.querySelectorAll('*').length, letters }
        })
        expect(rendered.elements, address).toBeLessThan(
          CHAT_PATH.test(address) ? MAX_CHAT_ELEMENTS : MAX_ELEMENTS,
        )
        expect(rendered.letters, address).toBeLessThan(MAX_CHARACTERS)
      }
    })
  }
}

function enlargeResponses(message: string, enlarge: (value: unknown) => unknown): string {
  const frames: unknown = JSON.parse(message)
  const changed = (Array.isArray(frames) ? frames : [frames]).map(frame => {
    if (frame._tag === 'Chunk') return { ...frame, values: frame.values.map(enlarge) }
    if (frame._tag !== 'Exit' || frame.exit._tag !== 'Success') return frame
    return { ...frame, exit: { ...frame.exit, value: enlarge(frame.exit.value) } }
  })
  return JSON.stringify(Array.isArray(frames) ? changed : changed[0])
}
