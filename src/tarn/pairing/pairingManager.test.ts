import { beforeEach, describe, expect, test } from 'vitest'
import { createPlatformHttpClient } from '../platformHttpClient'
import type { KeyValueStore, SecretStore } from '../storageInterfaces'
import { ManualClock, settle } from '../testing/manualClock'
import { type PairingEvent, PairingManager } from './pairingManager'
import { currentPairingScope } from './pairingStorageScope'
import { PairingStore } from './pairingStore'

const STUDIO = 'http://studio.local:4870'
const LAPTOP = 'http://laptop.local:4870'
const ATTIC = 'http://attic.local:4870'
const SIGN_OUT_UNFINISHED = /^Sign-out is not finished/

type FakeResponse = { status?: number; body?: unknown } | 'silence' | 'lost'

let clock: ManualClock
let texts: Map<string, string>
let secrets: Map<string, string>
/** The stores throw an error for keys that contain one of these texts. */
let refusedKeys: Set<string>
let responses: Map<string, FakeResponse>
/** Whether the phone blocks all requests. */
let blocksRequests: boolean
let requests: { url: string; headers: Record<string, string>; body: unknown }[]
let calls: string[]
let events: PairingEvent[]
let confirmsPairing: boolean
let isPhoneRemoved: boolean
let foregroundReached: Promise<void>
/** Responses to sign-in codes wait for this. */
let responsesReleased: Promise<void>

beforeEach(() => {
  clock = new ManualClock()
  texts = new Map()
  secrets = new Map()
  refusedKeys = new Set()
  responses = new Map()
  blocksRequests = false
  requests = []
  calls = []
  events = []
  confirmsPairing = true
  isPhoneRemoved = false
  foregroundReached = Promise.resolve()
  responsesReleased = Promise.resolve()
})

function throwIfRefused(key: string): void {
  if ([...refusedKeys].some(word => key.includes(word))) throw new Error(`The store refuses ${key}`)
}

const store: KeyValueStore = {
  get: key => texts.get(key) ?? null,
  set(key, text) {
    throwIfRefused(key)
    texts.set(key, text)
  },
  remove(key) {
    throwIfRefused(key)
    texts.delete(key)
  },
  keys: () => [...texts.keys()],
}
const secretStore: SecretStore = {
  read: async key => secrets.get(key) ?? null,
  async write(key, text) {
    throwIfRefused(key)
    secrets.set(key, text)
  },
  async remove(key) {
    throwIfRefused(key)
    secrets.delete(key)
  },
}

/** Starts the app with the data that an earlier run has left in the stores. */
async function startApp(
  beforeRestore?: (phone: PairingManager) => void,
  secrets: SecretStore = secretStore,
): Promise<PairingManager> {
  const stored = new PairingStore(store, secrets)
  let ids = 0
  const phone = new PairingManager({
    clock,
    pairingStore: stored,
    http: createPlatformHttpClient({
      clock,
      loadNative: async () => null,
      standard: (input, init = {}) => {
        if (blocksRequests)
          return Promise.reject(new TypeError('The Internet connection appears to be offline.'))
        const url = String(input)
        if (url.endsWith('/api/auth/session') && !responses.has('/api/auth/session'))
          return Promise.resolve(new Response(null, { status: 401 }))
        const headers = Object.fromEntries(new Headers(init.headers))
        requests.push({ url, headers, body: init.body && JSON.parse(String(init.body)) })
        const path = new URL(url).pathname
        const answer = responses.get(path) ?? {
          body: path.endsWith('logout')
            ? { revoked: true }
            : { sessionToken: `token of ${url.slice(7, 13)}` },
        }
        return new Promise((resolve, reject) => {
          init.signal?.addEventListener('abort', () => reject(new Error('aborted')))
          if (answer === 'silence') return
          if (answer === 'lost') return reject(new TypeError('The network connection was lost.'))
          const reply = Response.json(answer.body ?? {}, { status: answer.status ?? 200 })
          if (path.endsWith('logout')) resolve(reply)
          else responsesReleased.then(() => resolve(reply))
        })
      },
    }),
    phoneName: () => 'Mia’s phone (blue)',
    newId: () => `phone-${texts.size}-${ids++}`,
    whenInForeground: () => foregroundReached,
    confirmPairing: async host => {
      calls.push(`asks about ${host}`)
      return confirmsPairing
    },
    isPhoneRemoved: () => isPhoneRemoved,
    appOrigin: STUDIO,
    repeatsLaunchLink: true,
    onEvent: event => events.push(event),
    releaseAdapter: ({ desktop }) => calls.push(`releases ${desktop.name}`),
    forgetComputer: (fingerprint, keepsChoices) =>
      calls.push(`forgets ${fingerprint}${keepsChoices ? ' except choices' : ''}`),
    refresh: async () => void calls.push('reads the workspace'),
    log: line => calls.push(line),
  })
  beforeRestore?.(phone)
  await phone.restorePairing(stored.readDataForFirstFrame())
  return phone
}

const logouts = () => requests.filter(({ url }) => url.endsWith('logout'))
const lastError = () => events.findLast(event => 'error' in event)
const code = (origin: string, token = 'CODE') => `${origin}/pair#token=${token}`

test('exchanges a code for a token once, and restores the pairing after a restart', async () => {
  const phone = await startApp()
  expect(await phone.pair(code(STUDIO))).toBe(true)
  expect(requests).toEqual([
    {
      url: `${STUDIO}/api/auth/bootstrap/bearer`,
      headers: expect.objectContaining({ 'user-agent': 'TarnMobile/1.0 (Mia s phone blue)' }),
      body: { credential: 'CODE' },
    },
  ])
  expect(calls).toEqual(['reads the workspace'])
  expect(JSON.stringify([...texts])).not.toContain('token of')
  expect(currentPairingScope()).toBe(JSON.stringify([STUDIO, phone.current?.desktop.deviceId]))

  const again = await startApp()
  expect(again.current).toEqual(phone.current)
  expect(events.at(-1)).toEqual({ kind: 'restored', pairing: phone.current })
})

test.each<[string, FakeResponse, RegExp]>([
  ['was already used', { status: 401 }, /already used or has expired/],
  ['causes a server error', { status: 500 }, /refused the sign-in/],
  ['gets an empty response', { body: { sessionToken: '' } }, /refused the sign-in/],
  ['gets no response', 'silence', /Can't reach your computer\. Check/],
])('shows a plain message if the code %s', async (_, response, expectedMessage) => {
  responses.set('/api/auth/bootstrap/bearer', response)
  const phone = await startApp()
  const paired = phone.pair(code(STUDIO))
  await clock.advance(11_999)
  expect(requests).toHaveLength(1)
  await clock.advance(1)
  expect(await paired).toBe(false)
  expect(lastError()).toMatchObject({ kind: 'not paired', error: expect.stringMatching(expectedMessage) })
  expect([secrets.size, phone.current, clock.pendingTimers]).toEqual([0, null, 0])
})

test("doesn't send a code again if its response was lost", async () => {
  responses.set('/api/auth/bootstrap/bearer', 'lost')
  const phone = await startApp()
  expect(await phone.pair(code(STUDIO))).toBe(false)
  await clock.advance(60_000)
  expect(requests).toHaveLength(1)
})

describe('a phone that blocks the first request and then asks the user for permission', () => {
  let answer: (mayReach: boolean) => void
  let phone: PairingManager
  let paired: Promise<boolean>

  beforeEach(async () => {
    phone = await startApp()
    blocksRequests = true
    foregroundReached = new Promise(resolve => {
      answer = mayReach => {
        blocksRequests = !mayReach
        resolve()
      }
    })
    paired = phone.pair(code(STUDIO))
    await clock.advance(20_000)
    expect([requests, events.at(-1)]).toEqual([[], { kind: 'pairing' }])
  })

  test.each([true, false])('sends the code only after the user has given permission: %s', async mayReach => {
    answer(mayReach)
    expect([await paired, requests.length]).toEqual([mayReach, Number(mayReach)])
    expect(lastError()).toEqual(mayReach ? undefined : expect.objectContaining({ kind: 'not paired' }))
  })

  test.each([
    ['cancelled', () => phone.cancelPairing()],
    ['signed out', () => phone.signOut()],
  ])('never sends the code if the user has %s meanwhile', async (_, leave) => {
    await leave()
    expect(await paired).toBe(false)
    answer(true)
    await settle()
    expect(requests).toEqual([])
  })
})

test('reports an unreachable computer after one second', async () => {
  const phone = await startApp()
  blocksRequests = true
  const paired = phone.pair(code(STUDIO))
  await clock.advance(999)
  expect(lastError()).toBeUndefined()
  await clock.advance(1)
  expect([await paired, lastError()?.kind]).toEqual([false, 'not paired'])
})

test('pairs with a slow computer, even if the app was put in the background meanwhile', async () => {
  responses.set('/api/auth/session', 'silence')
  const phone = await startApp()
  foregroundReached = new Promise(() => {})
  const paired = phone.pair(code(STUDIO))
  await clock.advance(1000)
  expect(await paired).toBe(true)
})

test('moving to another computer signs the phone out of the first one', async () => {
  const phone = await startApp()
  await phone.pair(code(STUDIO))
  texts.set('tarn.mobile.http%3A%2F%2Flaptop.local%3A4870.selection', '{"projectIds":["p"],"tarnbotIds":[]}')
  calls = []
  expect(await phone.pair(code(LAPTOP))).toBe(true)
  expect(calls).toEqual(['releases studio.local', 'reads the workspace'])
  expect(logouts()).toEqual([
    expect.objectContaining({
      url: `${STUDIO}/api/auth/logout`,
      headers: { authorization: 'Bearer token of studio' },
    }),
  ])
  expect(events.findLast(event => event.kind === 'paired')?.selection?.projectIds).toEqual(['p'])
})

test('two windows leave no device signed in on a computer, whichever of them pairs or signs out last', async () => {
  const [one, other] = [await startApp(), await startApp()]
  const revoked = () =>
    logouts().map(({ headers }) => headers.authorization?.slice('Bearer token of '.length))
  await one.pair(code(STUDIO))
  await other.pair(code(LAPTOP))
  expect(revoked()).toEqual(['studio'])
  const { desktop } = one.current!
  desktop.name = 'Studio'
  one.savePairedComputer(one.current!)
  expect((await startApp()).current).toEqual(other.current)
  await one.signOut()
  expect(revoked()).toEqual(['studio', 'studio', 'laptop'])
  expect(secrets.size).toBe(0)
})

test('scanning a code twice in a row keeps the pairing', async () => {
  const phone = await startApp()
  expect([await phone.pair(code(STUDIO)), await phone.pair(code(STUDIO))]).toEqual([true, true])
  expect([phone.current?.identity.bearer, logouts()]).toEqual(['token of studio', []])
})

describe('a cancelled pairing', () => {
  let phone: PairingManager
  let answer: () => void
  const loggedOut = () => logouts().map(({ url }) => new URL(url).origin)

  beforeEach(async () => {
    phone = await startApp()
    await phone.pair(code(STUDIO))
    events = []
    responsesReleased = new Promise(resolve => {
      answer = resolve
    })
  })

  test.each<[string, (() => Promise<unknown>) | null, string, string[]]>([
    ['changes nothing, and its credential is revoked', null, STUDIO, [LAPTOP]],
    ['allows pairing with another computer', () => phone.pair(code(ATTIC)), ATTIC, [STUDIO, LAPTOP]],
    ['can be started again with the same code', () => phone.pair(code(LAPTOP)), LAPTOP, [STUDIO]],
    ['stays cancelled after a sign-out', () => phone.signOut(), '', [STUDIO, LAPTOP]],
  ])('%s', async (_, next, pairedWith, signedOutFrom) => {
    const paired = phone.pair(code(LAPTOP))
    await settle()
    phone.cancelPairing()
    expect([await paired, events.at(-1)]).toEqual([false, { kind: 'settled' }])
    const then = next?.()
    await settle()
    answer()
    await then
    await settle()
    expect([phone.current?.identity.origin ?? '', loggedOut().sort()]).toEqual([
      pairedWith,
      signedOutFrom.sort(),
    ])
    expect((await startApp()).current).toEqual(phone.current)
    expect(lastError()).toBeUndefined()
  })

  test('leaves the phone paired with one computer and signed out of the other, whenever it is cancelled', async () => {
    const ends = new Set<string>()
    for (let turns = 0; turns < 60; turns++) {
      const from = phone.current!.identity.origin
      const to = from === STUDIO ? LAPTOP : STUDIO
      requests = []
      const paired = phone.pair(code(to))
      await settle()
      answer()
      for (let turn = 0; turn < turns; turn++) await Promise.resolve()
      phone.cancelPairing()
      const belongsTo = (await paired) ? to : from
      await settle()
      expect([turns, phone.current?.identity.origin, loggedOut()]).toEqual([
        turns,
        belongsTo,
        [belongsTo === to ? from : to],
      ])
      expect((await startApp()).current).toEqual(phone.current)
      ends.add(belongsTo === to ? 'paired' : 'stayed')
      responsesReleased = new Promise(resolve => {
        answer = resolve
      })
    }
    expect([...ends]).toEqual(['stayed', 'paired'])
  })
})

test("a new pairing that can't be stored leaves the old one intact", async () => {
  const phone = await startApp()
  await phone.pair(code(STUDIO))
  const before = [...texts, ...secrets]
  refusedKeys.add('mobile.pairing')
  expect(await phone.pair(code(LAPTOP))).toBe(false)
  expect([...texts, ...secrets]).toEqual(before)
  expect(phone.current?.identity.origin).toBe(STUDIO)
  expect(calls).toContain('[mobile] pairing failed')
  refusedKeys.clear()
  expect((await startApp()).current).toEqual(phone.current)
})

test('signing out revokes the token and removes everything of the computer from the phone', async () => {
  const phone = await startApp()
  await phone.pair(code(STUDIO))
  const first = phone.signOut()
  expect([phone.current, currentPairingScope()]).toEqual([null, null])
  expect(phone.signOut()).toBe(first)
  expect(await phone.pair(code(LAPTOP))).toBe(false)
  await first
  expect([secrets.size, logouts().length]).toEqual([0, 1])
  expect([...texts.keys()].filter(key => !key.startsWith('tarn.mobile.logout.'))).toEqual([])
  expect(calls).toContain(`forgets ${STUDIO}`)
  expect(events.slice(-3).map(({ kind }) => kind)).toEqual(['signing out', 'signed out', 'settled'])
})

test.each([
  ['everything if a sign-out was interrupted before anything but the credential was deleted', false, ''],
  ["all but the user's choices if the browser can't store the credential", true, ' except choices'],
])('a start without the credential deletes %s', async (_, isPerWindow, exception) => {
  await (await startApp()).pair(code(STUDIO))
  secrets.clear()
  calls = []
  await startApp(undefined, { ...secretStore, isPerWindow })
  expect(calls).toEqual([`forgets ${STUDIO}${exception}`])
  expect([...texts.keys()]).toEqual([])
})

test.each<[string, FakeResponse, string | null, boolean]>([
  ['finishes if the computer is unreachable, but the credential was deleted', 'silence', null, true],
  [
    "doesn't finish if the computer doesn't confirm, and the credential can't be deleted",
    {},
    'identity',
    false,
  ],
  [
    "finishes if the computer confirms, but the credential can't be deleted",
    { body: { revoked: true } },
    'identity',
    true,
  ],
])('a sign-out %s', async (_, response, refused, finishes) => {
  const phone = await startApp()
  await phone.pair(code(STUDIO))
  responses.set('/api/auth/logout', response)
  if (refused) refusedKeys.add(refused)
  const done = phone.signOut().then(
    () => true,
    (failure: Error) => !SIGN_OUT_UNFINISHED.test(failure.message),
  )
  await clock.advance(8000)
  expect(await done).toBe(finishes)
  if (finishes) return
  // Until the sign-out has finished, neither this run nor the next one may use the pairing.
  expect(lastError()).toMatchObject({ kind: 'not signed out' })
  const later = await startApp()
  expect(later.current).toBeNull()
  refusedKeys.clear()
  responses.clear()
  await later.signOut()
  expect([secrets.size, texts.has('tarn.mobile.pairing')]).toEqual([0, false])
})

test('a sign-out during a pairing leaves no pairing behind', async () => {
  for (const turns of [0, 1, 5, 20, 60]) {
    const phone = await startApp()
    const paired = phone.pair(code(STUDIO))
    for (let turn = 0; turn < turns; turn++) await Promise.resolve()
    await phone.signOut()
    await paired
    await settle()
    expect([phone.current, secrets.size, texts.has('tarn.mobile.pairing')]).toEqual([null, 0, false])
  }
})

test("deletes a record without a credential, and doesn't trust one with the credential of another computer", async () => {
  await (await startApp()).pair(code(STUDIO))
  const [key = '', identity = ''] = [...secrets][0] ?? []
  secrets.set(key, identity.replaceAll('studio', 'laptop'))
  expect((await startApp()).current).toBeNull()
  expect(lastError()).toMatchObject({ needsSignOut: true, error: expect.stringMatching(SIGN_OUT_UNFINISHED) })
  secrets.clear()
  expect((await startApp()).current).toBeNull()
  expect(texts.size).toBe(0)
})

test('restores the pairing from the credential alone in a browser that was killed right after pairing', async () => {
  const inBrowser = { ...secretStore, endsWithApp: true as const }
  const phone = await startApp(undefined, inBrowser)
  await phone.pair(code('http://laptop.local:4870'))
  const earlier = new Map(texts)
  await phone.pair(code(STUDIO))
  for (const storedTexts of [new Map(), earlier]) {
    texts = new Map(storedTexts)
    const again = await startApp(undefined, inBrowser)
    expect(again.current).toEqual(phone.current)
    expect(currentPairingScope()).toBe(JSON.stringify([STUDIO, phone.current?.desktop.deviceId]))
  }
  // A phone's keychain may still contain the credential of an app that was deleted.
  texts.clear()
  expect((await startApp()).current).toBeNull()
  await phone.signOut()
  texts.clear()
  expect((await startApp(undefined, inBrowser)).current).toBeNull()
})

test('an app that was started while the phone was locked restores its pairing once the user opens it', async () => {
  const before = await startApp()
  await before.pair(code(STUDIO))
  const { read } = secretStore
  secretStore.read = () => Promise.reject(new Error('The phone is locked'))
  let unlock = () => {}
  foregroundReached = new Promise(resolve => {
    unlock = resolve
  })
  events = []
  const starting = startApp()
  await settle()
  expect(events).toEqual([])
  secretStore.read = read
  unlock()
  expect((await starting).current).toEqual(before.current)
})

test("a locked phone doesn't lose its pairing", async () => {
  await (await startApp()).pair(code(STUDIO))
  const { read } = secretStore
  secretStore.read = async () => {
    throw new Error('The phone is locked')
  }
  expect((await startApp()).current).toBeNull()
  expect(lastError()).toMatchObject({ kind: 'not restored', needsSignOut: true })
  secretStore.read = read
  expect((await startApp()).current?.identity.origin).toBe(STUDIO)
})

test('asks about a link that arrives before the stored pairing was loaded, even on a locked phone', async () => {
  await (await startApp()).pair(code(STUDIO))
  confirmsPairing = false
  const { read } = secretStore
  for (const locked of [false, true]) {
    if (locked) secretStore.read = () => Promise.reject(new Error('The phone is locked'))
    let outcome: Promise<string> | undefined
    await startApp(phone => {
      outcome = phone.redeemIncomingPairing('tarn://pair?origin=http://laptop.local:4870&token=CODE')
    })
    expect([locked, await outcome]).toEqual([locked, 'declined'])
  }
  secretStore.read = read
})

test('asks before a link from outside pairs a new phone, unless the app was loaded from that computer', async () => {
  const phone = await startApp()
  confirmsPairing = false
  expect(await phone.redeemIncomingPairing(code(LAPTOP))).toBe('declined')
  expect([requests, calls, phone.current]).toEqual([[], ['asks about laptop.local:4870'], null])
  confirmsPairing = true
  expect(await phone.redeemIncomingPairing(code(LAPTOP), true)).toBe('paired')

  await phone.signOut()
  calls = []
  expect(await phone.redeemIncomingPairing(code(STUDIO, 'OTHER'))).toBe('paired')
  expect(calls).toEqual(['reads the workspace'])
})

test('asks before a link from outside moves the phone to another computer, and redeems each link once', async () => {
  const phone = await startApp()
  const link = (origin: string) => `tarn://pair?${new URLSearchParams({ origin, token: 'CODE' })}`
  const both = [phone.redeemIncomingPairing(link(STUDIO)), phone.redeemIncomingPairing(` ${link(STUDIO)}`)]
  expect(await Promise.all(both)).toEqual(['paired', 'paired'])
  expect(await phone.redeemIncomingPairing(link(STUDIO))).toBe('paired')
  expect([requests.length, calls]).toEqual([1, ['reads the workspace']])

  confirmsPairing = false
  expect(await phone.redeemIncomingPairing(link(LAPTOP))).toBe('declined')
  expect(calls.at(-1)).toBe('asks about laptop.local:4870')
  expect([requests.length, phone.current?.identity.origin]).toEqual([1, STUDIO])
  confirmsPairing = true
  const questions = calls.length
  // The page that is still open for the link doesn't ask again. A user who opens the link again wants it after all.
  expect(await phone.redeemIncomingPairing(link(LAPTOP))).toBe('declined')
  expect(calls).toHaveLength(questions)
  expect(await phone.redeemIncomingPairing(link(LAPTOP), true)).toBe('paired')
  // The link of the first computer again. This is a new request, so the computer decides.
  responses.set('/api/auth/bootstrap/bearer', { status: 401 })
  expect(await phone.redeemIncomingPairing(link(STUDIO), true)).toBe('failed')
  // Android passes the link that once started the app to later starts, too. Only a link that failed is tried again.
  for (const app of [phone, await startApp()])
    expect(await app.redeemIncomingPairing(link(ATTIC))).toBe('failed')
  expect(calls.filter(what => what === 'asks about attic.local:4870')).toHaveLength(2)
  responses.set('/api/auth/bootstrap/bearer', 'silence')
  const before = requests.length
  for (const origin of [LAPTOP, STUDIO])
    expect(await (await startApp()).redeemIncomingPairing(link(origin))).toBe('declined')
  expect(requests).toHaveLength(before)
  expect(events.filter(event => event.kind === 'not paired')).toHaveLength(3)
  expect(() => phone.redeemIncomingPairing('tarn://pair?token=CODE')).toThrow('sign-in code')
})

test("a used link to the phone's own computer isn't tried again at later starts", async () => {
  await (await startApp()).pair(code(STUDIO))
  const before = requests.length
  // Only status 401 says that the code was used. After a 503, the link is tried again.
  for (const status of [503, 401, 401]) {
    responses.set('/api/auth/bootstrap/bearer', { status })
    await (await startApp()).redeemIncomingPairing(code(STUDIO, 'EARLIER'))
  }
  expect(requests).toHaveLength(before + 2)
  expect(events.some(event => event.kind === 'not paired')).toBe(false)
})

test('a phone that its computer has removed reports why a link to that computer failed', async () => {
  const phone = await startApp()
  await phone.redeemIncomingPairing(code(STUDIO))
  isPhoneRemoved = true
  responses.set('/api/auth/bootstrap/bearer', { status: 401 })
  for (const token of ['CODE', 'OTHER']) {
    events = []
    expect(await phone.redeemIncomingPairing(code(STUDIO, token), true)).toBe('failed')
    expect(lastError()).toMatchObject({ error: expect.stringMatching(/already used or has expired/) })
  }
})

test("reports why a link failed if the phone couldn't restore its pairing with that computer", async () => {
  await (await startApp()).pair(code(STUDIO))
  responses.set('/api/auth/bootstrap/bearer', { status: 401 })
  const { read } = secretStore
  secretStore.read = () => Promise.reject(new Error('The phone is locked'))
  const phone = await startApp()
  secretStore.read = read
  expect(await phone.redeemIncomingPairing(code(STUDIO, 'OTHER'), true)).toBe('failed')
  expect(lastError()).toMatchObject({ error: expect.stringMatching(/already used or has expired/) })
})

describe('a link that the user opens during a sign-out', () => {
  let phone: PairingManager
  let outcome: Promise<string>

  async function openLinkDuringSignOut(): Promise<void> {
    phone = await startApp()
    await phone.pair(code(STUDIO))
    responses.set('/api/auth/logout', 'silence')
    phone.signOut().catch(() => {})
    outcome = phone.redeemIncomingPairing(code(LAPTOP), true)
    await clock.advance(7999)
    expect(requests.filter(({ url }) => url.startsWith(LAPTOP))).toEqual([])
  }

  test.each([
    ['finished', 'signed out'],
    ['failed', 'not signed out'],
  ])('pairs the phone once the sign-out has %s', async (_, end) => {
    const { remove } = secretStore
    if (end === 'not signed out') secretStore.remove = () => Promise.reject(new Error('The store is locked'))
    await openLinkDuringSignOut()
    await clock.advance(1)
    secretStore.remove = remove
    expect([await outcome, phone.current?.identity.origin]).toEqual(['paired', LAPTOP])
    expect(events.map(({ kind }) => kind).slice(-3)).toEqual([end, 'paired', 'settled'])
    expect((await startApp()).current).toEqual(phone.current)
  })

  test('gives way to another link that the user opens later', async () => {
    await openLinkDuringSignOut()
    const later = phone.redeemIncomingPairing(code(ATTIC), true)
    await clock.advance(1)
    expect([await outcome, await later, phone.current?.identity.origin]).toEqual([
      'declined',
      'paired',
      ATTIC,
    ])
    expect(requests.filter(({ url }) => url.startsWith(LAPTOP))).toEqual([])
  })

  test('can be cancelled', async () => {
    await openLinkDuringSignOut()
    phone.cancelPairing()
    await clock.advance(1)
    expect([await outcome, phone.current, requests.length]).toEqual(['declined', null, 2])
    expect(events.at(-1)).toEqual({ kind: 'settled' })
  })
})
