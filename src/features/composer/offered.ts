// What is offered above the field while it is typed: for the list that shows it, and for Enter, which takes the first row.
import { getLanguage } from '@/i18n'
import { asSearched } from '@/i18n/asSearched'
import { fromHere } from '@/ui/navigation/fromHere'
import type { Composition, CompositionState } from './composition'
import { detectActiveMention, filterMentionCandidates, groupMentionCandidates } from './mentions/mentions'
import { runCommand } from './sendRoad'
import {
  defaultSlashCommands,
  detectActiveSlashCommand,
  filterSlashCommands,
  type SlashCommand,
} from './slash/slashCommands'

interface Typed {
  /** Where it begins, if one is being typed. */
  mention: number | undefined
  command: number | undefined
  blocked: boolean
  /** The chat has none to offer otherwise. */
  knowsCommands: boolean
}

export function openList(
  { mentionsForced, closedMention, closedSlash }: CompositionState,
  { mention, command, blocked, knowsCommands }: Typed,
): 'mentions' | 'commands' | null {
  if (blocked) return null
  if (mentionsForced || (mention !== undefined && mention !== closedMention)) return 'mentions'
  return knowsCommands && command !== undefined && command !== closedSlash ? 'commands' : null
}

/** False where no list is open, or nothing in it fits. */
export function takeFirstOffered(composition: Composition): boolean {
  const { text, host } = composition
  const { blocked, mentionCandidates = [], slashCommands = defaultSlashCommands(getLanguage()) } = host
  const mention = detectActiveMention(text)
  const command = detectActiveSlashCommand(text)
  const list = openList(composition.now(), {
    mention: mention?.start,
    command: command?.start,
    blocked,
    knowsCommands: slashCommands.length > 0,
  })
  if (list === 'mentions') {
    const query = mention?.query ?? ''
    const groups = groupMentionCandidates(filterMentionCandidates(mentionCandidates, query))
    const rows = groups.flatMap(({ items }) => items)
    const first = meantBy(query, rows, ({ label }) => label)
    if (first) composition.selectMention(first)
    return first !== undefined
  }
  if (!list || !command) return false
  const { query } = command
  const rows = filterSlashCommands(slashCommands, query)
  const first = meantBy(query, rows, ({ name }) => name)
  if (!first) return false
  // Nothing runs that wasn't called by its name: it is written out first.
  if (query && asSearched(first.name).startsWith(asSearched(query))) void chooseCommand(composition, first)
  else writeOut(composition, first)
  return true
}

/** The first one, unless another one's name was typed to its end. */
const meantBy = <Row>(typed: string, rows: readonly Row[], nameOf: (row: Row) => string): Row | undefined =>
  rows.find(row => asSearched(nameOf(row)) === asSearched(typed)) ?? rows[0]

/** A command of the phone's own runs at once; another one waits in the field for what is to follow it. */
export async function chooseCommand(composition: Composition, command: SlashCommand): Promise<void> {
  composition.change({ closedSlash: null })
  const titled = composition.host.aboutChat?.()
  if (!(await runCommand(composition, command.name.toLowerCase(), fromHere(), titled)))
    writeOut(composition, command)
}

function writeOut(composition: Composition, { name }: SlashCommand): void {
  composition.write(`/${name} `)
  composition.change({ keyboard: { wanted: true } })
}
