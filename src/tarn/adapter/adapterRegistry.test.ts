/*
 * Two separately built pairings with equal origin and bearer get one adapter from the registry.
 * Releasing the first disposes the link they share, so the second then gets a fresh adapter, while
 * the released object itself is refused.
 */
import { expect, test } from 'vitest'
import type { Pairing } from '../pairing/pairedComputerRecords'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { ComputerAdapterRegistry } from './adapterRegistry'

const pairing = (): Pairing => ({
  desktop: { name: 'desk', fingerprint: 'http://desk', addresses: [], deviceId: 'phone' },
  identity: { origin: 'http://desk', bearer: 'secret' },
})

test("pairings with the same computer share an adapter, and a released pairing can't be used again", () => {
  const links: ScriptedComputer['link'][] = []
  const registry = new ComputerAdapterRegistry(
    {
      ...new ScriptedComputer().adapter.phone,
      openLink() {
        const { link } = new ScriptedComputer()
        links.push(link)
        return link
      },
    },
    () => [],
  )
  const [one, other] = [pairing(), pairing()]
  const adapter = registry.adapterFor(one)
  expect(registry.adapterFor(other)).toBe(adapter)
  registry.releaseAdapter(one)
  // One entry proves that the second lookup opened no link. This has to come before the next
  // lookup, which opens another.
  expect(links.map(({ disposed }) => disposed)).toEqual([true])
  expect(registry.adapterFor(other)).not.toBe(adapter)
  expect(() => registry.adapterFor(one)).toThrow('Pair this phone with your computer first.')
})
