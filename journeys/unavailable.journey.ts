// If the app can't load some data, it must not claim that the data is empty, fine or deleted. The test opens each page
// while the computer rejects half of all requests: first without any loaded data, and again after everything has
// loaded.
import { seededRandom } from '@tarn/demo-desktop'
import { CHINESE_TEXTS_BY_AREA, zh } from '../src/i18n/zh/zh'
import { READ_ONLY_REQUEST_TAGS } from '../src/tarn/link/requestTagKinds'
import { appPaths, navigateWithoutReload, pickPaths } from './appPaths'
import { expect, test } from './phone'

/** Short phrases that claim that there is nothing, that all is well, or that something has ended. */
const CLAIM_PATTERN =
  /^(?:no|nothing|none|finished|completed|done|stopped|synced)\b|\b(?:empty|has no|have no|no longer|gone|deleted|archived|up to date|local only|not signed in|not set up)\b/i

/** Phrases that explain why something is missing or still loading. They are true only until it has loaded. */
const EXPLANATION_PATTERN = /(?:could|can|did)(?:n['’]t|['’]t| not)|unavailable|wrong|again|busy/i

/**
 * A complete sentence of the app is also a claim, unless it explains why something is missing. Sentences about
 * connectors don't count, because they are in a long, collapsed list.
 */
const isClaim = (line: string) =>
  CLAIM_PATTERN.test(line) ||
  (line.endsWith('.') &&
    zh.has(line) &&
    !Object.hasOwn(CHINESE_TEXTS_BY_AREA.plugins ?? {}, line) &&
    !EXPLANATION_PATTERN.test(line))

/** Pages whose content also depends on query parameters. */
const EXTRA_PATHS = [
  '/space/page-festival?kind=slides',
  '/space/page-hours?kind=sheet',
  '/space/page-plan?kind=board',
  '/file?projectId=project-lighthouse&path=README.md',
]

const PATHS_PER_TEST = 12
const seed = Number(process.env.SEED)
const random = seededRandom(seed)
const pickRandomTags = () => READ_ONLY_REQUEST_TAGS.filter(() => random() < 0.5)

const selectedPaths = pickPaths([...appPaths, ...EXTRA_PATHS], random)

for (let first = 0; first < selectedPaths.length; first += PATHS_PER_TEST) {
  const testedPaths = selectedPaths.slice(first, first + PATHS_PER_TEST)
  const visits = testedPaths.flatMap(address =>
    [pickRandomTags(), pickRandomTags()].map(refused => ({ address, refused })),
  )
  test(`data that can't be loaded is not called empty, from ${testedPaths[0]} (SEED=${seed})`, async ({
    phone,
    page,
    desktop,
  }) => {
    await phone.pair()
    const readLines = async () => (await page.locator('body').innerText()).split('\n')
    /** Waits until the text of the page stops changing. */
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
      // Now everything can be loaded. If a claim was true, the page still shows it.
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

test("loaded data stays visible, and data that can't be loaded shows the reason and a button to try again", async ({
  phone,
  page,
  desktop,
}) => {
  await phone.pair()
  const refuse = (tag: string) => desktop.refuse(tag, 'The disk is full.')
  const slides = '/space/page-festival?kind=slides'
  for (const [tag, address, text] of [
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
    await phone.sees(text)
  }
  await refuse('pageTypes.read')
  await navigateWithoutReload(page, slides)
  await phone.sees('Saturday, 12 June')
})

test('the list of Tarnbots says why they are missing, even if it contains a group chat', async ({
  phone,
  desktop,
}) => {
  await phone.wasPaired()
  await desktop.refuse('projectAgent.listSummaries', 'The disk is full.')
  await phone.open('/tarnbots')
  await phone.sees('The night watch')
  await phone.sees('The disk is full.')
  await desktop.clearFaults()
  // The list also loads by itself, perhaps before the button is tapped.
  await Promise.race([phone.tap('Try again'), phone.sees('Ada')])
  await phone.sees('Ada')
  await phone.seesNoMore('The disk is full.')
})

test("a chat that can't be loaded shows the reason, and appears as soon as it can be loaded", async ({
  phone,
  desktop,
}) => {
  await phone.pair()
  await phone.seesWorkspace()
  const reads = ['orchestration.subscribeThread', 'orchestration.getThreadDetailSnapshot']
  for (const tag of reads) await desktop.refuse(tag, 'The disk is full.')
  await phone.openChat('lamp flicker')
  await phone.sees('The disk is full.')
  await phone.tap('Try again')
  await phone.sees('The disk is full.')
  await desktop.clearFaults()
  // The chat also loads by itself, perhaps before the button is tapped.
  const message = 'The lamp flickers after sunset. Can you find out why?'
  await Promise.race([phone.tap('Try again'), phone.sees(message)])
  await phone.sees(message)
  await phone.seesNoMore('The disk is full.')
})
