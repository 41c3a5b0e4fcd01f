// Areas may only import the areas above them in this table. To understand an area, a reader only has to know the areas
// above it.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'

/**
 * Checks the layering of the feature folders by reading their source text. The row of an area in
 * this table is its rank, and each import that leads into another area must point to a lower rank.
 * Areas in the same row therefore can't import each other either.
 */
const AREAS = [
  ['shell', 'code'],
  ['connection', 'update'],
  ['sessions', 'stopping'],
  ['projects', 'roster', 'media', 'usage'],
  ['notifications', 'markdown', 'models'],
  ['apps', 'automations', 'files'],
  ['composer'],
  ['transcript', 'space', 'remote'],
  ['chat', 'todos'],
  ['tarnbots'],
  ['hubs'],
  ['navigation'],
  ['settings', 'root'],
  ['gallery'],
]

const featuresFolder = import.meta.dirname
/**
 * The first folder below the features folder: `apps/useApps.ts` gives "apps".
 */
const areaOf = (file: string) => path.relative(featuresFolder, file).split(path.sep)[0] ?? ''

/** Includes dynamic imports. */
const importsIn = (file: string) =>
  [...readFileSync(file, 'utf8').matchAll(/(?:from |import |import\()'(\.[^']*|@\/features\/[^']*)'/g)].map(
    ([, target = '']) =>
      target.startsWith('.') ? path.resolve(file, '..', target) : path.join(featuresFolder, target.slice(11)),
  )

test('an area imports only areas above it', () => {
  const rank = new Map(AREAS.flatMap((areas, row) => areas.map(area => [area, row])))
  const names = readdirSync(featuresFolder, { recursive: true, encoding: 'utf8' })
  // Tests may use several areas together.
  const files = names.filter(
    name => name.includes(path.sep) && /(?<!\.test)\.tsx?$/.test(name) && !name.includes('/testing/'),
  )
  // The table and the folders must match exactly. Without this check, an area missing from the
  // table would have no rank, and comparing `undefined` with `>=` gives false, so its imports
  // would pass.
  expect(new Set(files.map(name => areaOf(path.join(featuresFolder, name))))).toEqual(new Set(rank.keys()))

  const wrong = files.flatMap(name => {
    const file = path.join(featuresFolder, name)
    // Imports within an area and imports from outside the features folder aren't restricted.
    const importsFromOtherAreas = importsIn(file).filter(
      other => other.startsWith(featuresFolder) && areaOf(other) !== areaOf(file),
    )
    return importsFromOtherAreas
      .filter(other => rank.get(areaOf(other))! >= rank.get(areaOf(file))!)
      .map(other => `${name} imports ${path.relative(featuresFolder, other)}`)
  })
  expect(wrong).toEqual([])
})
