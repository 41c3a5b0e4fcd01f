// What this phone lends to its connection: network, time, stores and the user's word.
import { currentAppState, onAppStateChange } from '@/platform/appState'
import { deviceName } from '@/platform/deviceName'
import { onNetworkChange } from '@/platform/networkChange'
import { randomUuid } from '@/platform/random'
import { secureStore } from '@/platform/secureStore'
import { store } from '@/platform/store'
import { upload } from '@/platform/upload'
import { AdapterRegistry } from '@/tarn/adapter/registry'
import { forgetConversations } from '@/tarn/conversation/buildConversation'
import { TarnLink } from '@/tarn/link/TarnLink'
import { PairingStore } from '@/tarn/pairing/pairingStore'
import { TurnCache } from '@/tarn/turns/turnCache'
import { noteOpenWork, openProbeNow } from '@/ui/perf/openProbe'
import { confirmMove } from './confirmMove'
import type { ConnectionFacilities } from './connection'
import { phoneNetwork } from './phoneNetwork'

const { clock, http } = phoneNetwork

/** The last turns of recent chats, of every computer that the phone is paired with. */
export const turnCache = new TurnCache(store, (label, work) => {
  const start = openProbeNow()
  const result = work()
  if (start) noteOpenWork(label, openProbeNow() - start)
  return result
})

export const thisPhone: ConnectionFacilities = {
  clock,
  http,
  newId: randomUuid,
  phoneName: deviceName,
  adapters: new AdapterRegistry({
    clock,
    newId: randomUuid,
    openLink: credentials => new TarnLink(phoneNetwork, credentials),
    fetch: http.platformFetch,
    upload,
  }),
  stored: new PairingStore(store, secureStore),
  app: { state: currentAppState, onChange: onAppStateChange },
  onNetworkChange,
  confirmMove,
  forgetComputer(fingerprint) {
    turnCache.forget(fingerprint)
    forgetConversations()
  },
  // biome-ignore lint/suspicious/noConsole: there is no log file, and these lines hold nothing secret
  log: line => console.warn(line),
}
