// A late answer must not move whoever has gone on.
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { lateMoves } from './testing/lateMoves'

const root = process.cwd()
const examples = 'src/features/shell/testing/moves.tsx'
/** What waits for a movement or a frame hasn't waited for an answer. */
const LEFT_OUT = /\.test\.tsx?$|\/testing\/|\/after(Menu|Paint)\.ts$/
const isSource = (file: string) => /\/src\/(features|ui)\//.test(file) && !LEFT_OUT.test(file)

test('pages are left and opened after waiting only by what `fromHere` gave at the press', () => {
  const lines = readFileSync(examples, 'utf8').split('\n')
  const wrong = lines.flatMap((line, at) => (line.endsWith('// late') ? [`${examples}:${at + 1}`] : []))
  expect(lateMoves(root, file => isSource(file) || file === `${root}/${examples}`)).toEqual(wrong)
})
