// Sends every change that the phone can request while its request or response is lost, late or held back. The computer
// must apply each change at most once, and the phone must not report a failure for a change that was applied.
import type { ReceivedRequest, SimulatedFault } from '@tarn/demo-desktop'
import { expect, test, vi } from 'vitest'
import { deliveryStatus } from '@/tarn/link/requestErrors'
import { REQUEST_KIND_BY_TAG } from '@/tarn/link/requestTagKinds'
import type { ComputerCommandName } from '@/tarn/methods/command'
import { STOP_METHODS, sampleMethodCalls } from '@/tarn/testing/sampleMethodCalls'
import { isPlainDesktop, seed, startStorm } from './testing/storm'

const FAULTS: readonly SimulatedFault[] = [
  { kind: 'unheard' },
  { kind: 'unanswered' },
  { kind: 'late', ms: 20_000 },
  { kind: 'held', ms: 34_000 },
]

const CHANGES = Object.entries(REQUEST_KIND_BY_TAG).flatMap(([tag, kind]) => (kind === 'reads' ? [] : [tag]))
/** The desktop records a command under the command's own name, not under the name of the request that carries it. */
const isChange = ({ tag }: ReceivedRequest) =>
  CHANGES.includes(tag) || /^(thread|project|sidebar-section)\./.test(tag)

/**
 * `lostResponses.test.ts` tests git actions. They can't be tested here, because a command that git refuses also counts
 * as answered.
 */
const GIT: ComputerCommandName = 'project.gitAction'

/** The lost response contained the address of the sign-in page, so the phone can only request a new one. */
const REPEATABLE: ReadonlySet<string> = new Set(['apps.connect'] satisfies ComputerCommandName[])

/**
 * A more restrictive setting that didn't reach the computer is sent again over the next connection, whatever is
 * requested by then.
 */
const RESENT_ON_RECONNECT: ReadonlySet<string> = new Set([
  'thread.runtime-mode.set',
  'thread.interaction-mode.set',
])
const CONFIGURE: ComputerCommandName = 'session.configure'

/** These commands stop one specific task or turn, so the computer may receive them twice. */
const IDEMPOTENT_STOPS: ReadonlySet<string> = new Set(['thread.task.stop', 'thread.turn.interrupt'])

test(`every change is applied once and its outcome is reported correctly (seed ${seed})`, async () => {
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
    // Dynamic imports take real time, which the test clock doesn't control.
    await vi.dynamicImportSettled()
    for (let seconds = 0; !end && seconds < 600; seconds++) await clock.advance(1000)
    // Requests that were held back arrive now. Any other request has passed its deadline and is not sent any more.
    await clock.advance(40_000)
    await desktop.clearFaults()

    const about = `${name} ${JSON.stringify(params)} ${trouble.kind}`
    const done = (await desktop.receivedRequests())
      .slice(before)
      .filter(isChange)
      .filter(
        ({ tag, outcome }) => outcome === 'answered' && (name === CONFIGURE || !RESENT_ON_RECONNECT.has(tag)),
      )
    const changes = done.flatMap(
      ({ tag, payload: { createdAt: _, commandId: __, requestId: ___, ...comparablePayload } }) =>
        IDEMPOTENT_STOPS.has(tag) ? [] : JSON.stringify([tag, comparablePayload]),
    )
    const setOnce = changes.filter(
      change => REQUEST_KIND_BY_TAG[JSON.parse(change)[0] as keyof typeof REQUEST_KIND_BY_TAG] !== 'makes',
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
] as const)('"%s" is soon reported as unconfirmed when the computer stays offline', async (name, tag) => {
  const { clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  const [, params] = sampleMethodCalls('project-lighthouse', 'thread-welcome', []).find(
    ([word]) => word === name,
  )!
  await desktop.injectFault(tag, { kind: 'unheard' }, 1)
  const requestedAt = clock.now()
  const outcome = phone.now
    .command(name, params as never)
    .catch(failure => [deliveryStatus(failure), clock.now() - requestedAt < 20_000])
  await clock.advance(100)
  await desktop.goOffline()
  await clock.advance(120_000)
  expect(await outcome).toEqual(['unsure', true])
  phone.close()
  await desktop.close()
})
