// Sends every request, stream and command with valid and invalid values in all fields that the desktop reads. Each must
// be answered or refused quickly, without an unexpected error.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { systemClock as clock } from './clock.ts'
import { startDesktopSimulation } from './desktop.ts'
import { DISPATCH_COMMAND_REQUEST_TAG } from './service/endpointRegistry.ts'
import type { RequestingDevice } from './service/endpoints.ts'
import { FaultInjector, seededRandom } from './service/faultInjector.ts'
import { RequestError } from './service/requestError.ts'
import { RequestLog } from './service/requestLog.ts'

/**
 * Setting SEED to the number in a test's title repeats its random choices. TIMES sets how many
 * rounds are run.
 */
const seed = Number(process.env.SEED ?? Math.floor(Math.random() * 1e9))
const ROUNDS = Number(process.env.TIMES ?? 3)
const MAX_RESPONSE_MS = 4000

const cwd = '/home/demo/lighthouse'
/** Valid values, which reach more code than invalid ones. */
const VALID_VALUES: Readonly<Record<string, unknown>> = {
  cwd,
  path: `${cwd}/README.md`,
  relativePath: 'README.md',
  threadId: 'thread-tests',
  projectId: 'project-lighthouse',
  workspaceRoot: cwd,
  origin: 'http://localhost:1',
}

/**
 * Besides wrong types, the list holds values that break particular steps: lone surrogates can't be
 * encoded as UTF-8, 2 ** 53 lies beyond the safe integers, 400 nines become Infinity as a number,
 * and { toString: 1 } throws when it is turned into a string. The very long values reveal code
 * whose time grows too fast with its input.
 */
const INVALID_VALUES: readonly unknown[] = [
  ...[
    null,
    true,
    0,
    -1,
    0.5,
    1e308,
    2 ** 53,
    '',
    ' ',
    '\ud800',
    'a\udc00b',
    '\u0000',
    '%ff%',
    '..',
    '../../..',
  ],
  ...[
    '--help',
    '__proto__',
    'constructor',
    '/',
    '2026-13-45T99:99',
    '9'.repeat(400),
    '/'.repeat(5000),
    [],
    {},
  ],
  ...[
    'x'.repeat(300_000),
    ' '.repeat(100_000),
    '<a '.repeat(50_000),
    Array(20_000).fill('a'),
    Array(500).fill({}),
  ],
  ...[
    { toString: 1 },
    [null],
    [[]],
    ['\udc00'],
    { id: '\ud800', text: 7 },
    { type: 'x', id: 'x', at: 1e300 },
  ],
]

async function openTestDesktop() {
  // Each test gets a fresh generator from the same seed, so its choices don't depend on whether
  // the other test ran.
  const random = seededRandom(seed)
  const pick = <Value>(of: readonly Value[]) => of[Math.floor(random() * of.length)] as Value
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-odd-'))
  // Port 0 lets the system choose a free port, which the HTTP test reads from desktop.port.
  const desktop = await startDesktopSimulation({
    folder,
    host: '127.0.0.1',
    port: 0,
    web: null,
    appOrigins: new Set(),
    clock,
    speed: 1000,
    faults: new FaultInjector(clock),
    requestLog: new RequestLog(),
  })
  const close = async () => {
    // The desktop closes first, so that it no longer uses the folder when it is removed.
    await desktop.close()
    rmSync(folder, { recursive: true, force: true })
  }
  return { random, randomItem: pick, desktop, close }
}

test(`every request is answered or refused (SEED=${seed})`, async () => {
  const { random, randomItem, desktop, close } = await openTestDesktop()
  const { service } = desktop
  const caller: RequestingDevice = { deviceId: 'odd', origin: 'http://127.0.0.1' }
  const failures: string[] = []

  /** Creates a payload whose fields get their random values when the desktop reads them. */
  const payload = (fixed: object) => {
    const initialFields: Record<string, unknown> = { ...fixed }
    // A drawn value is stored in the target, so repeated reads agree and a failure message can
    // show what the desktop was given.
    return new Proxy(initialFields, {
      get(fields, name) {
        // These reads come from the language, not from the desktop: await looks for `then`, and
        // JSON.stringify for `toJSON`. A random value there would disturb the test itself.
        if (typeof name !== 'string' || name === 'toJSON' || name === 'then') return undefined
        // The own-property check makes inherited names such as `toString` count as unset. A field
        // with a valid value gets it in 70% of cases, undefined in 6% (0.3 × 0.2) and an invalid
        // value in 24%; other fields get undefined in 20% and an invalid value in 80%.
        if (!(name in fields) || !Object.hasOwn(fields, name))
          fields[name] =
            name in VALID_VALUES && random() < 0.7
              ? VALID_VALUES[name]
              : random() < 0.2
                ? undefined
                : randomItem(INVALID_VALUES)
        return fields[name]
      },
    })
  }
  const attempt = async (
    name: string,
    fixed: object,
    sendRequest: (fields: Record<string, unknown>) => unknown,
  ) => {
    const fields = payload(fixed)
    const start = performance.now()
    try {
      await sendRequest(fields)
    } catch (error) {
      // A RequestError is a proper refusal. Other errors are collected instead of thrown, so one
      // run reports all of them.
      if (!(error instanceof RequestError))
        failures.push(
          `${name} ${JSON.stringify(fields).slice(0, 300)}: ${error instanceof Error ? error.stack?.slice(0, 400) : error}`,
        )
    }
    const took = performance.now() - start
    if (took > MAX_RESPONSE_MS)
      failures.push(`${name} ${JSON.stringify(fields).slice(0, 300)}: ${took.toFixed()} ms`)
  }

  // The first git request creates the sample's git history. Send it before the responses are timed.
  await service.requestHandler('git.status')?.({ cwd }, caller)
  for (let time = 0; time < ROUNDS; time++) {
    // The dispatch request is left out here because the next loop sends each command type through
    // it.
    for (const tag of service.names.requests)
      if (tag !== DISPATCH_COMMAND_REQUEST_TAG)
        await attempt(tag, {}, fields => service.requestHandler(tag)?.(fields, caller))
    // The id differs by type and round, as in "thread.create 0", because a command with a known id
    // would be answered without running again.
    for (const type of service.names.commands)
      await attempt(type, { type, commandId: `${type} ${time}` }, fields =>
        service.requestHandler(DISPATCH_COMMAND_REQUEST_TAG)?.(fields, caller),
      )
    for (const tag of service.names.streams)
      await attempt(tag, {}, fields => {
        // Sent values are serialized as they would be for a connection, so one that JSON can't
        // express causes a failure. The stream is stopped right after its start.
        const stop = service.streamHandler(tag)?.(
          fields,
          { send: value => JSON.stringify(value), end() {} },
          caller,
        )
        stop?.()
      })
  }
  await close()
  expect([...new Set(failures)]).toEqual([])
}, 300_000)

/** Query parameters that routes read. */
const QUERY_PARAMS = [
  'cursor',
  'kind',
  'limit',
  'mimeType',
  'name',
  'threadId',
  'type',
  'cwd',
  'grant',
  'path',
  'to',
]
const BODY_FIELDS = [
  'attachmentId',
  'credential',
  'url',
  'prompt',
  'modelId',
  'idempotencyKey',
  'referenceImages',
]
const LOGOUT_ROUTE = 'POST /api/auth/logout'

test(`every HTTP request is answered or refused, and uploaded files can be downloaded (SEED=${seed})`, async () => {
  const { random, randomItem, desktop, close } = await openTestDesktop()
  // Redeems a real pairing code, so that requests get past the authorization and reach the routes'
  // own code.
  const { sessionToken } = desktop.pairing.redeemCode(desktop.pairing.createPairingCode(), '')
  const wrong: string[] = []
  // encodeURIComponent throws on lone surrogates. They are replaced after the cut, because cutting
  // can itself split a pair.
  const invalidTexts = INVALID_VALUES.filter(value => typeof value === 'string').map(value =>
    value.slice(0, 6000).toWellFormed(),
  )
  const fields = (names: readonly string[], value: () => unknown) =>
    Object.fromEntries(names.filter(() => random() < 0.7).map(name => [name, value()]))
  const send = async (at: string, body?: BodyInit) => {
    const [method = '', address = ''] = at.split(' ')
    const start = performance.now()
    const query = new URLSearchParams(
      fields(QUERY_PARAMS, () => randomItem([...invalidTexts, cwd, 'image', 'README.md'])) as Record<
        string,
        string
      >,
    )
    const called = `${method} ${address}?${query}`.slice(0, 300)
    try {
      // Redirects aren't followed: the redirect itself is the answer under test, and its target
      // may come from a random parameter.
      const reply = await fetch(`http://127.0.0.1:${desktop.port}${address}?${query}`, {
        method,
        redirect: 'manual',
        headers: {
          authorization: `Bearer ${sessionToken}`,
          range: String(randomItem(['', 'bytes=0-', 'bytes=9-1'])),
        },
        ...(body !== undefined && { body }),
      })
      const answer = await reply.text()
      // Only status 500 counts as an unexpected error; other error codes are refusals.
      if (reply.status === 500) wrong.push(`${answer}: ${called}`)
      // A successful upload is downloaded again through this same function. That goes just one
      // level deep, since the download address doesn't end with "/upload".
      const { id } = reply.ok && address.endsWith('/upload') ? JSON.parse(answer) : {}
      if (id) await send(`GET /attachments/${id}`)
    } catch (error) {
      // fetch reports network failures with a general message and keeps the actual reason in
      // `cause`.
      wrong.push(`${error instanceof Error ? error.cause : error}: ${called}`)
    }
    const took = performance.now() - start
    if (took > MAX_RESPONSE_MS) wrong.push(`${took.toFixed()} ms: ${called}`)
  }
  for (let time = 0; time < 5 * ROUNDS; time++)
    for (const at of desktop.service.names.routes) {
      // Logging out would end the session that all requests here share, and the rest would only
      // test refusals.
      if (at === LOGOUT_ROUTE) continue
      const invalidBody = JSON.stringify(fields(BODY_FIELDS, () => randomItem(INVALID_VALUES)))
      // fetch throws if a GET request has a body.
      const hasBody = !at.startsWith('GET')
      // Encoding turns "/" into "%2F", which keeps the text in one path segment, and leaves no
      // space that would upset the split in send. The body is either random fields, cut-off JSON,
      // null or empty.
      await send(
        at.replace('*', () => encodeURIComponent(randomItem(invalidTexts).slice(0, 2000))),
        hasBody ? randomItem([invalidBody, '{', 'null', '']) : undefined,
      )
    }
  await close()
  expect([...new Set(wrong)]).toEqual([])
}, 300_000)
