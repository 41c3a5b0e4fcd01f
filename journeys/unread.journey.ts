// What can't be read of the computer is never called empty, fine or gone. Pages are opened while it refuses half of what
// it may be asked, at the first look and again after everything had worked. Each run plays some of them; EVERY=1 all.
import { randomFrom } from '@tarn/demo-desktop'
import { READINGS } from '../src/tarn/link/requestKinds'
import { addresses } from './addresses'
import { expect, onPhones } from './everywhere'

/** Words that claim that there is nothing, that all is well, or that something ended. */
const CLAIM =
  /^(?:no|nothing|none|finished|completed|done|stopped|synced)\b|\b(?:empty|yet|no longer|gone|deleted|archived|up to date|local only|not signed in|not set up)\b/i

const SOME = 8
const AT_ONCE = 12
const seed = Number(process.env.SEED)
const random = randomFrom(seed)
const half = () => READINGS.filter(() => random() < 0.5)

const shuffled = addresses.map(address => ({ address, at: random() })).sort((a, b) => a.at - b.at)
const played = process.env.EVERY ? addresses : shuffled.slice(0, SOME).map(({ address }) => address)

for (let first = 0; first < played.length; first += AT_ONCE) {
  const some = played.slice(first, first + AT_ONCE)
  const looks = some.flatMap(address => [
    { address, refused: half() },
    { address, refused: [] },
    { address, refused: half() },
  ])
  onPhones(
    `what can't be read is not called empty, from ${some[0]} (SEED=${seed})`,
    async ({ phone, desktop }) => {
      await phone.pair()
      const { app } = phone
      const untrue: string[] = []
      for (const { address, refused } of looks) {
        for (const tag of refused) await desktop.refuse(tag, 'Not now.')
        app.open(address)
        await app.rest()
        const claims = app.texts().filter(text => CLAIM.test(text))
        app.pressBack()
        await desktop.behave()
        if (refused.length === 0 || claims.length === 0) continue
        // What is true stands there as well when all can be read.
        app.open(address)
        for (const claim of claims) {
          const words = new RegExp(claim.replace(/[^\p{L}\p{N}]/gu, '.'), 'u')
          const isTrue = await app.see(words, 3000).then(
            () => true,
            () => false,
          )
          if (!isTrue) untrue.push(`${address}: “${claim}” without ${refused.join(' ')}`)
        }
        app.pressBack()
      }
      expect(untrue).toEqual([])
    },
    ['android'],
  )
}
