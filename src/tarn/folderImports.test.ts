// Checks that the folders of `src/tarn` don't import each other in cycles. To understand a folder, you need to know
// only the folders that it imports.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'

/** These folders read the output of agents together, and count as one. */
const AGENT_OUTPUT_FOLDERS = new Set(['conversation', 'files', 'tools', 'words'])

const tarnFolder = import.meta.dirname
const folderOf = (file: string) => {
  const [folder = ''] = path
    .relative(tarnFolder, file)
    .replace(/\.tsx?$/, '')
    .split(path.sep)
  return AGENT_OUTPUT_FOLDERS.has(folder) ? 'reading' : folder
}

const importsIn = (file: string) =>
  [...readFileSync(file, 'utf8').matchAll(/ from '(\.[^']*|@\/tarn\/[^']*)'/g)].map(([, target = '']) =>
    target.startsWith('.') ? path.resolve(file, '..', target) : path.join(tarnFolder, target.slice(7)),
  )

/** Any folder may import a file that has no imports itself. */
const hasNoImports = (file: string) => importsIn(`${file}.ts`).length === 0

function findImportedFolders(): Map<string, Set<string>> {
  const folders = new Map<string, Set<string>>()
  for (const name of readdirSync(tarnFolder, { recursive: true, encoding: 'utf8' })) {
    if (!name.endsWith('.ts') || name.endsWith('.test.ts')) continue
    const file = path.join(tarnFolder, name)
    const imports = folders.get(folderOf(file)) ?? new Set()
    folders.set(folderOf(file), imports)
    for (const other of importsIn(file)) {
      if (folderOf(other) !== folderOf(file) && !hasNoImports(other)) imports.add(folderOf(other))
    }
  }
  return folders
}

test('no two folders import each other, directly or through others', () => {
  const folders = findImportedFolders()
  expect(folders.size).toBeGreaterThan(10)
  // Repeatedly remove the folders that import none of the remaining ones. Whatever is left at the end is part of a
  // cycle, or imports one.
  let finished = -1
  while (finished !== folders.size) {
    finished = folders.size
    for (const [folder, imports] of folders)
      if (![...imports].some(other => folders.has(other))) folders.delete(folder)
  }
  expect(
    Object.fromEntries(
      [...folders].map(([folder, imports]) => [folder, [...imports].filter(each => folders.has(each))]),
    ),
  ).toEqual({})
})
