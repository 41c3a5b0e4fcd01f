// A scope identifies one pairing. Queued messages, preferences and other data on the phone are stored for each scope.
// Pairing again creates a new scope, even with the same computer.
import type { Stop } from '../clock'
import { ListenerSet } from '../listeners'
import type { Desktop } from './pairedComputerRecords'

let current: string | null = null
const listeners = new ListenerSet()

export function pairingScope({ fingerprint, deviceId }: Desktop): string {
  return JSON.stringify([fingerprint, deviceId || null])
}

/** Returns the part of the scope that identifies the computer. Null if there is no scope, or if it is malformed. */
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

export function bindPairingScope(newCurrentScope: string | null): void {
  if (newCurrentScope === current) return
  current = newCurrentScope
  listeners.notify()
}

export function onCurrentPairingChange(listener: () => void): Stop {
  return listeners.add(listener)
}
