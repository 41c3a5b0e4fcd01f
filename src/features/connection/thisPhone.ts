// What this phone lends to its connection: network, time, stores and the user's word.
import { currentAppState, onAppStateChange } from '@/platform/appState'
import { deviceName } from '@/platform/deviceName'
import { links } from '@/platform/links'
import { onNetworkChange } from '@/platform/networkChange'
import { randomUuid } from '@/platform/random'
import { secureStore } from '@/platform/secureStore'
import { store } from '@/platform/store'
import { upload } from '@/platform/upload'
import { AdapterRegistry } from '@/tarn/adapter/registry'
import { ComputerMemory } from '@/tarn/computerMemory'
import { TarnLink } from '@/tarn/link/TarnLink'
import { FEATURE_MODULES } from '@/tarn/methods/featureModules'
import { PairingStore } from '@/tarn/pairing/pairingStore'
import type { Pairing } from '@/tarn/pairing/records'
import { noteLosses } from '@/tarn/shapes/shapes'
import { TurnCache } from '@/tarn/turns/turnCache'
import { noteOpenWork, openProbeNow, timeBuild } from '@/ui/perf/openProbe'
import { dateThere, forgetHeard } from '@/ui/time/computerClock'
import { confirmPairing } from './confirmPairing'
import type { ConnectionFacilities } from './connection'
import { phoneNetwork } from './phoneNetwork'

const { clock, http } = phoneNetwork

// biome-ignore lint/suspicious/noConsole: there is no log file, and these lines hold nothing secret
const log = (line: string) => console.warn(line)
noteLosses(log)

/** The last turns of recent chats, of every computer that the phone is paired with. */
export const turnCache = new TurnCache(store, (label, work) => {
  const start = openProbeNow()
  const result = work()
  if (start) noteOpenWork(label, openProbeNow() - start)
  return result
})

/** What screens open with, of every computer that the phone is paired with. */
export const computerMemory = new ComputerMemory(store)

export const thisPhone: ConnectionFacilities = {
  clock,
  http,
  newId: randomUuid,
  phoneName: deviceName,
  adapters: new AdapterRegistry(
    {
      clock,
      computerTime: dateThere,
      newId: randomUuid,
      openLink(credentials) {
        forgetHeard()
        return new TarnLink(phoneNetwork, credentials)
      },
      memoryOf: origin => computerMemory.of(origin),
      fetch: http.platformFetch,
      upload,
      timeBuild,
    },
    () => FEATURE_MODULES,
  ),
  stored: new PairingStore(store, secureStore),
  app: { state: currentAppState, onChange: onAppStateChange },
  onNetworkChange,
  confirmPairing,
  appOrigin: links.appOrigin,
  linksComeAgain: links.comeAgain,
  forgetComputer(fingerprint) {
    turnCache.forget(fingerprint)
    computerMemory.forget(fingerprint)
  },
  log,
}

/** For requests that a screen may repeat. */
export const makeCommandId = randomUuid

/** For the few screens that follow something on the computer themselves. */
export const adapterFor = (pairing: Pairing) => thisPhone.adapters.adapterFor(pairing)
