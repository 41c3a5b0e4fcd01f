// Shows the open list of mentions or commands. It looks at every letter so that the composer need not.

import { MentionPopover } from '../mentions/MentionPopover'
import { detectActiveMention } from '../mentions/mentions'
import type { MessageComposition } from '../messageComposition'
import { SlashCommandPopover } from '../slash/SlashCommandPopover'
import { detectActiveSlashCommand } from '../slash/slashCommands'
import {
  type ComposerSuggestionSources,
  chooseSlashCommand,
  dismissComposerSuggestions,
  suggestionsFor,
} from '../suggestions'
import { useDraftValue, useMessageCompositionState } from '../useComposition'

interface SuggestionsProps extends ComposerSuggestionSources {
  composition: MessageComposition
  onBrowseApps?: () => void
}

export function ComposerSuggestions({ composition, onBrowseApps, ...sources }: SuggestionsProps) {
  const state = useMessageCompositionState(composition)
  const text = useDraftValue(composition, written => (canHaveSuggestions(written.text) ? written.text : ''))
  const list = suggestionsFor(text, state, sources)
  if (!list) return null
  const onClose = () => dismissComposerSuggestions(composition, list)
  return list.kind === 'mentions' ? (
    <MentionPopover
      query={list.query}
      candidates={list.rows}
      highlighted={list.highlighted}
      onSelect={composition.selectMention}
      onClose={onClose}
      onBrowseApps={onBrowseApps}
    />
  ) : (
    <SlashCommandPopover
      query={list.query}
      commands={list.rows}
      highlighted={list.highlighted}
      onSelect={command => chooseSlashCommand(composition, command)}
      onClose={onClose}
    />
  )
}

/** Any other text is all the same here, or each of its letters would draw this anew. */
const canHaveSuggestions = (text: string): boolean =>
  detectActiveMention(text) !== null || detectActiveSlashCommand(text) !== null
