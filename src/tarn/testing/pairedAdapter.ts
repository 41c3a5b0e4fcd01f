// A phone's side of a demo desktop that it has just been paired with, for tests of what areas ask of the computer.
import type { DemoDesktop } from '@tarn/demo-desktop'
import type { UploadFile } from '../adapter/computer'
import { TarnAdapter } from '../adapter/tarnAdapter'
import { systemClock } from '../clock'
import { ComputerMemory } from '../computerMemory'
import { TarnLink } from '../link/TarnLink'
import { FEATURE_MODULES } from '../methods/featureModules'
import { parsePairingLink } from '../pairing/pairingLink'
import { redeemPairingLink } from '../pairing/redeem'
import { nodeNetwork } from './nodeNetwork'
import { storeIn } from './storeIn'

/** With the `memory` of an earlier one it is the same phone, whose app began anew. */
export async function pairedAdapter(
  desktop: DemoDesktop,
  { memory = new ComputerMemory(storeIn(new Map())), clock = systemClock } = {},
): Promise<TarnAdapter> {
  const network = nodeNetwork(clock)
  const link = parsePairingLink(await desktop.newPairingLink())
  const credentials = await redeemPairingLink(network, link, 'Test')
  const phone = {
    clock,
    newId: () => crypto.randomUUID(),
    openLink: () => new TarnLink(network, credentials),
    memoryOf: (origin: string) => memory.of(origin),
    fetch: globalThis.fetch,
    upload,
  }
  return new TarnAdapter(credentials, phone, () => FEATURE_MODULES)
}

const upload: UploadFile = async ({ url, headers, body }) => {
  const reply = await fetch(url, { method: 'POST', headers, body: body as BodyInit })
  return { status: reply.status, text: await reply.text() }
}
