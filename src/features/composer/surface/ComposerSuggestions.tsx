// Shows the list of mentions or commands. It reads the text on every keystroke, so that the composer doesn't have to.

import { MentionPopover } from '../mentions/MentionPopover'
import { detectActiveMention } from '../mentions/mentions'
import type { MessageComposition } from '../messageComposition'
import { useDraftValue, useMessageCompositionState } from '../messageCompositionHooks'
import { SlashCommandPopover } from '../slash/SlashCommandPopover'
import { detectActiveSlashCommand } from '../slash/slashCommands'
import {
  type ComposerSuggestionSources,
  chooseSlashCommand,
  dismissComposerSuggestions,
  suggestionsFor,
} from '../suggestions'

interface ComposerSuggestionsProps extends ComposerSuggestionSources {
  composition: MessageComposition
  onBrowseApps?: () => void
}

export function ComposerSuggestions({ composition, onBrowseApps, ...sources }: ComposerSuggestionsProps) {
  const state = useMessageCompositionState(composition)
  const text = useDraftValue(composition, draft => (canHaveSuggestions(draft.text) ? draft.text : ''))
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

/**
 * Whether the user is typing a mention or a command. All other texts are treated as empty, so that typing them doesn't
 * rerender this component.
 */
const canHaveSuggestions = (text: string): boolean =>
  detectActiveMention(text) !== null || detectActiveSlashCommand(text) !== null
