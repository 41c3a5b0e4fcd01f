/*
 * Checks how Markdown notes turn into one short line or into a list of plain paragraphs. Both
 * functions take the same note, but only the one for the line looks for a heading and drops a
 * leading "Reasoning" label.
 */
import { expect, test } from 'vitest'
import { formatWorkRunNarrationLine, formatWorkRunNarrationParagraphs } from './agentProgressNotes'

// Covers the choice of the last heading, underscores that belong to file names, list markers, and
// notes of which nothing is left, which give null.
test.each([
  ['**Checking the tests**\n\nI will run them first.', 'Checking the tests'],
  ['## First\n\ntext\n\n__Second__\nmore', 'Second'],
  ['Reads `a.ts`\nand   **b.ts**\n\nThen more.', 'Reads a.ts and b.ts'],
  ['**Reading `__init__.py` and `src/**/*.ts`**', 'Reading __init__.py and src/**/*.ts'],
  [
    'Checking __init__.py, **my__var** and (__bold `a` text__).',
    'Checking __init__.py, my__var and (bold a text).',
  ],
  ['Checking __tests__/cart.ts and “__bold__”', 'Checking __tests__/cart.ts and “bold”'],
  ['修复__购物车__测试', '修复购物车测试'],
  ['- one\n- two\n3) three', 'one two three'],
  ['Reasoning update: checking the tests', 'checking the tests'],
  ['Reasonings differ', 'Reasonings differ'],
  ['####### seven', '####### seven'],
  ['#tag', '#tag'],
  ['Reasoning summary', null],
  ['<!-- hidden\n\nnote -->', null],
  ['** **', null],
])('shortens the note %j to "%s"', (detail, line) =>
  expect(formatWorkRunNarrationLine({ detail })).toBe(line),
)

test('uses the preview only if there is no detail', () => {
  expect(formatWorkRunNarrationLine({ preview: 'Looking around' })).toBe('Looking around')
  // An empty detail still counts as given, so the preview is ignored and the result is null.
  expect(formatWorkRunNarrationLine({ detail: '', preview: 'Looking around' })).toBeNull()
})

test('removes the Markdown from paragraphs, but keeps their text', () => {
  // The "#" stays because a paragraph counts as a heading only if it is a single line. The
  // paragraph of two backticks ends up empty and is dropped.
  expect(
    formatWorkRunNarrationParagraphs({ detail: '**Plan**\r\n\r\n# Title\nand text\n\n``\n\nReasoning: x' }),
  ).toEqual(['Plan', '# Title and text', 'Reasoning: x'])
})
