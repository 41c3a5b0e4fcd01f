// The folders of the client import each other in one direction: who opens one needs to know only those below it.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'

/** What agents say is read by these together; they count as one. */
const READING = new Set(['conversation', 'files', 'tools', 'words', 'copy'])

const here = import.meta.dirname
const roomOf = (file: string) => {
  const [room = ''] = path
    .relative(here, file)
    .replace(/\.tsx?$/, '')
    .split(path.sep)
  return READING.has(room) ? 'reading' : room
}

const importsIn = (file: string) =>
  [...readFileSync(file, 'utf8').matchAll(/ from '(\.[^']*|@\/tarn\/[^']*)'/g)].map(([, target = '']) =>
    target.startsWith('.') ? path.resolve(file, '..', target) : path.join(here, target.slice(7)),
  )

/** A file that needs nobody may be known to everybody. */
const needsNobody = (file: string) => importsIn(`${file}.ts`).length === 0

function neighbours(): Map<string, Set<string>> {
  const rooms = new Map<string, Set<string>>()
  for (const name of readdirSync(here, { recursive: true, encoding: 'utf8' })) {
    if (!name.endsWith('.ts') || name.endsWith('.test.ts')) continue
    const file = path.join(here, name)
    const own = rooms.get(roomOf(file)) ?? new Set()
    rooms.set(roomOf(file), own)
    for (const other of importsIn(file)) {
      if (roomOf(other) !== roomOf(file) && !needsNobody(other)) own.add(roomOf(other))
    }
  }
  return rooms
}

test('no two folders need each other, directly or through others', () => {
  const rooms = neighbours()
  expect(rooms.size).toBeGreaterThan(10)
  // A room that needs only finished ones is finished; what is left over at the end stands in a circle.
  let finished = -1
  while (finished !== rooms.size) {
    finished = rooms.size
    for (const [room, others] of rooms) if (![...others].some(other => rooms.has(other))) rooms.delete(room)
  }
  expect(
    Object.fromEntries(
      [...rooms].map(([room, others]) => [room, [...others].filter(each => rooms.has(each))]),
    ),
  ).toEqual({})
})
