// Setup that all storm tests share: one seed for everything random, a computer, and phones, all on a simulated clock.
import { seededRandom, startDemoDesktop } from '@tarn/demo-desktop'
import { ManualClock } from '@/tarn/testing/manualClock'
import { TrafficMonitor } from '../../connection/testing/appRun'
import { TestPhone } from '../../connection/testing/testPhone'

export const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
/** True for odd seeds, and always with DESKTOP=plain. A plain desktop does only what phones may rely on. */
export const isPlainDesktop = process.env.DESKTOP === 'plain' || seed % 2 === 1

export async function startStorm({ speed = 20, ...nature }: { speed?: number; plain?: boolean } = {}) {
  const random = seededRandom(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const oneOf = <Each>(list: readonly Each[]) => list[below(list.length)] as Each
  const traffic = new TrafficMonitor()
  const clock = new ManualClock(Date.now(), traffic.untilIdle)
  const desktop = await startDemoDesktop({ clock, speed, ...nature })
  const pairedPhone = async () => {
    const phone = new TestPhone(clock, traffic)
    const pairing = phone.now.pair(await desktop.newPairingLink())
    await clock.advance(3000)
    await pairing
    return phone
  }
  return { random, below, oneOf, clock, desktop, pairedPhone }
}
