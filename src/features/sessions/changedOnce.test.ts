// Every change that the phone can ask for, with its request or its answer lost, late or held back: the computer does it
// once or not at all, and nobody is told that it failed when it was done.
import type { Fault, Receipt } from '@tarn/demo-desktop'
import { expect, test, vi } from 'vitest'
import { deliveryAfter } from '@/tarn/link/failures'
import { REQUESTS } from '@/tarn/link/requestKinds'
import type { CommandName } from '@/tarn/methods/vocabulary'
import { everyWord, STOPS } from '@/tarn/testing/everyWord'
import { plain, seed, startStorm } from './testing/storm'

const TROUBLES: readonly Fault[] = [
  { kind: 'unheard' },
  { kind: 'unanswered' },
  { kind: 'late', ms: 20_000 },
  { kind: 'held', ms: 34_000 },
]

const CHANGES = Object.entries(REQUESTS).flatMap(([tag, kind]) => (kind === 'reads' ? [] : [tag]))
/** Commands are noted by their own names. */
const isChange = ({ tag }: Receipt) =>
  CHANGES.includes(tag) || /^(thread|project|sidebar-section)\./.test(tag)

/** What git refuses counts as answered, too: `lostAnswers.test.ts` tries these. */
const GIT: CommandName = 'project.gitAction'

/** The page on which one signs in was in the answer: there is nothing to do but to ask for another one. */
const ASKED_AGAIN: ReadonlySet<string> = new Set(['apps.connect'] satisfies CommandName[])

/** A choice for less that didn't get through is brought with the next link, whatever is asked for by then. */
const BROUGHT_LATER: ReadonlySet<string> = new Set(['thread.runtime-mode.set', 'thread.interaction-mode.set'])
const CHOOSING: CommandName = 'session.configure'

/** Either ends the one thing that it names, and may come twice. */
const ENDS: ReadonlySet<string> = new Set(['thread.task.stop', 'thread.turn.interrupt'])

test(`a change is made once, and its end is told as it is (seed ${seed})`, async () => {
  const { clock, desktop, oneOf, pairedPhone } = await startStorm({ plain })
  const phone = await pairedPhone()
  for (const [name, params] of everyWord('project-lighthouse', 'thread-welcome', [])) {
    if (STOPS.has(name) || name === GIT) continue
    const before = (await desktop.received()).length
    const trouble = oneOf(TROUBLES)
    for (const tag of CHANGES) await desktop.misbehave(tag, trouble, 1)
    let end: string | undefined
    phone.now.command(name, params as never).then(
      () => {
        end = 'done'
      },
      failure => {
        end = deliveryAfter(failure)
      },
    )
    // What the phone loads only now takes the machine's own time.
    await vi.dynamicImportSettled()
    for (let seconds = 0; !end && seconds < 600; seconds++) await clock.advance(1000)
    // What was held back arrives, and nothing is sent after its time.
    await clock.advance(40_000)
    await desktop.behave()

    const about = `${name} ${JSON.stringify(params)} ${trouble.kind}`
    const done = (await desktop.received())
      .slice(before)
      .filter(isChange)
      .filter(({ tag, outcome }) => outcome === 'answered' && (name === CHOOSING || !BROUGHT_LATER.has(tag)))
    const wishes = done.flatMap(
      ({ tag, payload: { createdAt: _, commandId: __, requestId: ___, ...wish } }) =>
        ENDS.has(tag) ? [] : JSON.stringify([tag, wish]),
    )
    const setOnce = wishes.filter(wish => REQUESTS[JSON.parse(wish)[0] as keyof typeof REQUESTS] !== 'makes')
    expect(new Set(setOnce).size, about).toBe(setOnce.length)
    if (done.length > 0 && !ASKED_AGAIN.has(name)) expect(['done', 'unsure'], about).toContain(end)
    expect(end, about).toBeDefined()
  }
  await desktop.close()
}, 300_000)

test.each([
  ['pages.mutate', 'pages.mutate'],
  ['automations.save', 'automation.create'],
] as const)('where the computer stays away, "%s" is soon told to be unconfirmed', async (name, tag) => {
  const { clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  const [, params] = everyWord('project-lighthouse', 'thread-welcome', []).find(([word]) => word === name)!
  await desktop.misbehave(tag, { kind: 'unheard' }, 1)
  const askedAt = clock.now()
  const told = phone.now
    .command(name, params as never)
    .catch(failure => [deliveryAfter(failure), clock.now() - askedAt < 20_000])
  await clock.advance(100)
  await desktop.goAway()
  await clock.advance(120_000)
  expect(await told).toEqual(['unsure', true])
  phone.close()
  await desktop.close()
})
