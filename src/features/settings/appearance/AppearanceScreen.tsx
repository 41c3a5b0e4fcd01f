// Settings for the app's language and appearance. Each choice applies immediately.
import { useCollapsedToolCalls } from '@/features/transcript/steps/collapseToolCallsPreference'
import { type LanguageSetting, useLanguageSetting, useT } from '@/i18n'
import { Segments } from '@/ui/choices/Segments'
import { SettingsCard, SettingsHeading } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { SettingsSwitchRow } from '@/ui/settings/SettingsSwitchRow'
import { type AppearancePreference, useAppearancePreference } from '@/ui/theme/colorScheme'
import { AccentPicker } from './AccentPicker'
import { ThemeList } from './ThemeList'

/**
 * Reads three preferences from their hooks and hands each setter straight to a control, so the
 * screen keeps no copy of its own and shows whatever value the hook returns on the next render.
 * The theme list and the accent picker take no props here: each looks after its own selection.
 */
export function AppearanceScreen() {
  const t = useT()
  // The names 中文 and English are not passed through t, so they stay readable to someone who is
  // stuck in the wrong language.
  const [language, setLanguage] = useLanguageSetting()
  // Separate from the theme chosen below: a theme has both a light and a dark palette.
  const [scheme, setScheme] = useAppearancePreference()
  const [collapsed, setCollapsed] = useCollapsedToolCalls()
  return (
    <SettingsPage>
      <SettingsHeading first>{t('Language')}</SettingsHeading>
      <Segments<LanguageSetting>
        options={[
          { value: 'system', label: t('Follow system') },
          { value: 'zh', label: '中文' },
          { value: 'en', label: 'English' },
        ]}
        value={language}
        onChange={setLanguage}
      />
      <SettingsHeading>{t('Color scheme')}</SettingsHeading>
      <Segments<AppearancePreference>
        options={[
          { value: 'system', label: t('System') },
          { value: 'light', label: t('Light') },
          { value: 'dark', label: t('Dark') },
        ]}
        value={scheme}
        onChange={setScheme}
      />
      <ThemeList />
      <AccentPicker />
      <SettingsHeading>{t('Transcript')}</SettingsHeading>
      <SettingsCard>
        <SettingsSwitchRow
          icon="wrench"
          label={t('Collapse tool calls')}
          value={collapsed}
          onChange={setCollapsed}
        />
      </SettingsCard>
    </SettingsPage>
  )
}
