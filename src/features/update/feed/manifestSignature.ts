// Verifies that the manifest of the latest release was signed with the release key.
import { ml_dsa65 } from '@noble/post-quantum/ml-dsa.js'
import { decodeTarnUpdateBase64Strict } from './base64'
import { verifyEd25519Signature } from './ed25519Verify'
import {
  detectTarnUpdateManifestPublicKeyAlgorithm,
  extractEd25519PublicKeyFromSpkiBase64,
  extractMlDsa65PublicKeyFromSpkiBase64,
  type SignatureKeyAlgorithm,
} from './publicKeys'
import { TARN_UPDATE_MANIFEST_PUBLIC_KEY, TARN_UPDATE_SIGNATURE_DOMAIN } from './releaseConfig'
import { utf8ToBytes } from './utf8'

const ML_DSA_65_SIGNATURE_BYTES = 3309

export interface SignedUpdateManifest {
  /** The manifest's file name. It is part of the signed text, so a manifest for iPhones is not valid on Android. */
  channelFile: string
  /** Exactly as received. */
  manifest: string
  signatureBase64: string
  manifestPublicKeySpkiBase64?: string | undefined
  /** A second signature, with a post-quantum algorithm. Required if the mirror has a key for it. */
  pqcSignatureBase64?: string | undefined
  manifestPqcPublicKeySpkiBase64?: string | undefined
}

export const buildTarnUpdateSignaturePayload = (channelFile: string, manifest: string): string =>
  `${TARN_UPDATE_SIGNATURE_DOMAIN}\n${channelFile}\n${manifest}`

/** Never throws. A signature that can't be checked counts as invalid. */
export function verifyTarnMobileManifestSignature(signed: SignedUpdateManifest): boolean {
  const { manifestPublicKeySpkiBase64 = TARN_UPDATE_MANIFEST_PUBLIC_KEY } = signed
  const { manifestPqcPublicKeySpkiBase64, pqcSignatureBase64 = '' } = signed
  try {
    const message = utf8ToBytes(buildTarnUpdateSignaturePayload(signed.channelFile, signed.manifest))
    if (!isSignedBy(message, signed.signatureBase64, manifestPublicKeySpkiBase64)) return false
    if (!manifestPqcPublicKeySpkiBase64) return true
    return isSignedBy(message, pqcSignatureBase64, manifestPqcPublicKeySpkiBase64, 'ml-dsa-65')
  } catch {
    return false
  }
}

function isSignedBy(
  message: Uint8Array,
  signatureBase64: string,
  keyBase64: string,
  requiredAlgorithm?: SignatureKeyAlgorithm,
): boolean {
  const algorithm = detectTarnUpdateManifestPublicKeyAlgorithm(keyBase64)
  const signature = decodeTarnUpdateBase64Strict(signatureBase64)
  if (!algorithm || !signature || (requiredAlgorithm && requiredAlgorithm !== algorithm)) return false
  if (algorithm === 'ed25519') {
    const publicKey = extractEd25519PublicKeyFromSpkiBase64(keyBase64)
    return publicKey !== null && verifyEd25519Signature({ message, signature, publicKey })
  }
  const publicKey = extractMlDsa65PublicKeyFromSpkiBase64(keyBase64)
  return (
    publicKey !== null &&
    signature.length === ML_DSA_65_SIGNATURE_BYTES &&
    ml_dsa65.verify(signature, message, publicKey)
  )
}
