// The folders of the client import each other in one direction: who opens one needs to know only those below it.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'

/** What agents say is read by these together; they count as one. */
const AGENT_OUTPUT_FOLDERS = new Set(['conversation', 'files', 'tools', 'words', 'copy'])

const here = import.meta.dirname
const folderOf = (file: string) => {
  const [folder = ''] = path
    .relative(here, file)
    .replace(/\.tsx?$/, '')
    .split(path.sep)
  return AGENT_OUTPUT_FOLDERS.has(folder) ? 'reading' : folder
}

const importsIn = (file: string) =>
  [...readFileSync(file, 'utf8').matchAll(/ from '(\.[^']*|@\/tarn\/[^']*)'/g)].map(([, target = '']) =>
    target.startsWith('.') ? path.resolve(file, '..', target) : path.join(here, target.slice(7)),
  )

/** A file that needs nobody may be known to everybody. */
const hasNoImports = (file: string) => importsIn(`${file}.ts`).length === 0

function findImportedFolders(): Map<string, Set<string>> {
  const folders = new Map<string, Set<string>>()
  for (const name of readdirSync(here, { recursive: true, encoding: 'utf8' })) {
    if (!name.endsWith('.ts') || name.endsWith('.test.ts')) continue
    const file = path.join(here, name)
    const own = folders.get(folderOf(file)) ?? new Set()
    folders.set(folderOf(file), own)
    for (const other of importsIn(file)) {
      if (folderOf(other) !== folderOf(file) && !hasNoImports(other)) own.add(folderOf(other))
    }
  }
  return folders
}

test('no two folders need each other, directly or through others', () => {
  const folders = findImportedFolders()
  expect(folders.size).toBeGreaterThan(10)
  // A room that needs only finished ones is finished; what is left over at the end stands in a circle.
  let finished = -1
  while (finished !== folders.size) {
    finished = folders.size
    for (const [folder, others] of folders)
      if (![...others].some(other => folders.has(other))) folders.delete(folder)
  }
  expect(
    Object.fromEntries(
      [...folders].map(([room, others]) => [room, [...others].filter(each => folders.has(each))]),
    ),
  ).toEqual({})
})
