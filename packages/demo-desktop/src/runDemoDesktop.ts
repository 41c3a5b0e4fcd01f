// Runs the desktop in a terminal and prints how to open the app.
import { networkInterfaces } from 'node:os'
import { renderUnicodeCompact } from 'uqr'
import type { DemoDesktop } from './demoDesktop.ts'
import { startDemoDesktop } from './startDemoDesktop.ts'

const LOCALHOST = '127.0.0.1'

interface RunOptions {
  port?: number
  folder: string
  web?: string
  network?: boolean
  plain?: boolean
  log?: (line: string) => void
}

/** Starts the desktop, prints a link that opens the app already paired, and closes the desktop on Ctrl-C. */
export async function runDemoDesktop({
  log = line => console.log(line),
  ...options
}: RunOptions): Promise<DemoDesktop> {
  const desktop = await startDemoDesktop(options).catch(error => {
    log(`\n  ${error instanceof Error ? error.message : error}\n`)
    process.exit(1)
  })
  // This account offers everyday services in mainland China, so that they can be tried, too.
  await desktop.request('server.updateSettings', { tarnAccount: { signedIn: true } })
  /**
   * Creates a pairing link, with a QR code if it is for phones. Each link pairs only one device, so the next link is
   * printed as soon as this one was used.
   */
  const createInvitation = async (host: string): Promise<string> => {
    const link = new URL(await desktop.newPairingLink())
    link.hostname = host
    void desktop.untilPaired(link.href).then(async () => {
      log(
        `\n  That link works only once. To pair another browser or phone, use this one:\n\n${await createInvitation(host)}\n`,
      )
    })
    const code = host === LOCALHOST ? '' : `${renderUnicodeCompact(link.href)}\n\n`
    return `${code}  ${link.href}`
  }
  log(
    `\n  Tarn is ready. Open this link in a browser (it pairs automatically):\n\n${await createInvitation(LOCALHOST)}\n`,
  )
  const [address] = options.network ? networkAddresses() : []
  if (address)
    log(`  Or scan this code with a phone on the same network:\n\n${await createInvitation(address)}\n`)
  else if (options.network) log("  This machine isn't connected to a network, so phones can't reach it.\n")

  const shutDown = () => {
    void desktop.close().finally(() => process.exit(0))
  }
  process.once('SIGINT', shutDown)
  process.once('SIGTERM', shutDown)
  return desktop
}

/** Returns the IPv4 addresses that a phone on the same network could reach, with real networks before virtual ones. */
function networkAddresses(): string[] {
  return Object.entries(networkInterfaces())
    .flatMap(([name, addresses = []]) => addresses.map(each => ({ name, ...each })))
    .filter(each => each.family === 'IPv4' && !each.internal)
    .sort((one, other) => Number(isVirtual(one.name)) - Number(isVirtual(other.name)))
    .map(each => each.address)
}

const isVirtual = (name: string) => /^(docker|br-|veth|vmnet|vbox|utun|tun|tailscale)/i.test(name)
