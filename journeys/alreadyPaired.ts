// Pairs the browser with the computer without going through the app. Runs in an empty page at the computer's origin,
// and stores there what the app stores when it is paired.
import { secureStore } from '../src/platform/secureStore'
import { appKeyValueStore } from '../src/platform/store'
import { createPairedComputerRecord, PairingStore } from '../src/tarn/pairing/pairingStore'

export async function pair(credential: string): Promise<void> {
  const response = await fetch('/api/auth/bootstrap/bearer', {
    method: 'POST',
    body: JSON.stringify({ credential }),
  })
  const { sessionToken: bearer, expiresAt } = await response.json()
  const { origin } = location
  const deviceId = crypto.randomUUID()
  await new PairingStore(appKeyValueStore, secureStore).writePairing({
    desktop: createPairedComputerRecord(origin, deviceId),
    identity: { origin, bearer, expiresAt, deviceId, fingerprint: origin },
  })
}
