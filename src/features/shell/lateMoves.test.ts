// A late answer must not move whoever has gone on.
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { findLateNavigations } from './testing/lateMoves'

const root = process.cwd()
const EXAMPLES_FILE = 'src/features/shell/testing/moves.tsx'
/** What waits for a movement or a frame hasn't waited for an answer. */
const EXCLUDED = /\.test\.tsx?$|\/testing\/|\/(runAfterMenuCloses|afterPaint)\.ts$/
const isSource = (file: string) => /\/src\/(features|ui)\//.test(file) && !EXCLUDED.test(file)

test('pages are left and opened after waiting only by what `fromHere` gave at the press', () => {
  const lines = readFileSync(EXAMPLES_FILE, 'utf8').split('\n')
  const expected = lines.flatMap((line, at) =>
    line.endsWith('// late') ? [`${EXAMPLES_FILE}:${at + 1}`] : [],
  )
  expect(findLateNavigations(root, file => isSource(file) || file === `${root}/${EXAMPLES_FILE}`)).toEqual(
    expected,
  )
})
