// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { projectInitial } from './ProjectTile'

// Destructuring takes a whole code point, so 𐐨 isn't split, and upper-casing ß gives two letters.
test.each([
  ['  logbook', 'L'],
  ['#1 project', '1'],
  ['__init', 'I'],
  ['🚀 rocket', 'R'],
  ['élan', 'É'],
  ['ßtart', 'SS'],
  ['𐐨yes', '𐐀'],
  ['  ', '#'],
  ['?!', '#'],
])('the project name %j has the initial %s', (name, initial) => {
  expect(projectInitial(name)).toBe(initial)
})
