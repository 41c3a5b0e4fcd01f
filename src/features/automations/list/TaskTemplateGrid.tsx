// Templates for scheduled tasks, in two columns.
import { Pressable, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { combineAccessibilityValues, useAccessibilityValue } from '@/ui/accessibilityValue'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { Skeleton, SkeletonCard } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import {
  centeredSquareStyle,
  panelBoxStyle,
  RADIUS_CURVE,
  radii,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { SCHEDULED_TASK_TEMPLATES, type TaskTemplate } from '../templates'

/**
 * Lays out the task templates as cards that wrap into two columns, and reports the chosen template
 * to the caller. The templates come from a fixed list, so the grid has no loading or empty state
 * of its own. The skeleton further down uses the same grid style and card width, so that the
 * columns stay in place when real cards replace it.
 */
export function TaskTemplateGrid({ onChoose }: { onChoose: (template: TaskTemplate) => void }) {
  return (
    <View style={useStyles().grid}>
      {SCHEDULED_TASK_TEMPLATES.map(template => (
        <TemplateCard key={template.id} template={template} onPress={() => onChoose(template)} />
      ))}
    </View>
  )
}

/**
 * One template as a single button. The template's texts are keys that go through t here, so the
 * list itself stays independent of the language. Title and summary are cut after two lines each.
 */
function TemplateCard({ template, onPress }: { template: TaskTemplate; onPress: () => void }) {
  const styles = useStyles()
  const t = useT()
  const { ink, muted } = useColors()
  const title = t(template.title)
  // Summary and schedule are separate values, combined on the button, because its label is just
  // the title.
  const summaryAccessibility = useAccessibilityValue(t(template.summary))
  const scheduleAccessibility = useAccessibilityValue(t(template.scheduleMeta))
  return (
    <Pressable
      role="button"
      aria-label={title}
      {...combineAccessibilityValues(t, summaryAccessibility, scheduleAccessibility)}
      onPress={onPress}
      style={({ pressed }) => [styles.card, pressed && PRESSED_STYLE]}
    >
      <View style={styles.icon}>
        <Icon name={template.icon} size={18} color={ink} />
      </View>
      <AppText variant="uiMedium" tone="ink" numberOfLines={2}>
        {title}
      </AppText>
      <AppText {...summaryAccessibility.valueProps} variant="secondary" tone="inkSecondary" numberOfLines={2}>
        {t(template.summary)}
      </AppText>
      <View style={styles.when}>
        <Icon name="clock" size={12} color={muted} />
        <AppText
          {...scheduleAccessibility.valueProps}
          variant="caption"
          tone="inkSecondary"
          numberOfLines={2}
          style={styles.meta}
        >
          {t(template.scheduleMeta)}
        </AppText>
      </View>
    </Pressable>
  )
}

/** Shown while the computer's tasks are loading. */
export function AutomationsLoadingSkeleton() {
  // Four placeholders fill two rows of the grid. The keys are arbitrary but fixed, which is enough
  // for a list that never changes its order.
  const styles = useStyles()
  return (
    <View style={styles.grid}>
      {['a', 'b', 'c', 'd'].map(key => (
        <SkeletonCard key={key} style={styles.waiting}>
          <Skeleton width={32} height={32} />
          <Skeleton width="72%" height={14} />
          <Skeleton width="92%" height={12} />
          <Skeleton width="48%" height={10} />
        </SkeletonCard>
      ))}
    </View>
  )
}

/**
 * Two cards take 97% of the width, and the remaining 3% becomes the gap between them through
 * space-between. A third card would need 145.5%, so it wraps to the next row.
 */
const CARD_WIDTH = '48.5%'

/**
 * The automatic top margin of the schedule line pushes it to the bottom of its card, so the
 * schedules of two neighbours line up even if one summary is shorter. The border width comes after
 * the spread panel style so that the hairline wins.
 */
const useStyles = themedStyles(colors => ({
  grid: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', rowGap: space.lg },
  card: {
    width: CARD_WIDTH,
    gap: space.xs,
    padding: space.lg + 2,
    ...panelBoxStyle(colors, radii.cardGroup),
    borderWidth: StyleSheet.hairlineWidth,
  },
  icon: {
    ...centeredSquareStyle(32),
    marginBottom: space.xs,
    borderRadius: radii.row,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
  when: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    marginTop: 'auto',
    paddingTop: space.xs,
  },
  meta: { flexShrink: 1 },
  waiting: { width: CARD_WIDTH, gap: space.md },
}))
