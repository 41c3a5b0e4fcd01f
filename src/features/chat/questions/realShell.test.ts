// What a card says would run, against what a real shell makes of the same line.
import { spawnSync } from 'node:child_process'
import { seededRandom } from '@tarn/demo-desktop'
import { expect, test } from 'vitest'
import { pendingQuestion } from '@/tarn/conversation/question'
import { activity, sampleChat } from '@/tarn/testing/sampleChat'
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

const quoteForShell = (text: string) => `'${text.replaceAll("'", `'"'"'`)}'`

function shownCommand(detail: string): string {
  const request = activity(1, 'approval.requested', { requestId: 'r', requestKind: 'command', detail })
  return approvalOf(pendingQuestion(sampleChat([request]))!, '', { rows: 99, columns: 99 })!.target
}

/** As a card writes it. */
const formatAsCard = (text = '') =>
  text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
    .join('\n')

/** The words with which each line starts "sh". One shell reads them all: "command" keeps it alive when a line is broken. */
function argumentsPassedToSh(shell: string, lines: readonly string[]): string[][] {
  const input = [
    `PATH=; sh() { printf '%s\\037' "$@"; }`,
    ...lines.map(line => `command eval ${quoteForShell(line)} </dev/null; printf '\\036'`),
  ].join('\n')
  const { stdout } = spawnSync(shell, ['-s'], { input, encoding: 'utf8', timeout: 120_000 })
  return stdout
    .split('\x1e')
    .slice(0, -1)
    .map(words => words.split('\x1f').slice(0, -1))
}

test.each(['/bin/sh', 'bash'])(`a card shows what %s is given (seed ${SEED})`, shell => {
  const random = seededRandom(SEED)
  const pick = <T>(choices: readonly T[]) => choices[Math.floor(random() * choices.length)]!
  const lines = Array.from({ length: 2000 }, () => {
    const script = Array.from({ length: 1 + random() * 8 }, () => pick(PIECES)).join('')
    return `sh -c ${pick([script, `'${script}'`, `"${script}"`, quoteForShell(script)])}`
  })
  // Everywhere else the line stands there as it came.
  const unwrappedLines = lines.filter(line => shownCommand(line) !== formatAsCard(line))
  expect(unwrappedLines.length).toBeGreaterThan(500)
  const shellArguments = argumentsPassedToSh(shell, unwrappedLines)
  expect(unwrappedLines.map(line => [line, '-c', shownCommand(line)])).toEqual(
    unwrappedLines.map((line, at) => [line, ...(shellArguments[at] ?? []).map(formatAsCard)]),
  )
})
