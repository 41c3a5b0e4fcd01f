// Every image of the remote screen is converted to Base64 before it is displayed, many times per second.
import { bytesToBase64 } from '../src/tarn/bytesToBase64'
import { compareSpeed } from './compareSpeed'

/**
 * The length leaves a remainder of 1 when divided by 3, so the check below covers padding too: the
 * last byte, 214, becomes "1g==".
 */
const frame = Uint8Array.from({ length: 100_000 }, (_, index) => (index * 151 + (index >> 7)) & 255)
const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'

function encodeByCharacter(bytes: Uint8Array): string {
  let text = ''
  for (let at = 0; at < bytes.length; at += 3) {
    // Bytes past the end count as 0 here, and the length checks below then write "=" in place of
    // their letters.
    const bits = ((bytes[at] ?? 0) << 16) | ((bytes[at + 1] ?? 0) << 8) | (bytes[at + 2] ?? 0)
    text += ALPHABET[bits >> 18]
    text += ALPHABET[(bits >> 12) & 63]
    text += at + 1 < bytes.length ? ALPHABET[(bits >> 6) & 63] : '='
    text += at + 2 < bytes.length ? ALPHABET[bits & 63] : '='
  }
  return text
}

// Runs before the timing, because a ratio between two encoders means nothing unless they return
// the same text.
if (encodeByCharacter(frame) !== bytesToBase64(frame)) throw new Error('They give different texts.')

compareSpeed(
  'a frame of 100 KB as Base64, against joining letters',
  () => encodeByCharacter(frame),
  () => bytesToBase64(frame),
  { maxRatio: 0.25 },
)
