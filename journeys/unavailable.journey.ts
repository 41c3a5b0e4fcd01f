// What can't be read of the computer is never called empty, fine or gone. Pages are opened while it refuses half of what
// it may be asked, at the first look and again after everything had worked.
import { seededRandom } from '@tarn/demo-desktop'
import { CHINESE_TEXTS_BY_AREA, zh } from '../src/i18n/zh/zh'
import { READ_REQUEST_TAGS } from '../src/tarn/link/requestKinds'
import { appPaths, navigateWithoutReload, pickPaths } from './appPaths'
import { expect, test } from './phone'

/** Short words that claim that there is nothing, that all is well, or that something ended. */
const CLAIM_PATTERN =
  /^(?:no|nothing|none|finished|completed|done|stopped|synced)\b|\b(?:empty|has no|have no|no longer|gone|deleted|archived|up to date|local only|not signed in|not set up)\b/i

/** Why something is missing, or that it still comes: said only as long as it is. */
const EXPLANATION_PATTERN = /(?:could|can|did)(?:n['’]t|['’]t| not)|unavailable|wrong|again|busy/i

/** Every sentence of the app is one, too, unless it says why. Those about connectors are folded away in a long list. */
const isClaim = (line: string) =>
  CLAIM_PATTERN.test(line) ||
  (line.endsWith('.') &&
    zh.has(line) &&
    !Object.hasOwn(CHINESE_TEXTS_BY_AREA.plugins ?? {}, line) &&
    !EXPLANATION_PATTERN.test(line))

/** What else can be said of a page than its address alone tells. */
const EXTRA_PATHS = [
  '/space/page-festival?kind=slides',
  '/space/page-hours?kind=sheet',
  '/space/page-plan?kind=board',
  '/file?projectId=project-lighthouse&path=README.md',
]

const PATHS_PER_TEST = 12
const seed = Number(process.env.SEED)
const random = seededRandom(seed)
const pickRandomTags = () => READ_REQUEST_TAGS.filter(() => random() < 0.5)

const selectedPaths = pickPaths([...appPaths, ...EXTRA_PATHS], random)

for (let first = 0; first < selectedPaths.length; first += PATHS_PER_TEST) {
  const some = selectedPaths.slice(first, first + PATHS_PER_TEST)
  const visits = some.flatMap(address =>
    [pickRandomTags(), pickRandomTags()].map(refused => ({ address, refused })),
  )
  test(`what can't be read is not called empty, from ${some[0]} (SEED=${seed})`, async ({
    phone,
    page,
    desktop,
  }) => {
    await phone.pair()
    const readLines = async () => (await page.locator('body').innerText()).split('\n')
    /** Until it says the same for a moment. */
    const readStableLines = async () => {
      for (let before = '', now = (await readLines()).join(); before !== now; ) {
        await page.waitForTimeout(400)
        before = now
        now = (await readLines()).join()
      }
      return readLines()
    }
    const falseClaims: string[] = []
    for (const { address, refused } of visits) {
      await Promise.all(refused.map(tag => desktop.refuse(tag, 'Not now.')))
      await navigateWithoutReload(page, address)
      const claims = (await readStableLines()).filter(isClaim)
      await desktop.clearFaults()
      // All of it is read now, and what is true stands there still.
      await navigateWithoutReload(page, '/settings/appearance')
      await navigateWithoutReload(page, address)
      await readStableLines()
      for (const claim of claims) {
        const isTrue = async () => (await readLines()).some(line => line.includes(claim))
        await expect
          .poll(isTrue, { timeout: 3000 })
          .toBe(true)
          .catch(() => falseClaims.push(`${address}: “${claim}” without ${refused.join(' ')}`))
      }
    }
    expect(falseClaims).toEqual([])
  })
}

test('what was read before stays, and what wasn’t says why and can be asked for again', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.pair()
  const refuse = (tag: string) => desktop.refuse(tag, 'The disk is full.')
  const slides = '/space/page-festival?kind=slides'
  for (const [tag, address, words] of [
    ['pageTypes.read', slides, 'Saturday, 12 June'],
    ['projects.readFile', '/file?projectId=project-lighthouse&path=README.md', /^Keeps the lamp/],
    ['projectAgent.readDocument', '/tarnbot-profile/tarnbot-ada/file?file=soul', 'Soul'],
  ] as const) {
    await refuse(tag)
    await navigateWithoutReload(page, address)
    await phone.sees('The disk is full.')
    await desktop.clearFaults()
    await phone.tap('Try again')
    await phone.seesNoMore('The disk is full.')
    await phone.sees(words)
  }
  await refuse('pageTypes.read')
  await navigateWithoutReload(page, slides)
  await phone.sees('Saturday, 12 June')
})

test('a chat that is refused says why, and is there once it can be read', async ({ phone, desktop }) => {
  await phone.pair()
  await phone.seesWorkspace()
  const reads = ['orchestration.subscribeThread', 'orchestration.getThreadDetailSnapshot']
  for (const tag of reads) await desktop.refuse(tag, 'The disk is full.')
  await phone.openChat('lamp flicker')
  await phone.sees('The disk is full.')
  await phone.tap('Try again')
  await phone.sees('The disk is full.')
  await desktop.clearFaults()
  // It comes by itself, too, perhaps before the finger is down.
  const words = 'The lamp flickers after sunset. Can you find out why?'
  await Promise.race([phone.tap('Try again'), phone.sees(words)])
  await phone.sees(words)
  await phone.seesNoMore('The disk is full.')
})
