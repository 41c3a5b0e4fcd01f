// Editor for a schedule as a cron expression, with presets and a preview of the next runs.
import { CRON_MAX_LENGTH, foldCron, readCron } from '@tarn/shared/automations/cron'
import { View } from 'react-native'
import { getLanguage, useLanguage, useT } from '@/i18n'
import { memoizePerObject } from '@/tarn/memoizePerObject'
import { CRON_PRESETS, cronPreview, cronRunWords, cronWords } from '@/tarn/words/cronScheduleTexts'
import { Chip } from '@/ui/choices/Chip'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { MONO_FONT } from '@/ui/text/fonts'
import { useDeferredTextInput } from '@/ui/text/useDeferredTextInput'
import { panelBoxStyle, radii, sizes, space, tabularNums, themedStyles } from '@/ui/theme/theme'

/**
 * Edits a cron expression as plain text and passes it to the parent through `onChange`. Typed text
 * goes through `useDeferredTextInput`, which can hold it back until `onBlur` reports it. The
 * presets and the preview don't read the input: they work from the `value` that the parent passes
 * back. A tap on a preset takes the same way through the parent.
 */
interface CronEditorProps {
  /** The expression as the user typed it. */
  value: string
  /**
   * Used both to find the next runs and to word them, so the times shown belong to the schedule's
   * zone and not to the device's.
   */
  timezone: string
  /**
   * The text isn't checked before this call, so the parent also receives unfinished expressions.
   * The preview is where a problem is shown.
   */
  onChange: (text: string) => void
}

export function CronEditor({ value, timezone, onChange }: CronEditorProps) {
  const t = useT()
  const styles = useStyles()
  // `text` is what the input shows, `value` is what the form holds. They can differ while typed
  // text is waiting to be reported.
  const { text, setText, onBlur } = useDeferredTextInput(value, onChange)
  return (
    <View style={styles.editor}>
      <View style={styles.card}>
        <AppTextInput
          value={text}
          onChangeText={setText}
          onBlur={onBlur}
          maxLength={CRON_MAX_LENGTH}
          placeholder="0 9 * * 1-5"
          accessibilityLabel={t('Schedule (cron)')}
          keyboardType="numbers-and-punctuation"
          autoCapitalize="none"
          autoCorrect={false}
          spellCheck={false}
          returnKeyType="done"
          style={styles.text}
        />
        <AppText variant="caption" tone="faint" style={styles.legend}>
          {t('minute  hour  day  month  weekday')}
        </AppText>
      </View>
      <CronPresets
        chosen={foldCron(value)}
        onChange={preset => {
          // Report the typed text first, because it would otherwise replace the preset.
          onBlur()
          // The last call wins: with "0 7" typed but not yet reported, the parent receives "0 7"
          // first and then the preset, which stays.
          onChange(preset)
        }}
      />
      <SchedulePreview text={value} timezone={timezone} />
    </View>
  )
}

/**
 * `chosen` is compared with the presets character by character. The caller folds the expression
 * first, and a chip is selected only if the folded text is identical to its preset.
 */
function CronPresets({ chosen, onChange }: { chosen: string; onChange: (text: string) => void }) {
  const styles = useStyles()
  // Called only for its subscription: the labels below read the language through `getLanguage`,
  // which doesn't make a component render again.
  useLanguage()
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="always"
      style={styles.presets}
      contentContainerStyle={styles.presetRow}
    >
      {labelPresets(CRON_PRESETS).map(({ preset, label }) => (
        <Chip key={preset} label={label} selected={chosen === preset} onPress={() => onChange(preset)} />
      ))}
    </ScrollView>
  )
}

/** Cached, because the presets are rendered again with every keystroke. */
const labelPresets = memoizePerObject(
  (presets: typeof CRON_PRESETS) =>
    presets.map(preset => {
      const parsed = readCron(preset)
      // A preset that can't be parsed is labeled with its expression, so the chip can still be
      // read and tapped.
      return { preset, label: parsed.ok ? cronWords(parsed.cron) : preset }
    }),
  getLanguage,
)

/**
 * The polite live region lets a screen reader finish what it is saying before it announces the new
 * words or the problem.
 */
function SchedulePreview({ text, timezone }: { text: string; timezone: string }) {
  const t = useT()
  const styles = useStyles()
  // One call returns all three parts, so they describe the same text and timezone. Each run also
  // serves as a React key and must therefore occur only once.
  const { words, problem, runs } = cronPreview(text, timezone)
  return (
    <View style={styles.preview} aria-live="polite">
      {words ? <AppText tone="content">{words}</AppText> : null}
      {problem && (
        <AppText variant="secondary" tone="caution">
          {problem}
        </AppText>
      )}
      {runs.length > 0 && (
        <View style={styles.runs}>
          <AppText variant="captionMedium" tone="inkSecondary">
            {t('Next runs ({zone})', { zone: timezone })}
          </AppText>
          <LazyRows>
            {runs.map(run => (
              <AppText key={run} variant="secondary" tone="inkSecondary" style={tabularNums}>
                {cronRunWords(run, timezone)}
              </AppText>
            ))}
          </LazyRows>
        </View>
      )}
    </View>
  )
}

/**
 * The negative margin of `presets` and the equal padding of `presetRow` cancel out: the first chip
 * starts in line with the column, while the chips can scroll past it. `flexGrow: 0` keeps the
 * scroll view from taking up spare height.
 */
const useStyles = themedStyles(colors => ({
  editor: { gap: space.lg },
  card: { paddingHorizontal: space.xl, paddingBottom: space.lg, ...panelBoxStyle(colors, radii.cardGroup) },
  text: {
    height: sizes.row,
    fontFamily: MONO_FONT,
    fontSize: 17,
    // No outline on focus: the card is the field's frame.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  legend: { fontFamily: MONO_FONT },
  // The chips scroll to the edges of the page, beyond the column.
  presets: { marginHorizontal: -space.xl, flexGrow: 0 },
  presetRow: { gap: space.md, paddingHorizontal: space.xl },
  preview: { gap: space.sm, marginHorizontal: space.xl },
  runs: { gap: space.xxs, marginTop: space.xs },
}))
