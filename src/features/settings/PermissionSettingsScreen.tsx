// Lets the user choose what agents in new chats may do without asking.
import { accessMode, accessModes, DEFAULT_ACCESS } from '@/features/sessions/choice/agentAccessModes'
import { useDefaultModels, useDefaultRuntimeMode } from '@/features/sessions/choice/defaultModels'
import { useLanguage, useT } from '@/i18n'
import type { RuntimePermissionMode } from '@/tarn/agentProviders'
import { haptics } from '@/ui/haptics'
import { SettingsCard, SettingsChoiceRow, SettingsHeading } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'

/**
 * Compares the stored default permission mode with the modes on offer and stores the one that the
 * user presses. Null stands for the computer's default: with nothing stored, no mode matches and
 * the first row is selected, with the label of DEFAULT_ACCESS as its hint.
 */
export function PermissionSettingsScreen() {
  const t = useT()
  const language = useLanguage()
  const stored = useDefaultRuntimeMode()
  const { setRuntimeMode } = useDefaultModels()
  // The stored mode goes through accessMode first, so that current is an id of the same kind as
  // those of the rows below. An empty stored value passes through unchanged. Pressing the row of
  // the current id then ends in choose without a vibration or a write.
  const current = stored && accessMode(stored, language).id
  const choose = (mode: RuntimePermissionMode | null) => {
    if (mode === current) return
    haptics.selection()
    setRuntimeMode(mode)
  }
  return (
    <SettingsPage>
      <SettingsHeading first>{t('New sessions start with')}</SettingsHeading>
      <SettingsCard>
        <SettingsChoiceRow
          icon="computer"
          label={t('Use computer default')}
          hint={accessMode(DEFAULT_ACCESS, language).label}
          selected={!current}
          onPress={() => choose(null)}
        />
        {accessModes(language).map(({ id, label, icon, destructive }) => (
          <SettingsChoiceRow
            key={id}
            icon={icon}
            label={label}
            warns={destructive}
            selected={id === current}
            onPress={() => choose(id)}
          />
        ))}
      </SettingsCard>
    </SettingsPage>
  )
}
