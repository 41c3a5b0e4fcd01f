// Suggestions for the mention or command that is being typed. The visible list and its keyboard control both use
// `suggestionsFor`.
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import type { ListNavigationKey } from '@/platform/enterKeyProps'
import { hasMouse } from '@/platform/mouse'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import {
  detectActiveMention,
  filterMentionCandidates,
  groupMentionCandidates,
  type MentionCandidate,
  startsWithCandidateName,
} from './mentions/mentions'
import type { ComposerOptions, MessageComposition, MessageCompositionState } from './messageComposition'
import { rankMatches } from './rankMatches'
import { runSlashCommand } from './sendComposedMessage'
import { detectActiveSlashCommand, filterSlashCommands, type SlashCommand } from './slash/slashCommands'

export type ComposerSuggestionSources = Pick<
  ComposerOptions,
  'blocked' | 'mentionCandidates' | 'slashCommands'
>

interface Suggestions<Row> {
  /** Position of the "@" or "/". Null if the list was opened from the plus sheet. */
  start: number | null
  query: string
  /** In the order in which they are displayed. */
  rows: readonly Row[]
  /** The row that Enter selects. Undefined on devices without a mouse. */
  highlighted: Row | undefined
}

export type ComposerSuggestionList =
  ({ kind: 'mentions' } & Suggestions<MentionCandidate>) | ({ kind: 'commands' } & Suggestions<SlashCommand>)

export function suggestionsFor(
  text: string,
  state: MessageCompositionState,
  sources: ComposerSuggestionSources,
): ComposerSuggestionList | null {
  const { blocked, mentionCandidates = [], slashCommands = [] } = sources
  if (blocked) return null
  const mention = detectActiveMention(text)
  if (state.mentionsOpenedFromMenu || (mention && mention.start !== state.dismissedMentionStart)) {
    const { start, query } = mention ?? { start: null, query: '' }
    const groups = groupMentionCandidates(filterMentionCandidates(mentionCandidates, query))
    if (groups.length === 0 && startsWithCandidateName(mentionCandidates, query)) return null
    const rows = groups.flatMap(({ items }) => items)
    // Rank by the visible texts only. Otherwise "@home" would highlight a skill that is stored in a folder of this
    // name.
    const highlightedRow = rowToHighlight(rows, state, query, ({ label, subtitle = '' }) => [label, subtitle])
    return { kind: 'mentions', start, query, rows, highlighted: highlightedRow }
  }
  const command = detectActiveSlashCommand(text)
  if (!command || command.start === state.dismissedCommandStart || slashCommands.length === 0) return null
  const { start, query } = command
  const rows = filterSlashCommands(slashCommands, query)
  const highlightedRow = rowToHighlight(rows, state, query, ({ name, description }) => [name, description])
  return { kind: 'commands', start, query, rows, highlighted: highlightedRow }
}

/** Returns the row that was selected with the arrow keys, the row whose full name was typed, or the best match. */
function rowToHighlight<Row extends { id: string }>(
  rows: readonly Row[],
  { selectedRowId }: MessageCompositionState,
  query: string,
  textsOf: (row: Row) => readonly [name: string, description: string],
): Row | undefined {
  if (!hasMouse()) return undefined
  return (
    rows.find(({ id }) => id === selectedRowId) ??
    rows.find(row => isFullName(query, textsOf(row)[0])) ??
    rankMatches(rows, query, textsOf)[0]
  )
}

const isFullName = (typed: string, name: string): boolean =>
  normalizeForSearch(typed) === normalizeForSearch(name)

/** Handles a key while the list is open. Returns false if the text field should handle the key instead. */
export function handleSuggestionKey(
  composition: MessageComposition,
  key: ListNavigationKey,
  caret: number,
): boolean {
  const list = suggestionsFor(composition.text, composition.getState(), composition.composerOptions)
  if (!list) return false
  switch (key) {
    case 'Enter':
      return acceptHighlighted(composition, list)
    case 'Escape':
      dismissComposerSuggestions(composition, list)
      return true
    default:
      // If the caret is before the mention, let the arrow keys move the caret instead of the highlight.
      return caret >= (list.start ?? 0) && moveHighlight(composition, list, key === 'ArrowDown')
  }
}

function moveHighlight(
  composition: MessageComposition,
  { rows, highlighted }: ComposerSuggestionList,
  down: boolean,
): boolean {
  const index = rows.findIndex(({ id }) => id === highlighted?.id)
  const next = down ? (rows[index + 1] ?? rows[0]) : rows.at(Math.max(index, 0) - 1)
  if (next) composition.setState({ selectedRowId: next.id })
  return next !== undefined
}

function acceptHighlighted(
  composition: MessageComposition,
  { kind, query, highlighted }: ComposerSuggestionList,
): boolean {
  if (!highlighted) return false
  if (kind === 'mentions') composition.selectMention(highlighted)
  // Run a command only if its full name was typed or it was selected with the arrow keys. Otherwise, insert its name
  // into the text.
  else if (isFullName(query, highlighted.name) || highlighted.id === composition.getState().selectedRowId)
    void chooseSlashCommand(composition, highlighted)
  else insertCommand(composition, highlighted)
  return true
}

export function dismissComposerSuggestions(
  composition: MessageComposition,
  { kind, start }: ComposerSuggestionList,
): void {
  if (kind === 'mentions')
    composition.setState({ mentionsOpenedFromMenu: false, dismissedMentionStart: start })
  else composition.setState({ dismissedCommandStart: start, keyboardRequest: { visible: true } })
}

/** Runs a command of the phone. Other commands are inserted into the text field, where the user can add arguments. */
export async function chooseSlashCommand(
  composition: MessageComposition,
  command: SlashCommand,
): Promise<void> {
  composition.setState({ dismissedCommandStart: null, selectedRowId: null })
  const formatTitle = composition.composerOptions.trackTitle?.()
  if (!(await runSlashCommand(composition, command.name.toLowerCase(), guardNavigation(), formatTitle)))
    insertCommand(composition, command)
}

function insertCommand(composition: MessageComposition, { name }: SlashCommand): void {
  composition.setText(`/${name} `)
  composition.setState({ keyboardRequest: { visible: true } })
}
