// What can't be read of the computer is never called empty, fine or gone. Pages are opened while it refuses half of what
// it may be asked, at the first look and again after everything had worked.
import { randomFrom } from '@tarn/demo-desktop'
import { TABLES, zh } from '../src/i18n/zh/zh'
import { READINGS } from '../src/tarn/link/requestKinds'
import { addresses, goTo, someOf } from './addresses'
import { expect, test } from './phone'

/** Short words that claim that there is nothing, that all is well, or that something ended. */
const CLAIM =
  /^(?:no|nothing|none|finished|completed|done|stopped|synced)\b|\b(?:empty|has no|have no|no longer|gone|deleted|archived|up to date|local only|not signed in|not set up)\b/i

/** Why something is missing, or that it still comes: said only as long as it is. */
const WHY = /(?:could|can|did)(?:n['’]t|['’]t| not)|unavailable|wrong|again|busy/i

/** Every sentence of the app is one, too, unless it says why. Those about connectors are folded away in a long list. */
const isClaim = (line: string) =>
  CLAIM.test(line) ||
  (line.endsWith('.') && zh.has(line) && !Object.hasOwn(TABLES.plugins ?? {}, line) && !WHY.test(line))

/** What else can be said of a page than its address alone tells. */
const MORE = [
  '/space/page-festival?kind=slides',
  '/space/page-hours?kind=sheet',
  '/space/page-plan?kind=board',
  '/file?projectId=project-lighthouse&path=README.md',
]

const AT_ONCE = 12
const seed = Number(process.env.SEED)
const random = randomFrom(seed)
const half = () => READINGS.filter(() => random() < 0.5)

const played = someOf([...addresses, ...MORE], random)

for (let first = 0; first < played.length; first += AT_ONCE) {
  const some = played.slice(first, first + AT_ONCE)
  const looks = some.flatMap(address => [half(), half()].map(refused => ({ address, refused })))
  test(`what can't be read is not called empty, from ${some[0]} (SEED=${seed})`, async ({
    phone,
    page,
    desktop,
  }) => {
    await phone.pair()
    const lines = async () => (await page.locator('body').innerText()).split('\n')
    /** Until it says the same for a moment. */
    const settled = async () => {
      for (let before = '', now = (await lines()).join(); before !== now; ) {
        await page.waitForTimeout(400)
        before = now
        now = (await lines()).join()
      }
      return lines()
    }
    const untrue: string[] = []
    for (const { address, refused } of looks) {
      await Promise.all(refused.map(tag => desktop.refuse(tag, 'Not now.')))
      await goTo(page, address)
      const claims = (await settled()).filter(isClaim)
      await desktop.behave()
      // All of it is read now, and what is true stands there still.
      await goTo(page, '/settings/appearance')
      await goTo(page, address)
      await settled()
      for (const claim of claims) {
        const isTrue = async () => (await lines()).some(line => line.includes(claim))
        await expect
          .poll(isTrue, { timeout: 3000 })
          .toBe(true)
          .catch(() => untrue.push(`${address}: “${claim}” without ${refused.join(' ')}`))
      }
    }
    expect(untrue).toEqual([])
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
    await goTo(page, address)
    await phone.sees('The disk is full.')
    await desktop.behave()
    await phone.tap('Try again')
    await phone.seesNoMore('The disk is full.')
    await phone.sees(words)
  }
  await refuse('pageTypes.read')
  await goTo(page, slides)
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
  await desktop.behave()
  // It comes by itself, too, perhaps before the finger is down.
  const words = 'The lamp flickers after sunset. Can you find out why?'
  await Promise.race([phone.tap('Try again'), phone.sees(words)])
  await phone.sees(words)
  await phone.seesNoMore('The disk is full.')
})
