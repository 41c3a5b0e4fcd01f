/*
 * Checks which output text and exit code are read from tool call payloads of different shapes. The
 * table varies the fields of `data`, while the later tests cover the detail line, which is only a
 * fallback, and the limit of 4000 characters.
 */
import { expect, test } from 'vitest'
import { extractCommandOutput } from './toolOutput'

const outputOf = (payload: Record<string, unknown>, command?: string, detail?: string) =>
  extractCommandOutput(payload, command ? [command] : [], detail)

// An exit code field wins over a marker in the text: "Process exited with code 1" beside
// `exitCode: 0` gives 0, yet the marker is still cut off. A marker within a sentence gives its
// code, but the sentence stays whole.
test.each([
  [{ item: { aggregatedOutput: 'all\n', exitCode: 0 } }, 'all', 0],
  [{ result: { content: [{ type: 'text', text: 'a' }, 'b'] } }, 'a\nb', undefined],
  [{ rawOutput: { stdout: 'ok\n', stderr: 'warn', code: 1 } }, 'ok\n[stderr]\nwarn', 1],
  [{ rawOutput: 'plain' }, 'plain', undefined],
  [{ output: 'a\r\nb\n\nExit code: 2\n' }, 'a\nb', 2],
  [{ output: 'a\nProcess exited with code 1', exitCode: 0 }, 'a', 0],
  [{ output: 'Exit code 127' }, undefined, 127],
  [{ output: 'It failed with exit code 1' }, 'It failed with exit code 1', 1],
  [{ error: 'no such tool' }, 'no such tool', undefined],
  [
    { output: '\x1b[1;31mFAIL\x1b[0m \x1b]8;;https://x.org\x1b\\lamp\x1b]8;;\x07\x1b(B\x1b[K\r\n[0m' },
    'FAIL lamp\n[0m',
    undefined,
  ],
])('reads the output of %j', (data, output, exitCode) => {
  expect(outputOf({ data })).toEqual({
    ...(output !== undefined && { output }),
    ...(exitCode !== undefined && { exitCode }),
  })
})

test('a detail line counts as output only if it adds something new', () => {
  const failed = { status: 'failed' }
  expect(outputOf(failed, undefined, 'permission denied').output).toBe('permission denied')
  expect(outputOf(failed, undefined, '/Users/me/x.txt').output).toBeUndefined()
  expect(outputOf({}, undefined, 'permission denied').output).toBeUndefined()
  expect(outputOf({}, 'npm test', '3 passed').output).toBe('3 passed')
  // The second form matches once its tool prefix is removed; the third is rejected earlier because
  // it starts like arguments.
  for (const repeated of ['npm test', 'Bash: npm test', 'Bash: {"command":"npm test"}'])
    expect(outputOf({}, 'npm test', repeated).output).toBeUndefined()
})

test('keeps the end of a long output', () => {
  const output = outputOf({ data: { output: `start${'x\r\n'.repeat(9000)}end` } }).output ?? ''
  expect(output).toHaveLength(4000)
  expect(output.startsWith('…\n')).toBe(true)
  expect(output.endsWith('x\nx\nend')).toBe(true)
})

test("color codes don't count toward the length of the output", () => {
  const colored = (wordCount: number) => {
    const text = 'a '.repeat(wordCount).trim()
    return [text, outputOf({ data: { output: text.replaceAll('a', '\x1b[38;2;250;120;0ma\x1b[0m') } }).output]
  }
  // 1900 words are 3799 visible characters but 43,699 with codes, so the first read of 16,000
  // characters isn't enough and a second one follows.
  const [short, output] = colored(1900)
  expect(output).toBe(short)
  const [long = '', end] = colored(2100)
  expect(end).toBe(`…\n${long.slice(-3998)}`)
})
