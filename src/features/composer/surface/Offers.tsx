// Shows the open list of mentions or commands. It looks at every letter so that the composer need not.
import type { Composition } from '../composition'
import { MentionPopover } from '../mentions/MentionPopover'
import { detectActiveMention } from '../mentions/mentions'
import { chooseCommand, closeList, type Offering, openList } from '../offered'
import { SlashCommandPopover } from '../slash/SlashCommandPopover'
import { detectActiveSlashCommand } from '../slash/slashCommands'
import { useCompositionState, useWritten } from '../useComposition'

interface OffersProps extends Offering {
  composition: Composition
  onBrowseApps?: () => void
}

export function Offers({ composition, onBrowseApps, ...offering }: OffersProps) {
  const state = useCompositionState(composition)
  const text = useWritten(composition, written => (opensList(written.text) ? written.text : ''))
  const list = openList(text, state, offering)
  if (!list) return null
  const onClose = () => closeList(composition, list)
  return list.of === 'mentions' ? (
    <MentionPopover
      query={list.query}
      candidates={list.rows}
      lit={list.lit}
      onSelect={composition.selectMention}
      onClose={onClose}
      onBrowseApps={onBrowseApps}
    />
  ) : (
    <SlashCommandPopover
      query={list.query}
      commands={list.rows}
      lit={list.lit}
      onSelect={command => chooseCommand(composition, command)}
      onClose={onClose}
    />
  )
}

/** Any other text is all the same here, or each of its letters would draw this anew. */
const opensList = (text: string): boolean =>
  detectActiveMention(text) !== null || detectActiveSlashCommand(text) !== null
