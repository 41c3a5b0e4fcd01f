// The update feed on two simulated mirrors, signed with test keys.
import { generateKeyPairSync } from 'node:crypto'
import { expect, test } from 'vitest'
import {
  createTestManifest,
  encodePublicKey,
  signManifest,
  testSigningKey,
} from '../../../../scripts/testUpdateManifest'
import { checkMobileUpdateFeed, type UpdateCheckOptions } from './feedClient'

const CHANNEL = 'android-latest.json'
const FIRST = 'https://updates.tarn.example/mobile/'
const SECOND = 'https://tarn.storage.example/mobile/'

/**
 * By default the signature fits the text. The tests of rejection pass one made for something else.
 */
const feed = (manifest: string, signature = signManifest(CHANNEL, manifest)) => ({
  [CHANNEL]: manifest,
  [`${CHANNEL}.sig`]: signature,
})

/**
 * File names with their contents, a server that doesn't answer, or one that answers everything
 * with 404.
 */
type Mirror = Record<string, string> | 'hangs' | null

/**
 * Returns the promise without awaiting it, so a test can expect a rejection. `requestedUrls` fills
 * up while the check runs, so read it after the answer.
 */
function check(first: Mirror, second: Mirror = null, options: UpdateCheckOptions = {}) {
  const requestedUrls: string[] = []
  const fetchImpl = (async (address: string, { signal }: RequestInit) => {
    const url = new URL(address)
    requestedUrls.push(address)
    const mirror = address.startsWith(FIRST) ? first : second
    // Ends only through the abort signal, so these requests last as long as `timeoutMs`.
    if (mirror === 'hangs')
      await new Promise((_, late) => signal?.addEventListener('abort', () => late(signal.reason)))
    // '/mobile/android-latest.json' is looked up as 'android-latest.json'. A name that isn't there
    // becomes a 404.
    const text = typeof mirror === 'object' ? mirror?.[url.pathname.replace('/mobile/', '')] : undefined
    return new Response(text ?? '', { status: text === undefined ? 404 : 200 })
  }) as typeof fetch
  const manifestPublicKey = encodePublicKey(testSigningKey)
  // With version and build number both given, the check doesn't ask the phone for the installed
  // ones.
  const answer = checkMobileUpdateFeed({
    mirrors: [FIRST, SECOND].map(feedUrl => ({ feedUrl, manifestPublicKey })),
    fetchImpl,
    currentVersion: '1.0.17',
    currentBuildNumber: 10017,
    ...options,
  })
  return { answer, requestedUrls }
}

test('offers a newer release with the URLs of all mirrors, the storage service last', async () => {
  // The first mirror answers 404, so the manifest comes from the second. Its package URL is
  // nevertheless expected last, and once, although its feed is passed on twice.
  const { answer } = check(null, feed(createTestManifest()))
  expect(await answer).toMatchObject({
    status: 'available',
    sourceFeedUrl: SECOND,
    manifest: { version: '1.1.0', path: 'Tarn-Android-1.1.0.apk' },
    artifactUrls: [`${FIRST}Tarn-Android-1.1.0.apk`, `${SECOND}Tarn-Android-1.1.0.apk`],
  })
})

test("uses the first verified manifest, and skips a mirror that doesn't respond", async () => {
  // The same version and build as the installed ones. The second mirror has a newer release but
  // isn't asked: the two requests are the manifest and the signature of the first.
  const old = feed(createTestManifest({ version: '1.0.17', buildNumber: 10017 }))
  const current = check(old, feed(createTestManifest()))
  expect((await current.answer).status).toBe('up-to-date')
  expect(current.requestedUrls).toHaveLength(2)
  expect((await check('hangs', feed(createTestManifest()), { timeoutMs: 20 }).answer).sourceFeedUrl).toBe(
    SECOND,
  )
})

/**
 * A valid key, but not the one the mirrors are configured with.
 */
const stranger = generateKeyPairSync('ed25519').privateKey
/**
 * The second mirror fails too, with a 404. The check reports the first failure, so this text has
 * to name the first mirror.
 */
const notSigned = `Signature verification failed on ${FIRST}`
// The first four fail at the signature. The last two are signed correctly, so they get as far as
// the checks of the content.
test.each([
  [
    'a manifest with one changed byte',
    feed(createTestManifest({ size: 2 }), signManifest(CHANNEL, createTestManifest())),
    notSigned,
  ],
  [
    'the signature of another release',
    feed(createTestManifest(), signManifest(CHANNEL, createTestManifest({ size: 2 }))),
    notSigned,
  ],
  [
    'the signature of another key',
    feed(createTestManifest(), signManifest(CHANNEL, createTestManifest(), stranger)),
    notSigned,
  ],
  [
    "the other platform's signature",
    feed(createTestManifest(), signManifest('ios-latest.json', createTestManifest())),
    notSigned,
  ],
  ['an unsafe package name', feed(createTestManifest({ fileName: '../a.apk' })), /safe single-segment .apk/],
  ['a manifest for another platform', feed(createTestManifest({ platform: 'ios' })), /Platform mismatch/],
])('rejects %s, with the reason', async (_, mirror, reason) => {
  await expect(check(mirror).answer).rejects.toThrow(reason)
})

test('iPhones read their own feed and get no package', async () => {
  const manifest = createTestManifest({ platform: 'ios' })
  const mirror = {
    'ios-latest.json': manifest,
    'ios-latest.json.sig': signManifest('ios-latest.json', manifest),
  }
  // Without package URLs the result lacks both artifact fields, hence `undefined` rather than an
  // empty list.
  const result = await check(mirror, null, { platform: 'ios' }).answer
  expect([result.status, result.artifactUrls, result.manifest.fileName]).toEqual([
    'available',
    undefined,
    undefined,
  ])
})
