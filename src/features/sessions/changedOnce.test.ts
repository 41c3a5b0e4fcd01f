// Every change that the phone can ask for, with its request or its answer lost, late or held back: the computer does it
// once or not at all, and nobody is told that it failed when it was done.
import type { Fault, ReceivedRequest } from '@tarn/demo-desktop'
import { expect, test, vi } from 'vitest'
import { deliveryStatus } from '@/tarn/link/failures'
import { REQUEST_KIND_BY_TAG } from '@/tarn/link/requestKinds'
import type { ComputerCommandName } from '@/tarn/methods/command'
import { STOP_METHODS, sampleMethodCalls } from '@/tarn/testing/sampleMethodCalls'
import { isPlainDesktop, seed, startStorm } from './testing/storm'

const FAULTS: readonly Fault[] = [
  { kind: 'unheard' },
  { kind: 'unanswered' },
  { kind: 'late', ms: 20_000 },
  { kind: 'held', ms: 34_000 },
]

const CHANGES = Object.entries(REQUEST_KIND_BY_TAG).flatMap(([tag, kind]) => (kind === 'reads' ? [] : [tag]))
/** Commands are noted by their own names. */
const isChange = ({ tag }: ReceivedRequest) =>
  CHANGES.includes(tag) || /^(thread|project|sidebar-section)\./.test(tag)

/** What git refuses counts as answered, too: `lostResponses.test.ts` tries these. */
const GIT: ComputerCommandName = 'project.gitAction'

/** The page on which one signs in was in the answer: there is nothing to do but to ask for another one. */
const REPEATABLE: ReadonlySet<string> = new Set(['apps.connect'] satisfies ComputerCommandName[])

/** A choice for less that didn't get through is brought with the next link, whatever is asked for by then. */
const RESENT_ON_RECONNECT: ReadonlySet<string> = new Set([
  'thread.runtime-mode.set',
  'thread.interaction-mode.set',
])
const CONFIGURE: ComputerCommandName = 'session.configure'

/** Either ends the one thing that it names, and may come twice. */
const IDEMPOTENT_STOPS: ReadonlySet<string> = new Set(['thread.task.stop', 'thread.turn.interrupt'])

test(`a change is made once, and its end is told as it is (seed ${seed})`, async () => {
  const { clock, desktop, oneOf, pairedPhone } = await startStorm({ plain: isPlainDesktop })
  const phone = await pairedPhone()
  for (const [name, params] of sampleMethodCalls('project-lighthouse', 'thread-welcome', [])) {
    if (STOP_METHODS.has(name) || name === GIT) continue
    const before = (await desktop.receivedRequests()).length
    const trouble = oneOf(FAULTS)
    for (const tag of CHANGES) await desktop.injectFault(tag, trouble, 1)
    let end: string | undefined
    phone.now.command(name, params as never).then(
      () => {
        end = 'done'
      },
      failure => {
        end = deliveryStatus(failure)
      },
    )
    // What the phone loads only now takes the machine's own time.
    await vi.dynamicImportSettled()
    for (let seconds = 0; !end && seconds < 600; seconds++) await clock.advance(1000)
    // What was held back arrives, and nothing is sent after its time.
    await clock.advance(40_000)
    await desktop.clearFaults()

    const about = `${name} ${JSON.stringify(params)} ${trouble.kind}`
    const done = (await desktop.receivedRequests())
      .slice(before)
      .filter(isChange)
      .filter(
        ({ tag, outcome }) => outcome === 'answered' && (name === CONFIGURE || !RESENT_ON_RECONNECT.has(tag)),
      )
    const wishes = done.flatMap(
      ({ tag, payload: { createdAt: _, commandId: __, requestId: ___, ...wish } }) =>
        IDEMPOTENT_STOPS.has(tag) ? [] : JSON.stringify([tag, wish]),
    )
    const setOnce = wishes.filter(
      wish => REQUEST_KIND_BY_TAG[JSON.parse(wish)[0] as keyof typeof REQUEST_KIND_BY_TAG] !== 'makes',
    )
    expect(new Set(setOnce).size, about).toBe(setOnce.length)
    if (done.length > 0 && !REPEATABLE.has(name)) expect(['done', 'unsure'], about).toContain(end)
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
  const [, params] = sampleMethodCalls('project-lighthouse', 'thread-welcome', []).find(
    ([word]) => word === name,
  )!
  await desktop.injectFault(tag, { kind: 'unheard' }, 1)
  const askedAt = clock.now()
  const told = phone.now
    .command(name, params as never)
    .catch(failure => [deliveryStatus(failure), clock.now() - askedAt < 20_000])
  await clock.advance(100)
  await desktop.goOffline()
  await clock.advance(120_000)
  expect(await told).toEqual(['unsure', true])
  phone.close()
  await desktop.close()
})
