// Which pairing owns what the phone keeps beside it: messages on their way, queues, preferences. Pairing anew,
// even with the same computer, makes another owner.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import type { Desktop } from './records'

let current: string | null = null
const listeners = new Listeners()

export function pairingScope({ fingerprint, deviceId }: Desktop): string {
  return JSON.stringify([fingerprint, deviceId || null])
}

/** The computer that a scope belongs to, or null. */
export function computerFingerprintOfScope(scope: string | null | undefined): string | null {
  try {
    const [fingerprint] = JSON.parse(scope ?? '[]')
    return typeof fingerprint === 'string' ? fingerprint : null
  } catch {
    return null
  }
}

export function currentPairingScope(): string | null {
  return current
}

export function bindPairingScope(scope: string | null): void {
  if (scope === current) return
  current = scope
  listeners.notify()
}

export function onPairingScopeChange(listener: () => void): Stop {
  return listeners.add(listener)
}
