// Compares the command that an approval card shows with what a real shell runs for the same line.
import { spawnSync } from 'node:child_process'
import { seededRandom } from '@tarn/demo-desktop'
import { expect, test } from 'vitest'
import { pendingQuestion } from '@/tarn/conversation/question'
import { activity, sampleChat } from '@/tarn/testing/sampleChat'
import { approvalOf } from './approvalRequest'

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

/** Trims lines and removes blank ones, as the card does. */
const formatAsCard = (text = '') =>
  text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
    .join('\n')

/**
 * Returns the arguments with which each line calls `sh`. A single shell process reads all lines; "command" keeps it
 * running when a line has a syntax error.
 */
function argumentsPassedToSh(shell: string, lines: readonly string[]): string[][] {
  const input = [
    `PATH=; sh() { printf '%s\\037' "$@"; }`,
    ...lines.map(line => `command eval ${quoteForShell(line)} </dev/null; printf '\\036'`),
  ].join('\n')
  const { stdout } = spawnSync(shell, ['-s'], { input, encoding: 'utf8', timeout: 120_000 })
  return stdout
    .split('\x1e')
    .slice(0, -1)
    .map(joinedArguments => joinedArguments.split('\x1f').slice(0, -1))
}

test.each(['/bin/sh', 'bash'])(
  `the approval card shows the script that %s would run (seed ${SEED})`,
  shell => {
    const random = seededRandom(SEED)
    const pick = <T>(choices: readonly T[]) => choices[Math.floor(random() * choices.length)]!
    const lines = Array.from({ length: 2000 }, () => {
      const script = Array.from({ length: 1 + random() * 8 }, () => pick(PIECES)).join('')
      return `sh -c ${pick([script, `'${script}'`, `"${script}"`, quoteForShell(script)])}`
    })
    // All other lines are shown unchanged.
    const unwrappedLines = lines.filter(line => shownCommand(line) !== formatAsCard(line))
    expect(unwrappedLines.length).toBeGreaterThan(500)
    const shellArguments = argumentsPassedToSh(shell, unwrappedLines)
    expect(unwrappedLines.map(line => [line, '-c', shownCommand(line)])).toEqual(
      unwrappedLines.map((line, at) => [line, ...(shellArguments[at] ?? []).map(formatAsCard)]),
    )
  },
)
