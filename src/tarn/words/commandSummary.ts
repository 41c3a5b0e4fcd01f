// Summarizes a command line. Used for steps that have their command in the field `target` instead of `command`.
import { t } from '@/i18n'

/**
 * A `sentence` stands as a complete text, a `literal` only names the kind of script, and null
 * means that there is no summary for the command.
 */
type CommandSummary = { sentence: string } | { literal: string } | null

const RUNTIME = /^(node|bun|deno|python|python3|ruby|perl)(?:\.exe)?$/i
const HERE_DOCUMENT = /(?:^|\s)<<-?\s*['"]?\w/

export function summarizeCommandDisplay(commandLine: string): CommandSummary {
  const [program = '', ...args] = commandLine.trim().split(/\s+/)
  // Without a slash or backslash, both searches give -1, so the slice starts at 0 and keeps the
  // whole word. "/usr/bin/python3" becomes "python3".
  const runtime = RUNTIME.exec(
    program.slice(Math.max(program.lastIndexOf('/'), program.lastIndexOf('\\')) + 1),
  )
  if (runtime?.[1]) {
    // Only code passed on the command line counts: "python3 -c 'print(1)'" gives "python script",
    // while "python3 build.py" gives null. The here-document test needs the whole line, because
    // the split may separate "<<" from its word.
    const isInline =
      HERE_DOCUMENT.test(commandLine) || args.some(arg => /^(?:-e|-c|--eval)(?:=|$)/i.test(arg))
    const name = runtime[1].toLowerCase().replace('python3', 'python')
    return isInline ? { literal: t('{runtime} script', { runtime: name }) } : null
  }
  const sentence = /^git(?:\.exe)?$/i.test(program) ? gitSentence(subcommandOf(args)) : undefined
  return sentence ? { sentence } : null
}

/**
 * Skips the options before the subcommand. Those listed here take their value as a separate
 * argument, so that is skipped, too: for "-C repo --no-pager log", `at` goes from 0 to 2 to 3 and
 * finds "log". "--git-dir=x" is a single argument and is skipped as one. If only options are left,
 * the result is undefined.
 */
function subcommandOf(args: readonly string[]): string | undefined {
  let at = 0
  for (; args[at]?.startsWith('-'); at++) if (/^(?:-[Cc]|--git-dir|--work-tree)$/.test(args[at] ?? '')) at++
  return args[at]?.toLowerCase()
}

/**
 * Subcommands without a case give undefined, which `summarizeCommandDisplay` turns into null.
 */
function gitSentence(subcommand: string | undefined): string | undefined {
  switch (subcommand) {
    case 'diff':
      return t('Compared changes')
    case 'log':
      return t('Reviewed git history')
    case 'show':
      return t('Inspected commit')
    case 'add':
      return t('Staged changes')
    case 'commit':
      return t('Committed changes')
    case 'push':
      return t('Pushed to remote')
    case 'pull':
      return t('Pulled from remote')
  }
}
