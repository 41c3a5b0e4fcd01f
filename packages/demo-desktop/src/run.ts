// Runs the desktop in a terminal and says how to get in.
import { networkInterfaces } from 'node:os'
import { renderUnicodeCompact } from 'uqr'
import type { DemoDesktop } from './demoDesktop.ts'
import { startDemoDesktop } from './startDemoDesktop.ts'

export interface RunOptions {
  port?: number
  folder: string
  web?: string
  network?: boolean
  appOrigins?: string[]
  say?: (line: string) => void
}

/** Starts it, prints an address that opens the app already paired, and ends it on Ctrl-C. */
export async function runDemoDesktop({
  say = line => console.log(line),
  ...options
}: RunOptions): Promise<DemoDesktop> {
  const desktop = await startDemoDesktop(options)
  say(`\n  Tarn is ready. Open this address, it is already paired:\n\n  ${await desktop.newPairingLink()}\n`)
  if (options.network) {
    const link = new URL(await desktop.newPairingLink())
    const addresses = ownAddresses()
    if (addresses[0]) {
      link.hostname = addresses[0]
      say(
        `  Or scan this with a phone on the same network:\n\n${renderUnicodeCompact(link.href)}\n\n  ${link.href}\n`,
      )
    } else say('  This machine has no address on a network, so no phone can reach it.\n')
  }
  void offerAgain(desktop, say)
  const end = () => {
    void desktop.close().finally(() => process.exit(0))
  }
  process.once('SIGINT', end)
  process.once('SIGTERM', end)
  return desktop
}

/** An address pairs once; whoever used it may want to open the app somewhere else as well. */
async function offerAgain(desktop: DemoDesktop, say: (line: string) => void): Promise<void> {
  for (let used = 1; ; used++) {
    await desktop.untilReceived('POST /api/auth/bootstrap/bearer', used)
    say(`  To open it in another browser as well: ${await desktop.newPairingLink()}`)
  }
}

/** IPv4 addresses that a phone at home could reach, real networks before virtual ones. */
function ownAddresses(): string[] {
  return Object.entries(networkInterfaces())
    .flatMap(([name, addresses = []]) => addresses.map(each => ({ name, ...each })))
    .filter(each => each.family === 'IPv4' && !each.internal)
    .sort((one, other) => Number(isVirtual(one.name)) - Number(isVirtual(other.name)))
    .map(each => each.address)
}

const isVirtual = (name: string) => /^(docker|br-|veth|vmnet|vbox|utun|tun|tailscale)/i.test(name)
