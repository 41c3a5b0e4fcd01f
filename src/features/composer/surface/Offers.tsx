// Opens the list of mentions or commands while one is typed. It looks at every letter so that the composer need not.
import { useLanguage } from '@/i18n'
import { fromHere } from '@/ui/navigation/fromHere'
import type { Composition } from '../composition'
import { MentionPopover } from '../mentions/MentionPopover'
import { detectActiveMention, type MentionCandidate } from '../mentions/mentions'
import { runCommand } from '../sendRoad'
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
  const { mentionsForced, closedMention, closedSlash } = useCompositionState(composition)
  const language = useLanguage()
  const mention = useActive(composition, detectActiveMention)
  const slash = useActive(composition, detectActiveSlashCommand)
  const mentions = !blocked && (mentionsForced || (mention !== null && mention.start !== closedMention))
  const knowsCommands = slashCommands?.length !== 0
  const commands = knowsCommands && !blocked && !mentions && slash !== null && slash.start !== closedSlash
  if (!mentions && !commands) return null
  return (
    <>
      <MentionPopover
        open={mentions}
        query={mention?.query ?? ''}
        candidates={mentionCandidates}
        onSelect={composition.selectMention}
        onClose={composition.closeMentions}
        onBrowseApps={onBrowseApps}
      />
      <SlashCommandPopover
        open={commands}
        query={slash?.query ?? ''}
        commands={slashCommands ?? defaultSlashCommands(language)}
        onSelect={command => choose(composition, command)}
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

/** A command of the phone's own runs at once; another one waits in the field for what is to follow it. */
async function choose(composition: Composition, { name }: SlashCommand): Promise<void> {
  composition.change({ closedSlash: null })
  const titled = composition.host.aboutChat?.()
  if (await runCommand(composition, name.toLowerCase(), fromHere(), titled)) return
  composition.write(`/${name} `)
  composition.change({ keyboard: { wanted: true } })
}
