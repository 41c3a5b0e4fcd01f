/*
 * Tests the update signature check from its parts up to the whole: first the hash, then the
 * Ed25519 verifier, then the manifest check that uses them. Node's own crypto gives the reference
 * hashes and makes the key and signature of the second test, while the manifest tests sign with a
 * fixed test key. Each `isProven` helper starts from input that passes and replaces one field at a
 * time, so a false result can be put down to that field.
 */
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { ml_dsa65 } from '@noble/post-quantum/ml-dsa.js'
import { expect, test } from 'vitest'
import { encodePublicKey, signManifest, testSigningKey } from '../../../../scripts/testUpdateManifest'
import { verifyEd25519Signature } from './ed25519Verify'
import { buildTarnUpdateSignaturePayload, verifyTarnMobileManifestSignature } from './manifestSignature'
import { sha512 } from './sha512'
import { utf8ToBytes } from './utf8'

test('SHA-512 gives the same hashes as Node, for messages of any length', () => {
  // Padding takes at least 17 bytes, so 111 is the longest message that fits in one 128-byte
  // block, and 112 needs a second. 127 and 128 are the lengths around a full block.
  for (const length of [0, 1, 111, 112, 127, 128, 300]) {
    const bytes = Uint8Array.from({ length }, (_, at) => at * 7)
    expect(Buffer.from(sha512(bytes)).toString('hex')).toBe(createHash('sha512').update(bytes).digest('hex'))
  }
})

test('a signature is only valid for its own message and key, and in one form', () => {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  // The DER form is a 12-byte header followed by the 32 raw key bytes, which is what the verifier
  // takes.
  const key = new Uint8Array(publicKey.export({ format: 'der', type: 'spki' }).subarray(12))
  const message = utf8ToBytes('the lamp is lit 灯')
  const signature = new Uint8Array(sign(null, message, privateKey))
  const isProven = (change: object) =>
    verifyEd25519Signature({ message, signature, publicKey: key, ...change })
  const flipped = (bytes: Uint8Array, at: number) =>
    bytes.map((byte, index) => (index === at ? byte ^ 1 : byte))
  expect(isProven({})).toBe(true)
  // Byte 0 lies in the signature's first half (the point R), and byte 33 in its second (the number
  // S).
  for (const at of [0, 33]) expect(isProven({ signature: flipped(signature, at) })).toBe(false)
  expect(isProven({ message: flipped(message, 3) })).toBe(false)
  expect(isProven({ publicKey: flipped(key, 5) })).toBe(false)
  // Adding the order of the base point would give a second valid signature for the same message.
  const order = 2n ** 252n + 27742317777372353535851937790883648493n
  const around = signature.slice()
  // S is little-endian, so the addition starts at byte 32 and carries upwards: a sum of 0x1ff
  // leaves 0xff and carries 1. Both numbers are below 2^253, so the result still fits in 32 bytes.
  for (let at = 32, carry = 0n; at < 64; at++) {
    const sum = BigInt(around[at]!) + ((order >> BigInt((at - 32) * 8)) & 0xffn) + carry
    around[at] = Number(sum & 0xffn)
    carry = sum >> 8n
  }
  expect(isProven({ signature: around })).toBe(false)
})

test('an app that was built without a key accepts no manifest', () => {
  const manifest = '{}\n'
  const signed = {
    channelFile: 'android-latest.json',
    manifest,
    signatureBase64: signManifest('android-latest.json', manifest),
  }
  // With no key in the argument, the check uses the built-in one. The test therefore needs an
  // environment in which EXPO_PUBLIC_TARN_UPDATE_KEY doesn't hold the test key.
  expect(verifyTarnMobileManifestSignature(signed)).toBe(false)
  expect(
    verifyTarnMobileManifestSignature({
      ...signed,
      manifestPublicKeySpkiBase64: encodePublicKey(testSigningKey),
    }),
  ).toBe(true)
})

test('if a second key is set, both keys must have signed', () => {
  const manifest = '{}\n'
  const channelFile = 'android-latest.json'
  // The fixed seed gives the same key pair in each run.
  const { publicKey, secretKey } = ml_dsa65.keygen(new Uint8Array(32).fill(7))
  const prefix = '308207b2300b0609608648016503040312038207a100'
  const second = ml_dsa65.sign(utf8ToBytes(buildTarnUpdateSignaturePayload(channelFile, manifest)), secretKey)
  const isProven = (change: object) =>
    verifyTarnMobileManifestSignature({
      channelFile,
      manifest,
      signatureBase64: signManifest(channelFile, manifest),
      manifestPublicKeySpkiBase64: encodePublicKey(testSigningKey),
      pqcSignatureBase64: Buffer.from(second).toString('base64'),
      manifestPqcPublicKeySpkiBase64: Buffer.concat([Buffer.from(prefix, 'hex'), publicKey]).toString(
        'base64',
      ),
      ...change,
    })
  expect(isProven({})).toBe(true)
  expect(isProven({ pqcSignatureBase64: undefined })).toBe(false)
  // The second signature is still valid here, but it can't make up for the first.
  expect(isProven({ signatureBase64: Buffer.alloc(64).toString('base64') })).toBe(false)
  // A well-formed Ed25519 key is refused in this place, because the second key must be of the
  // ML-DSA-65 kind.
  expect(isProven({ manifestPqcPublicKeySpkiBase64: encodePublicKey(testSigningKey) })).toBe(false)
})
