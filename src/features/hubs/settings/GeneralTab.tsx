// What a hub is called, how it looks, what it is for, and what it may do by itself.
import { Pressable, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { Section } from '@/ui/choices/Section'
import { FormField } from '@/ui/forms/FormField'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { PRESSED } from '@/ui/pressed'
import { ProjectGlyph } from '@/ui/projects/ProjectGlyph'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { sizes, space } from '@/ui/theme/theme'
import { RowWords, TWO_LINE_ROW } from './RowWords'
import { type General, type GeneralSettings, GOAL_MAX } from './useGeneralForm'

/**
 * Draws the identity, goal and permission settings of a hub from `shown` and sends what the user
 * changes to `form`. Name and goal go to `form.type` on each change of the text, while the two
 * switches go to `form.choose`. The inputs are controlled, so a change becomes visible when the
 * parent passes it back in `shown`. Pressing the glyph calls `onLook`, which leaves the choice of
 * icon and color to the parent.
 */
const NAME_MAX = 160

/**
 * `shown` has to follow the changes sent to `form`. If it kept the old name, the text input would
 * fall back to that name while the user types.
 */
interface GeneralTabProps {
  shown: GeneralSettings
  form: General
  onLook: () => void
}

/**
 * The first switch turns a string into a boolean and back: just `'full-access'` counts as on.
 * Turning it off sends `{ runtimeMode: 'approval-required' }`.
 */
export function GeneralTab({ shown, form, onLook }: GeneralTabProps) {
  const t = useT()
  /** What was typed stays here when the sheet is closed, and must not pass for saved when it is opened again. */
  const titled = (title: string, field: keyof GeneralSettings) =>
    field in form.touched ? t('{title} · not saved yet', { title }) : title
  // `titled` tests whether the key is present in `form.touched`, not what its value is, so a name
  // cleared to an empty text can still be marked. The Identity title looks at `name` alone; a
  // touched icon or color doesn't mark it.
  return (
    <>
      <Section title={titled(t('Identity'), 'name')}>
        <ChoiceCard>
          <View style={styles.identity}>
            <Pressable
              role="button"
              aria-label={t('Project appearance')}
              onPress={onLook}
              style={({ pressed }) => pressed && PRESSED}
            >
              <ProjectGlyph icon={shown.coordinatorIcon} color={shown.coordinatorColor} size={46} />
            </Pressable>
            <AppTextInput
              value={shown.name}
              onChangeText={name => form.type({ name })}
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
        title={titled(t('Project goal'), 'goal')}
        value={shown.goal}
        onChangeText={goal => form.type({ goal })}
        maxLength={GOAL_MAX}
        placeholder={t('Describe what this project is trying to accomplish…')}
        lines={4}
        prose
      />
      <ChoiceCard>
        <HintedSwitch
          label={t('Auto-approve worker runs')}
          hint={t('Allow project workers to run edits and commands without manual approval.')}
          value={shown.runtimeMode === 'full-access'}
          onChange={on => form.choose({ runtimeMode: on ? 'full-access' : 'approval-required' })}
        />
        <HintedSwitch
          label={t('Continue after usage reset')}
          hint={t('Automatically resume coordinator runs when usage quota resets.')}
          value={shown.continueOnUsageLimitReset}
          onChange={continueOnUsageLimitReset => form.choose({ continueOnUsageLimitReset })}
        />
      </ChoiceCard>
    </>
  )
}

interface HintedSwitchProps {
  label: string
  hint: string
  value: boolean
  onChange: (on: boolean) => void
}

/**
 * Label and hint are passed on twice: as visible words, and to the switch itself, so that a screen
 * reader that lands on the switch can say what it is for.
 */
function HintedSwitch({ label, hint, value, onChange }: HintedSwitchProps) {
  return (
    <View style={TWO_LINE_ROW}>
      <RowWords title={label} hint={hint} />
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
 * `flex: 1` gives the name the width that the glyph leaves over, and `minHeight` keeps it tall
 * enough to touch.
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
