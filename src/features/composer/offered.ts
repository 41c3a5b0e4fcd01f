// The list above the field while a mention or a command is typed: what draws it and the keys both ask here what it offers.
import { asSearched } from '@/i18n/asSearched'
import type { ListKey } from '@/platform/enterKey'
import { hasMouse } from '@/platform/mouse'
import { fromHere } from '@/ui/navigation/fromHere'
import type { ComposerHost, Composition, CompositionState } from './composition'
import {
  detectActiveMention,
  filterMentionCandidates,
  groupMentionCandidates,
  isPastName,
  type MentionCandidate,
} from './mentions/mentions'
import { ranked } from './ranked'
import { runCommand } from './sendRoad'
import { detectActiveSlashCommand, filterSlashCommands, type SlashCommand } from './slash/slashCommands'

export type Offering = Pick<ComposerHost, 'blocked' | 'mentionCandidates' | 'slashCommands'>

interface Offered<Row> {
  /** Where the "@" or "/" stands; null when the list was opened without one. */
  start: number | null
  query: string
  /** In the order in which they are shown. */
  rows: readonly Row[]
  /** Beside a mouse, the one that Enter takes. */
  lit: Row | undefined
}

export type OpenList =
  ({ of: 'mentions' } & Offered<MentionCandidate>) | ({ of: 'commands' } & Offered<SlashCommand>)

export function openList(text: string, state: CompositionState, offering: Offering): OpenList | null {
  const { blocked, mentionCandidates = [], slashCommands = [] } = offering
  if (blocked) return null
  const mention = detectActiveMention(text)
  if (state.mentionsForced || (mention && mention.start !== state.closedMention)) {
    const { start, query } = mention ?? { start: null, query: '' }
    const groups = groupMentionCandidates(filterMentionCandidates(mentionCandidates, query))
    if (groups.length === 0 && isPastName(mentionCandidates, query)) return null
    const rows = groups.flatMap(({ items }) => items)
    // By what its row shows: whoever was "@home" means no skill that lies in a folder of this name.
    const lit = litOf(rows, state, query, ({ label, subtitle = '' }) => [label, subtitle])
    return { of: 'mentions', start, query, rows, lit }
  }
  const command = detectActiveSlashCommand(text)
  if (!command || command.start === state.closedSlash || slashCommands.length === 0) return null
  const { start, query } = command
  const rows = filterSlashCommands(slashCommands, query)
  const lit = litOf(rows, state, query, ({ name, description }) => [name, description])
  return { of: 'commands', start, query, rows, lit }
}

/** The one that the arrows went to, or else whose name was typed to its end, or else the best. */
function litOf<Row extends { id: string }>(
  rows: readonly Row[],
  { goneTo }: CompositionState,
  query: string,
  textsOf: (row: Row) => readonly [name: string, description: string],
): Row | undefined {
  if (!hasMouse()) return undefined
  return (
    rows.find(({ id }) => id === goneTo) ??
    rows.find(row => isWhole(query, textsOf(row)[0])) ??
    ranked(rows, query, textsOf)[0]
  )
}

const isWhole = (typed: string, name: string): boolean => asSearched(typed) === asSearched(name)

/** What a key does in the open list; false where it is one for the text. */
export function pressInList(composition: Composition, key: ListKey, caret: number): boolean {
  const list = openList(composition.text, composition.now(), composition.host)
  if (!list) return false
  switch (key) {
    case 'Enter':
      return takeLit(composition, list)
    case 'Escape':
      closeList(composition, list)
      return true
    default:
      // Before what is typed, whoever wrote several lines goes through these.
      return caret >= (list.start ?? 0) && goOn(composition, list, key === 'ArrowDown')
  }
}

function goOn(composition: Composition, { rows, lit }: OpenList, down: boolean): boolean {
  const place = rows.findIndex(({ id }) => id === lit?.id)
  const next = down ? (rows[place + 1] ?? rows[0]) : rows.at(Math.max(place, 0) - 1)
  if (next) composition.change({ goneTo: next.id })
  return next !== undefined
}

function takeLit(composition: Composition, { of, query, lit }: OpenList): boolean {
  if (!lit) return false
  if (of === 'mentions') composition.selectMention(lit)
  // Nothing runs that was neither typed in full nor gone to: it is written out first.
  else if (isWhole(query, lit.name) || lit.id === composition.now().goneTo)
    void chooseCommand(composition, lit)
  else writeOut(composition, lit)
  return true
}

export function closeList(composition: Composition, { of, start }: OpenList): void {
  if (of === 'mentions') composition.change({ mentionsForced: false, closedMention: start })
  else composition.change({ closedSlash: start, keyboard: { wanted: true } })
}

/** A command of the phone's own runs at once; another one waits in the field for what is to follow it. */
export async function chooseCommand(composition: Composition, command: SlashCommand): Promise<void> {
  composition.change({ closedSlash: null, goneTo: null })
  const titled = composition.host.aboutChat?.()
  if (!(await runCommand(composition, command.name.toLowerCase(), fromHere(), titled)))
    writeOut(composition, command)
}

function writeOut(composition: Composition, { name }: SlashCommand): void {
  composition.write(`/${name} `)
  composition.change({ keyboard: { wanted: true } })
}
