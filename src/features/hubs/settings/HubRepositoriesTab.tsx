// Settings tab to link a hub to the projects in which its workers may work.
import { View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useT } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { Section } from '@/ui/choices/Section'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { TitleAndHint, TWO_LINE_ROW_STYLE } from './TitleAndHint'
import type { ProjectSettingsData } from './toProjectSettingsData'
import type { HubSettingsActionRunner } from './useHubSettingsActionRunner'

/**
 * Lists the projects found on the computer, each with a button that links it to the hub or unlinks
 * it. A press sends the command through `run` under the id of the project, and the list shows the
 * new state once `onUpdated` has brought new data. Nothing is changed locally in advance, so a
 * failed command leaves the list as it was.
 */
interface HubRepositoriesTabProps {
  data: ProjectSettingsData
  actions: HubSettingsActionRunner
  onUpdated: () => Promise<void>
}

export function HubRepositoriesTab({
  data: { hubId, availableProjects },
  actions: { running, run },
  onUpdated,
}: HubRepositoriesTabProps) {
  const t = useT()
  const { command } = useConnection()
  // `linked` is the current state, not the wanted one: `true` sends `projectHubs.unlinkProject`.
  // The refresh is awaited inside the action, so the action isn't finished before the new data is
  // here.
  const toggle = (linkedProjectId: string, linked: boolean) =>
    run(linkedProjectId, t('Couldn’t update linked repository'), async () => {
      const method = linked ? 'projectHubs.unlinkProject' : 'projectHubs.linkProject'
      await command(method, { hubId, linkedProjectId })
      haptics.selection()
      await onUpdated()
    })
  return (
    <Section title={t('Linked repositories')}>
      <ChoiceCard>
        {availableProjects.length === 0 && (
          <View style={TWO_LINE_ROW_STYLE}>
            <AppText tone="inkSecondary">{t('No repositories found on your computer yet.')}</AppText>
          </View>
        )}
        {availableProjects.map(({ id, title, workspaceRoot, linked }) => {
          // The visible label is the same on many rows, so the accessibility label adds the title
          // of the project to tell the buttons apart.
          const label = t(linked ? 'Unlink' : 'Link repo')
          return (
            <View key={id} style={TWO_LINE_ROW_STYLE}>
              <TitleAndHint title={title} hint={workspaceRoot} isSingleLine />
              <PillButton
                label={label}
                accessibilityLabel={`${label}: ${title}`}
                busy={running.has(id)}
                onPress={() => void toggle(id, linked)}
              />
            </View>
          )
        })}
      </ChoiceCard>
    </Section>
  )
}
