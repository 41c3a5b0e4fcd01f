// Verifies Ed25519 signatures. The algorithms and the names of the variables are those of RFC 8032. All inputs are
// public, so the code doesn't have to run in constant time.
import { sha512 } from './sha512'

/** All coordinates are calculated modulo this prime. */
const P = 2n ** 255n - 19n
/** The order of the base point. */
const BASE_POINT_ORDER = 2n ** 252n + 27742317777372353535851937790883648493n

/** The point (X/Z, Y/Z) of the curve. `T` is X·Y/Z. */
interface Point {
  X: bigint
  Y: bigint
  Z: bigint
  T: bigint
}

const mod = (value: bigint, by = P) => {
  const remainder = value % by
  return remainder < 0n ? remainder + by : remainder
}

/** Calculates modulo `P`. With the exponent `P - 2n`, the result is the inverse of `base`. */
function power(base: bigint, exponent: bigint): bigint {
  let result = 1n
  for (let square = base, remaining = exponent; remaining > 0n; remaining >>= 1n) {
    if (remaining & 1n) result = mod(result * square)
    square = mod(square * square)
  }
  return result
}

const D = mod(-121665n * power(121666n, P - 2n))
const ROOT_OF_MINUS_ONE = power(2n, (P - 1n) / 4n)
const IDENTITY_POINT: Point = { X: 0n, Y: 1n, Z: 1n, T: 0n }

function add(a: Point, b: Point): Point {
  const A = mod((a.Y - a.X) * (b.Y - b.X))
  const B = mod((a.Y + a.X) * (b.Y + b.X))
  const C = mod(2n * D * mod(a.T * b.T))
  const Z = mod(2n * a.Z * b.Z)
  const [E, F, G, H] = [B - A, Z - C, Z + C, B + A]
  return { X: mod(E * F), Y: mod(G * H), Z: mod(F * G), T: mod(E * H) }
}

function multiply(point: Point, factor: bigint): Point {
  let result = IDENTITY_POINT
  for (let doubled = point, remaining = factor; remaining > 0n; remaining >>= 1n) {
    if (remaining & 1n) result = add(result, doubled)
    doubled = add(doubled, doubled)
  }
  return result
}

const isSame = (a: Point, b: Point) => mod(a.X * b.Z - b.X * a.Z) === 0n && mod(a.Y * b.Z - b.Y * a.Z) === 0n

function decodeLittleEndian(bytes: Uint8Array): bigint {
  let value = 0n
  for (const byte of [...bytes].reverse()) value = (value << 8n) | BigInt(byte)
  return value
}

/**
 * Two points of the curve have the same `y`. Returns the one whose x is odd or even, as requested. Null if there is no
 * such point.
 */
function recoverPoint(y: bigint, isXOdd: boolean): Point | null {
  if (y >= P) return null
  const u = mod(y * y - 1n)
  const v = mod(D * y * y + 1n)
  let x = mod(u * power(v, 3n) * power(mod(u * power(v, 7n)), (P - 5n) / 8n))
  const square = mod(v * x * x)
  if (square !== u) {
    if (square !== mod(-u)) return null
    x = mod(x * ROOT_OF_MINUS_ONE)
  }
  if (x === 0n && isXOdd) return null
  if (((x & 1n) === 1n) !== isXOdd) x = P - x
  return { X: x, Y: y, Z: 1n, T: mod(x * y) }
}

function decodePoint(bytes: Uint8Array): Point | null {
  const value = decodeLittleEndian(bytes)
  return recoverPoint(value & (2n ** 255n - 1n), value >> 255n === 1n)
}

const BASE_POINT = recoverPoint(mod(4n * power(5n, P - 2n)), false)

export function verifyEd25519Signature(signed: {
  message: Uint8Array
  signature: Uint8Array
  publicKey: Uint8Array
}): boolean {
  const { message, signature, publicKey } = signed
  if (signature.length !== 64 || publicKey.length !== 32) return false
  const S = decodeLittleEndian(signature.subarray(32))
  const A = decodePoint(publicKey)
  const R = decodePoint(signature.subarray(0, 32))
  if (S >= BASE_POINT_ORDER || !A || !R || !BASE_POINT) return false
  const hashInput = new Uint8Array(64 + message.length)
  hashInput.set(signature.subarray(0, 32))
  hashInput.set(publicKey, 32)
  hashInput.set(message, 64)
  const k = mod(decodeLittleEndian(sha512(hashInput)), BASE_POINT_ORDER)
  // The factor 8 is the cofactor of the curve.
  return isSame(multiply(multiply(BASE_POINT, S), 8n), multiply(add(R, multiply(A, k)), 8n))
}
