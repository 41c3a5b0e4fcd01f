// What the user sees of what he writes, at every moment until the computer has it: each message once, whatever the
// link does. The seed in a failing test's name plays it again: SEED=… vitest run seenOnce
import { randomFrom, startDemoDesktop } from '@tarn/demo-desktop'
import { expect, test } from 'vitest'
import { ManualClock } from '@/tarn/manualClock'
import { outboxTurns } from '@/tarn/outgoing/deliveredMessages'
import { Traffic } from '../connection/appRun'
import { TestPhone } from '../connection/testPhone'

const MESSAGES = 60
const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)

test(`a message is seen once, from the moment it is written (seed ${seed})`, async () => {
  const random = randomFrom(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const traffic = new Traffic()
  const clock = new ManualClock(Date.now(), traffic.calm)
  const desktop = await startDemoDesktop({ clock, speed: 20 })
  const phone = new TestPhone(clock, traffic)
  const pairing = phone.now.pair(await desktop.newPairingLink())
  await clock.advance(3000)
  await pairing
  const conversationId = (await desktop.threads())[0]?.id ?? ''
  phone.workspace.value().watch(conversationId)
  await clock.advance(1000)

  const { outbox } = phone.outgoing
  const written = new Set<string>()
  const seenOtherwise: string[] = []
  const look = () => {
    const { turns } = phone.workspace.turns(conversationId)
    const texts = [...turns, ...outboxTurns(outbox.messages.of(conversationId), turns)].flatMap(({ items }) =>
      items.flatMap(item => (item.type === 'user' ? item.text : [])),
    )
    for (const text of written) {
      const times = texts.filter(each => each === text).length
      if (times !== 1) seenOtherwise.push(`${text}: ${times} times`)
    }
  }
  // Screens are drawn once all that changes together has changed.
  let isLooking = false
  const lookSoon = () => {
    if (isLooking) return
    isLooking = true
    setImmediate(() => {
      isLooking = false
      look()
    })
  }
  phone.workspace.subscribe(lookSoon)
  outbox.messages.subscribe(lookSoon)

  await desktop.startFaults({ seed: below(1e9), oneIn: 8, upToMs: 3000 })
  for (let count = 0; count < MESSAGES; count++) {
    const event = random()
    if (event < 0.1) await desktop.dropEveryLink()
    else if (event < 0.2) {
      phone.show('background')
      clock.after(below(15_000), () => phone.show('active'))
    }
    const text = `Message ${count}`
    written.add(text)
    outbox.submitMessage({ conversationId, text, attachments: [] }).catch(() => written.delete(text))
    await clock.advance(below(random() < 0.4 ? 60 : 4000))
  }
  await desktop.behave()
  await clock.advance(60_000)
  look()
  expect(seenOtherwise).toEqual([])
  expect(written.size).toBeGreaterThan(MESSAGES / 2)
  phone.close()
  await desktop.close()
}, 60_000)
