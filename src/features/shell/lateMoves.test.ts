// A late response must not navigate if the user has already moved on.
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { findLateNavigations } from './testing/lateMoves'

const root = process.cwd()
const EXAMPLES_FILE = 'src/features/shell/testing/moves.tsx'
/** Excludes tests, and functions that wait only for an animation or a frame, not for a response. */
const EXCLUDED = /\.test\.tsx?$|\/testing\/|\/(runAfterMenuCloses|afterPaint)\.ts$/
const isSource = (file: string) => /\/src\/(features|ui)\//.test(file) && !EXCLUDED.test(file)

test('code that navigates after an `await` uses `guardNavigation`, called before the wait', () => {
  const lines = readFileSync(EXAMPLES_FILE, 'utf8').split('\n')
  const expected = lines.flatMap((line, at) =>
    line.endsWith('// late') ? [`${EXAMPLES_FILE}:${at + 1}`] : [],
  )
  expect(findLateNavigations(root, file => isSource(file) || file === `${root}/${EXAMPLES_FILE}`)).toEqual(
    expected,
  )
})
