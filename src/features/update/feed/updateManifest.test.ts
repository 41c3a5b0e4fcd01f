/*
 * Tests the path of an update from the manifest's text to the package's URL: parsing, version
 * order, the choice of a newer release, and the rules for mirrors. Most tests build their manifest
 * with `createTestManifest`, passing only the fields that matter to the case, and send its text
 * through the real parser. The Base64 decoder, which the signature check relies on, is tested
 * last.
 */
import { expect, test } from 'vitest'
import { createTestManifest } from '../../../../scripts/testUpdateManifest'
import { decodeTarnUpdateBase64Strict } from './base64'
import { resolveMobileArtifactUrl } from './mobileArtifactUrls'
import { compareSemver } from './semver'
import { isNewerMobileRelease, parseTarnMobileUpdateManifest } from './updateManifest'

// Each row changes one field and names the error it must cause. The parser stops at the first
// problem, so the message also shows that the other checks before it passed.
test.each([
  [{ schemaVersion: '1' }, 'Unsupported mobile update schemaVersion: 1'],
  [{ version: '01.2.3' }, 'Invalid semantic version: 01.2.3'],
  [{ buildNumber: 1.5 }, 'Invalid mobile update buildNumber: 1.5'],
  [{ releaseDate: '2024-05-01T08:00' }, 'Invalid mobile update releaseDate: 2024-05-01T08:00'],
  [{ releaseNotes: { en: 'x', zh: ' ' } }, 'Manifest releaseNotes.zh and releaseNotes.en must be non-empty.'],
  [{ fileName: undefined }, 'Manifest missing fileName.'],
  [{ path: 'other.apk' }, 'Manifest path (other.apk) must match fileName (Tarn-Android-1.1.0.apk).'],
  [
    { mirrorPath: 'a..b.bin' },
    'Manifest mirrorPath must be a safe single-segment .apk or .bin filename: a..b.bin',
  ],
  [{ sha256: 'A5'.repeat(32) }, 'Manifest sha256 must be 64 lowercase hex characters.'],
])('rejects a manifest with %j', (change, reason) => {
  expect(() => parseTarnMobileUpdateManifest(createTestManifest(change))).toThrow(reason)
})

test('sorts versions as the standard defines', () => {
  // Oldest first. Numbers come before words, a longer prerelease after its own beginning, and
  // 1.2.3 after all its prereleases.
  const inOrder = [
    '1.2.3-2',
    '1.2.3-11',
    '1.2.3-alpha',
    '1.2.3-alpha.1',
    '1.2.3-alpha.beta',
    '1.2.3',
    '1.2.10',
    '1.10.0',
  ]
  for (const [at, version] of inOrder.entries()) {
    // Compares each pair in both directions, and each version with itself, so the expected signs
    // follow from the positions alone.
    const signs = inOrder.map(other => Math.sign(compareSemver(other, version)))
    expect(signs).toEqual(inOrder.map((_, index) => Math.sign(index - at)))
  }
  expect(compareSemver('1.2.3+7', '1.2.3')).toBe(0)
})

test('of two builds of one version, the later is newer', () => {
  const candidate = parseTarnMobileUpdateManifest(createTestManifest({ version: ' 1.1.0 ' }))
  const isNewer = (currentBuildNumber?: number) =>
    isNewerMobileRelease({ candidate, currentVersion: '1.1.0', currentBuildNumber })
  // The test manifest has build 10100, so only 10099 is older. Without a known build number, the
  // same version doesn't count as newer.
  expect([isNewer(10099), isNewer(10100), isNewer()]).toEqual([true, false, false])
})

test('packages are only downloaded over HTTPS', () => {
  const manifest = parseTarnMobileUpdateManifest(createTestManifest({ mirrorPath: 'latest.bin' }))
  const at = (feed: string, allowLoopback = false) =>
    resolveMobileArtifactUrl(feed, manifest, { allowLoopback })
  // This feed is on the storage domain, so `mirrorPath` is used as the name. The missing slash at
  // the end of the feed's URL is added.
  expect(at('https://tarn.storage.example/mobile')).toBe('https://tarn.storage.example/mobile/latest.bin')
  expect(() => at('http://updates.tarn.example/')).toThrow('must use HTTPS')
  // Without `allowLoopback`, this machine is refused even over HTTPS.
  expect(() => at('https://localhost/')).toThrow('must use HTTPS')
  expect(at('http://127.0.0.1:8/', true)).toBe('http://127.0.0.1:8/Tarn-Android-1.1.0.apk')
  expect(() => at('https://user@updates.tarn.example/')).toThrow('credentials')
})

// "QR==" differs from "QQ==" only in the last four bits, which belong to no full byte, so both
// give 0x41. Wrong padding and empty text give null.
test.each([
  ['QQ==', [0x41]],
  ['QR==\n', [0x41]],
  ['QQ=', null],
  ['Q===', null],
  ['', null],
])('decodes the Base64 text %j', (text, bytes) => {
  const decoded = decodeTarnUpdateBase64Strict(text)
  // `decoded &&` lets null through, so that it can be compared with the expected null.
  expect(decoded && [...decoded]).toEqual(bytes)
})
