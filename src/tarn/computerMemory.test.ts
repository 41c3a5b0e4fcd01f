/*
 * Checks that forgetting one computer erases its entries and disables handles obtained earlier,
 * not later ones.
 */
import { expect, test } from 'vitest'
import { ComputerMemory } from './computerMemory'
import { list, text } from './shapes/shapes'
import { storeIn } from './testing/storeIn'

test('what was kept of a computer goes with it, and nothing late brings it back', () => {
  const memory = new ComputerMemory(storeIn(new Map()))
  const names = list(text)
  const old = memory.of('home')
  old.keep('pages', ['Tides'])
  // Begins like `home`, so matching keys by the bare name could erase it too.
  memory.of('home.office').keep('pages', ['Oil'])
  expect(memory.of('home').read('pages', names)).toEqual(['Tides'])

  memory.forget('home')
  // `old` still compares against the count from before `forget`, so this write is dropped.
  old.keep('pages', ['late'])
  expect(memory.of('home').read('pages', names)).toBeNull()
  expect(memory.of('home.office').read('pages', names)).toEqual(['Oil'])

  const paired = memory.of('home')
  paired.keep('pages', ['new'])
  expect(paired.read('pages', names)).toEqual(['new'])
})
