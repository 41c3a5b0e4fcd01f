// Signs updates for test builds, so that journeys can release updates to them.
import { createPrivateKey, createPublicKey, type KeyObject, sign } from 'node:crypto'

/** This key is public. Builds for users must never accept it. */
const PRIVATE_KEY = Buffer.concat([
  Buffer.from('302e020100300506032b657004220420', 'hex'),
  Buffer.alloc(32, 'tarn'),
])

export const testSigningKey: KeyObject = createPrivateKey({ key: PRIVATE_KEY, format: 'der', type: 'pkcs8' })

export const encodePublicKey = (key: KeyObject): string =>
  createPublicKey(key).export({ format: 'der', type: 'spki' }).toString('base64')

/** Signs a manifest in the format of the release tool. */
export const signManifest = (channelFile: string, manifest: string, key = testSigningKey): string =>
  sign(null, Buffer.from(`tarn-update-manifest-v1\n${channelFile}\n${manifest}`), key).toString('base64')

export const createTestManifest = (change: object = {}): string =>
  `${JSON.stringify({
    schemaVersion: 1,
    platform: 'android',
    channel: 'stable',
    version: '1.1.0',
    buildNumber: 10100,
    releaseDate: '2026-12-01',
    releaseNotes: { en: 'The lamp turns smoothly.', zh: '灯转得更平稳了。' },
    fileName: 'Tarn-Android-1.1.0.apk',
    size: 44_040_192,
    sha256: 'a5'.repeat(32),
    ...change,
  })}\n`
