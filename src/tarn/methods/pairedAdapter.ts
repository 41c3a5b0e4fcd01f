// A phone's side of a demo desktop that it has just been paired with, for tests of what areas ask of the computer.
import type { DemoDesktop } from '@tarn/demo-desktop'
import type { UploadFile } from '../adapter/computer'
import { TarnAdapter } from '../adapter/tarnAdapter'
import { systemClock } from '../clock'
import { nodeNetwork } from '../link/nodeNetwork'
import { TarnLink } from '../link/TarnLink'
import { parsePairingLink } from '../pairing/pairingLink'
import { redeemPairingLink } from '../pairing/redeem'
import { FEATURE_MODULES } from './featureModules'

/**
 * Goes the whole way of a real pairing: a new link from the desktop is redeemed for credentials,
 * which then serve both the adapter and its connection.
 */
export async function pairedAdapter(desktop: DemoDesktop): Promise<TarnAdapter> {
  const network = nodeNetwork(systemClock)
  const link = parsePairingLink(await desktop.newPairingLink())
  const credentials = await redeemPairingLink(network, link, 'Test')
  const phone = {
    clock: systemClock,
    newId: () => crypto.randomUUID(),
    // Each call makes a new link with the same credentials, so opening one again needs no second
    // pairing.
    openLink: () => new TarnLink(network, credentials),
    fetch: globalThis.fetch,
    upload,
  }
  return new TarnAdapter(credentials, phone, () => FEATURE_MODULES)
}

const upload: UploadFile = async ({ url, headers, body }) => {
  // An HTTP error doesn't make fetch reject, so a refused upload is returned too, with its status
  // and text.
  const reply = await fetch(url, { method: 'POST', headers, body: body as BodyInit })
  return { status: reply.status, text: await reply.text() }
}
