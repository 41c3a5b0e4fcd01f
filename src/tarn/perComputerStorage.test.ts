/*
 * Checks what remains readable after the data of one computer is cleared. Each test writes through
 * stores that share one in-memory map, calls `clear`, and then reads through newly requested
 * stores, because those requested earlier read only null from then on.
 */
import { expect, test } from 'vitest'
import { ComputerStores, UNCONFIRMED_CHOICES } from './perComputerStorage'
import { list, text } from './shapes/shapes'
import { createMapStore } from './testing/createMapStore'

test('clear deletes everything stored about a computer, and late writes do not bring it back', () => {
  const memory = new ComputerStores(createMapStore(new Map()))
  const names = list(text)
  const old = memory.of('home')
  old.write('pages', ['Tides'])
  // This fingerprint begins with 'home', so its data survives only because key prefixes end with a
  // separator.
  memory.of('home.office').write('pages', ['Oil'])
  expect(memory.of('home').read('pages', names)).toEqual(['Tides'])

  memory.clear('home')
  // `old` was created before the clear count changed, so it drops this write.
  old.write('pages', ['late'])
  expect(memory.of('home').read('pages', names)).toBeNull()
  expect(memory.of('home.office').read('pages', names)).toEqual(['Oil'])

  const paired = memory.of('home')
  paired.write('pages', ['new'])
  expect(paired.read('pages', names)).toEqual(['new'])
})

test.each([true, false])("clear keeps the user's unconfirmed choices only if requested: %s", keepsChoices => {
  const stores = new ComputerStores(createMapStore(new Map()))
  // 'pages' is the only name here that isn't an unconfirmed choice, so it must disappear in both
  // cases.
  const names = ['pages', ...Object.values(UNCONFIRMED_CHOICES)]
  for (const name of names) stores.of('home').write(name, 'stored')
  stores.clear('home', keepsChoices)
  const remaining = names.filter(name => stores.of('home').read(name, text))
  expect(remaining).toEqual(
    keepsChoices
      ? [
          'choices for less',
          'rights taken back',
          'stops',
          'emergencyStop',
          'unfinishedEdits',
          'open requests',
          'seenTarnbots',
        ]
      : [],
  )
})
