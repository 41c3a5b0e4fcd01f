// The two kinds of public keys that can sign a release. They are recognized by their length and first bytes.
import { decodeTarnUpdateBase64Strict } from './base64'

export type SignatureKeyAlgorithm = 'ed25519' | 'ml-dsa-65'

/**
 * `length` counts the prefix and the raw key: 12 + 32 = 44 bytes, and 22 + 1952 = 1974 bytes. A
 * change to one prefix must keep that sum.
 */
const KEY_FORMATS: Readonly<Record<SignatureKeyAlgorithm, { length: number; prefix: readonly number[] }>> = {
  ed25519: { length: 44, prefix: [0x30, 0x2a, 0x30, 0x05, 0x06, 0x03, 0x2b, 0x65, 0x70, 0x03, 0x21, 0x00] },
  'ml-dsa-65': {
    length: 1974,
    prefix: [
      0x30, 0x82, 0x07, 0xb2, 0x30, 0x0b, 0x06, 0x09, 0x60, 0x86, 0x48, 0x01, 0x65, 0x03, 0x04, 0x03, 0x12,
      0x03, 0x82, 0x07, 0xa1, 0x00,
    ],
  },
}

/**
 * Gives null for a null input too, since its length is then undefined and equals neither format's.
 * The result is a view into `spki`, not a copy.
 */
function extractKey(algorithm: SignatureKeyAlgorithm, spki: Uint8Array | null): Uint8Array | null {
  const { length, prefix } = KEY_FORMATS[algorithm]
  if (spki?.length !== length || !prefix.every((byte, at) => spki[at] === byte)) return null
  return spki.subarray(prefix.length)
}

export function detectTarnUpdateManifestPublicKeyAlgorithm(spkiBase64: string): SignatureKeyAlgorithm | null {
  const spki = decodeTarnUpdateBase64Strict(spkiBase64)
  // The two lengths differ, so at most one format matches and the order of the search doesn't
  // affect the result.
  return (['ml-dsa-65', 'ed25519'] as const).find(algorithm => extractKey(algorithm, spki)) ?? null
}

/**
 * Null if the text can't be decoded or holds the other kind of key, so callers must check before
 * they verify.
 */
export const extractEd25519PublicKeyFromSpkiBase64 = (spkiBase64: string) =>
  extractKey('ed25519', decodeTarnUpdateBase64Strict(spkiBase64))

export const extractMlDsa65PublicKeyFromSpkiBase64 = (spkiBase64: string) =>
  extractKey('ml-dsa-65', decodeTarnUpdateBase64Strict(spkiBase64))
