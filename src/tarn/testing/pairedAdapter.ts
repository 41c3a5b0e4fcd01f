// Pairs a phone with a demo desktop, for tests of the methods that screens call.
import type { DemoDesktop } from '@tarn/demo-desktop'
import type { UploadFileFunction } from '../adapter/computerClient'
import { TarnAdapter } from '../adapter/tarnAdapter'
import { systemClock } from '../clock'
import { TarnLink } from '../link/TarnLink'
import { FEATURE_MODULES } from '../methods/featureModules'
import { parsePairingLink } from '../pairing/pairingLink'
import { redeemPairingLink } from '../pairing/redeemPairingLink'
import { ComputerStores } from '../perComputerStorage'
import { createMapStore } from './createMapStore'
import { nodeNetwork } from './nodeNetwork'

/** With the `memory` of an earlier adapter, this is the same phone after the app was restarted. */
export async function pairedAdapter(
  desktop: DemoDesktop,
  { memory = new ComputerStores(createMapStore(new Map())), clock = systemClock } = {},
): Promise<TarnAdapter> {
  const network = nodeNetwork(clock)
  const link = parsePairingLink(await desktop.newPairingLink())
  const credentials = await redeemPairingLink(network, link, 'Test')
  const phone = {
    clock,
    newId: () => crypto.randomUUID(),
    openLink: () => new TarnLink(network, credentials),
    computerStoreOf: (origin: string) => memory.of(origin),
    fetch: globalThis.fetch,
    upload,
  }
  return new TarnAdapter(credentials, phone, () => FEATURE_MODULES)
}

const upload: UploadFileFunction = async ({ url, headers, body }) => {
  const reply = await fetch(url, { method: 'POST', headers, body: body as BodyInit })
  return { status: reply.status, text: await reply.text() }
}
