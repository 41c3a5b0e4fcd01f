/*
 * Checks which tildes become angle brackets and which are kept, with one test for each pair of
 * texts.
 */
import { expect, it } from 'vitest'
import { genericTypeText } from './genericTypeText.ts'

// In "a~b~c~d" no tilde closes a type, so they are paired from the outside and the middle one
// stays.
it.each([
  ['int', 'int'],
  ['List~int~', 'List<int>'],
  ['Map~K,V~', 'Map<K,V>'],
  ['List~List~int~~', 'List<List<int>>'],
  ['Map~K,V~,Pair~A,B~', 'Map<K,V>,Pair<A,B>'],
  ['Map~K,V,W~', 'Map~K,V,W~'],
  ['~T~x~', '~T<x>'],
  ['a~b~c~d', 'a<b~c>d'],
  ['~x', '~x'],
  ['~5 to ~10', '~5 to ~10'],
  [',A~', ',A~'],
  ['Map~String, List~int~~', 'Map<String, List<int>>'],
  ['Map~List~int~, V~', 'Map<List<int>, V>'],
  ['Map~K, Map~K, V~~', 'Map<K, Map<K, V>>'],
  ['Promise~Result~User, Error~~', 'Promise<Result<User, Error>>'],
  ['List~A~ | Set~B~[]', 'List<A> | Set<B>[]'],
])('converts %s to %s', (tildeNotation, expected) => expect(genericTypeText(tildeNotation)).toBe(expected))
