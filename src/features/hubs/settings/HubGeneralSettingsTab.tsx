// Settings tab for the name, appearance and goal of a hub, and for what it may do without asking.
import { Pressable, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { Section } from '@/ui/choices/Section'
import { FormField } from '@/ui/forms/FormField'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { ProjectGlyph } from '@/ui/projects/ProjectGlyph'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { sizes, space } from '@/ui/theme/theme'
import { TitleAndHint, TWO_LINE_ROW_STYLE } from './TitleAndHint'
import {
  type HubGeneralSettings,
  type HubGeneralSettingsForm,
  MAX_HUB_GOAL_LENGTH,
} from './useHubGeneralSettingsForm'

/**
 * Draws the name, appearance, goal and two switches of a hub, and reports changes to `form`
 * without keeping state itself. Text goes to `form.edit` and waits there to be saved, while a
 * switch goes to `form.editAndSave`, because flipping it is already a complete decision. Edited
 * values come back through `settings`, which closes the loop for the controlled inputs. The name
 * input accepts at most 160 characters.
 */
const NAME_MAX = 160

/**
 * `settings` must already contain the unsaved edits, not just the values from the computer.
 * Otherwise the inputs would jump back to the saved text after each keystroke.
 */
interface HubGeneralSettingsTabProps {
  settings: HubGeneralSettings
  form: HubGeneralSettingsForm
  /**
   * The picker belongs to the parent. This tab just asks for it, and the chosen icon and color
   * arrive later in `settings`.
   */
  onPickAppearance: () => void
}

/**
 * `runtimeMode` is a string, but its switch is a boolean: `'full-access'` is on, and anything else
 * is shown as off. Switching on saves `'full-access'`, switching off saves `'approval-required'`.
 */
export function HubGeneralSettingsTab({ settings, form, onPickAppearance }: HubGeneralSettingsTabProps) {
  const t = useT()
  /**
   * Marks fields with unsaved text. The text is kept when the sheet closes, and must not look saved when the sheet
   * opens again.
   */
  const titleWithStatus = (title: string, field: keyof HubGeneralSettings) =>
    field in form.touched ? t('{title} · not saved yet', { title }) : title
  // The marker depends on the key being present in `form.touched`, whatever its value. Identity is
  // checked by `name` alone, so a changed icon or color doesn't add “not saved yet” to its title.
  return (
    <>
      <Section title={titleWithStatus(t('Identity'), 'name')}>
        <ChoiceCard>
          <View style={styles.identity}>
            <Pressable
              role="button"
              aria-label={t('Project appearance')}
              onPress={onPickAppearance}
              style={({ pressed }) => pressed && PRESSED_STYLE}
            >
              <ProjectGlyph icon={settings.coordinatorIcon} color={settings.coordinatorColor} size={46} />
            </Pressable>
            <AppTextInput
              value={settings.name}
              onChangeText={name => form.edit({ name })}
              maxLength={NAME_MAX}
              placeholder={t('Project name')}
              accessibilityLabel={t('Project name')}
              returnKeyType="done"
              style={styles.name}
            />
          </View>
        </ChoiceCard>
      </Section>
      <FormField
        label={t('Project goal')}
        title={titleWithStatus(t('Project goal'), 'goal')}
        value={settings.goal}
        onChangeText={goal => form.edit({ goal })}
        maxLength={MAX_HUB_GOAL_LENGTH}
        placeholder={t('Describe what this project is trying to accomplish…')}
        lines={4}
        prose
      />
      <ChoiceCard>
        <SwitchWithHint
          label={t('Auto-approve worker runs')}
          hint={t('Allow project workers to run edits and commands without manual approval.')}
          value={settings.runtimeMode === 'full-access'}
          onChange={on => form.editAndSave({ runtimeMode: on ? 'full-access' : 'approval-required' })}
        />
        <SwitchWithHint
          label={t('Continue after usage reset')}
          hint={t('Automatically resume coordinator runs when usage quota resets.')}
          value={settings.continueOnUsageLimitReset}
          onChange={continueOnUsageLimitReset => form.editAndSave({ continueOnUsageLimitReset })}
        />
      </ChoiceCard>
    </>
  )
}

interface SwitchWithHintProps {
  label: string
  hint: string
  value: boolean
  /**
   * Receives the new state of the switch, not a request to toggle, so callers can save the
   * argument as it is.
   */
  onChange: (on: boolean) => void
}

/**
 * `TitleAndHint` gets no `hintAccessibilityValue` here, because the row itself can't be pressed.
 * The switch carries the label and the hint for screen readers.
 */
function SwitchWithHint({ label, hint, value, onChange }: SwitchWithHintProps) {
  return (
    <View style={TWO_LINE_ROW_STYLE}>
      <TitleAndHint title={label} hint={hint} />
      <TarnSwitch
        accessibilityLabel={label}
        accessibilityHint={hint}
        value={value}
        onValueChange={onChange}
      />
    </View>
  )
}

/**
 * The name takes the width beside the glyph through `flex: 1`, and `sizes.touch` sets its minimum
 * height.
 */
const styles = StyleSheet.create({
  identity: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    padding: space.lg,
  },
  name: { flex: 1, minHeight: sizes.touch, outlineWidth: 0 },
})
