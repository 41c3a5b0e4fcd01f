// What a card says would run, against what a real shell makes of the same line.
import { spawnSync } from 'node:child_process'
import { randomFrom } from '@tarn/demo-desktop'
import { expect, test } from 'vitest'
import { pendingQuestion } from '@/tarn/conversation/question'
import { chat, did } from '@/tarn/testing/sampleChat'
import { approvalOf } from './approval'

const PIECES = [
  `'`,
  `'`,
  `"`,
  `"`,
  '\\',
  '\\',
  ' ',
  ' ',
  ';',
  '|',
  '&',
  '#',
  '$',
  '$A',
  '“',
  '`',
  '$(a)',
  '\n',
  'a',
  'b-c',
  '*',
]
const SEED = Number(process.env.SEED ?? Date.now() % 1e6)

const quoted = (text: string) => `'${text.replaceAll("'", `'"'"'`)}'`

function shownFor(detail: string): string {
  const request = did(1, 'approval.requested', { requestId: 'r', requestKind: 'command', detail })
  return approvalOf(pendingQuestion(chat([request]))!, '', { rows: 99, columns: 99 })!.target
}

/** As a card writes it. */
const inLines = (text = '') =>
  text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
    .join('\n')

/** The words with which each line starts "sh". One shell reads them all: "command" keeps it alive when a line is broken. */
function heardBy(shell: string, lines: readonly string[]): string[][] {
  const input = [
    `PATH=; sh() { printf '%s\\037' "$@"; }`,
    ...lines.map(line => `command eval ${quoted(line)} </dev/null; printf '\\036'`),
  ].join('\n')
  const { stdout } = spawnSync(shell, ['-s'], { input, encoding: 'utf8', timeout: 120_000 })
  return stdout
    .split('\x1e')
    .slice(0, -1)
    .map(words => words.split('\x1f').slice(0, -1))
}

test.each(['/bin/sh', 'bash'])(`a card shows what %s is given (seed ${SEED})`, shell => {
  const random = randomFrom(SEED)
  const among = <T>(choices: readonly T[]) => choices[Math.floor(random() * choices.length)]!
  const lines = Array.from({ length: 2000 }, () => {
    const script = Array.from({ length: 1 + random() * 8 }, () => among(PIECES)).join('')
    return `sh -c ${among([script, `'${script}'`, `"${script}"`, quoted(script)])}`
  })
  // Everywhere else the line stands there as it came.
  const without = lines.filter(line => shownFor(line) !== inLines(line))
  expect(without.length).toBeGreaterThan(500)
  const heard = heardBy(shell, without)
  expect(without.map(line => [line, '-c', shownFor(line)])).toEqual(
    without.map((line, at) => [line, ...(heard[at] ?? []).map(inLines)]),
  )
})
