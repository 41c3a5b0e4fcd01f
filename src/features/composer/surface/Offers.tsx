// Opens the list of mentions or commands while one is typed. It looks at every letter so that the composer need not.
import { useLanguage } from '@/i18n'
import type { Composition } from '../composition'
import { MentionPopover } from '../mentions/MentionPopover'
import { detectActiveMention, type MentionCandidate } from '../mentions/mentions'
import { chooseCommand, openList } from '../offered'
import { SlashCommandPopover } from '../slash/SlashCommandPopover'
import { defaultSlashCommands, detectActiveSlashCommand, type SlashCommand } from '../slash/slashCommands'
import { useCompositionState, useWritten } from '../useComposition'

interface OffersProps {
  composition: Composition
  blocked: boolean
  mentionCandidates: readonly MentionCandidate[]
  slashCommands?: readonly SlashCommand[]
  onBrowseApps?: () => void
}

export function Offers({
  composition,
  blocked,
  mentionCandidates,
  slashCommands,
  onBrowseApps,
}: OffersProps) {
  const state = useCompositionState(composition)
  const language = useLanguage()
  const mention = useActive(composition, detectActiveMention)
  const slash = useActive(composition, detectActiveSlashCommand)
  const list = openList(state, {
    mention: mention?.start,
    command: slash?.start,
    blocked,
    knowsCommands: slashCommands?.length !== 0,
  })
  if (!list) return null
  return (
    <>
      <MentionPopover
        open={list === 'mentions'}
        query={mention?.query ?? ''}
        candidates={mentionCandidates}
        onSelect={composition.selectMention}
        onClose={composition.closeMentions}
        onBrowseApps={onBrowseApps}
      />
      <SlashCommandPopover
        open={list === 'commands'}
        query={slash?.query ?? ''}
        commands={slashCommands ?? defaultSlashCommands(language)}
        onSelect={command => chooseCommand(composition, command)}
        onClose={() => composition.change({ closedSlash: slash?.start ?? null, keyboard: { wanted: true } })}
      />
    </>
  )
}

/** The same until another mention or command is typed. */
function useActive(
  composition: Composition,
  detect: (text: string) => { start: number; query: string } | null,
): { start: number; query: string } | null {
  const start = useWritten(composition, written => detect(written.text)?.start ?? null)
  const query = useWritten(composition, written => detect(written.text)?.query ?? '')
  return start === null ? null : { start, query }
}
