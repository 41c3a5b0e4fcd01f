// The computer sends texts of 100,000 characters, or lists with 1,000 additional items. Each page must render only the
// part that can be seen, and stay responsive.
import { seededRandom } from '@tarn/demo-desktop'
import { withLongLists, withLongTexts } from '../src/tarn/testing/oversizedValues'
import { appPaths, pickPaths } from './appPaths'
import { expect, test } from './phone'

/** A page with a lot of content normally has about 800 elements. */
const MAX_ELEMENTS = 8000
/** In a chat, each reply can contain a list with 1,000 additional items, some of which are rendered. */
const MAX_CHAT_ELEMENTS = 20_000
const CHAT_PATH = /chat|session|tarnbot|room/
/**
 * A single text may be rendered completely if the user can read it to the end. A page that renders all of its long
 * texts would contain millions of characters.
 */
const MAX_CHARACTERS = 300_000
const PATHS_PER_TEST = 10
const seed = Number(process.env.SEED)
const random = seededRandom(seed)
/** Excludes the computer's screen: new frames arrive all the time, so that page never becomes idle. */
const testablePaths = appPaths.filter(address => !address.includes('remote-screen'))
/** If no response arrives for this long, the page has finished loading. */
const IDLE_MS = 700

for (const [what, enlarge] of [
  ['texts', withLongTexts],
  ['lists', withLongLists],
] as const) {
  const selectedPaths = pickPaths(testablePaths, random)
  for (let first = 0; first < selectedPaths.length; first += PATHS_PER_TEST) {
    const testedPaths = selectedPaths.slice(first, first + PATHS_PER_TEST)
    test(`pages render only a part of very long ${what}, from ${testedPaths[0]} (SEED=${seed})`, async ({
      phone,
      page,
    }) => {
      test.slow()
      await phone.pair()
      let lastResponseAt = 0
      await page.routeWebSocket(/\/ws\?/, socket => {
        socket.connectToServer().onMessage(message => {
          socket.send(enlargeResponses(String(message), enlarge))
          lastResponseAt = Date.now()
        })
      })
      for (const address of testedPaths) {
        lastResponseAt = Number.POSITIVE_INFINITY
        await phone.open(address)
        await expect.poll(() => Date.now() - lastResponseAt, { timeout: 60_000 }).toBeGreaterThan(IDLE_MS)
        // Text fields don't count. They contain their complete text, because the user can edit it.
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
