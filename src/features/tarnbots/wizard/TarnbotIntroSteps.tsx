// The first three steps of the wizard, which explain what a Tarnbot is.
import { useEffect } from 'react'
import { View } from 'react-native'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useT } from '@/i18n'
import { DEFAULT_FACE, tarnbotInk } from '@/tarn/tarnbots/tarnbotAvatarsAndColors'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import {
  centeredCircleStyle,
  panelBoxStyle,
  radii,
  space,
  themedStyles,
  useColors,
  VIEWER_COLORS,
} from '@/ui/theme/theme'
import type { TarnbotDraft } from './tarnbotDraft'
import { TEAM_EXAMPLES, WORK_REVEAL_MS, WORK_ROWS } from './tarnbotWizardSteps'
import { WizardStepHeading } from './WizardStepHeading'

/**
 * Shows a sample message box with the face and color that the draft has at this moment, so a
 * restored draft appears with the user's own choice. `pointerEvents="none"` keeps the imitation
 * send button from reacting to touches.
 */
export function MeetTarnbotStep({ draft: { face, color } }: { draft: TarnbotDraft }) {
  const t = useT()
  const styles = useStyles()
  const { accent, panel } = useColors()
  return (
    <>
      <WizardStepHeading title={t('Meet your Tarn assistant')} />
      <View pointerEvents="none" style={[styles.card, styles.preview]}>
        <AppText tone="ink">{t('Help me sort out this week’s to-dos')}</AppText>
        <View style={styles.line}>
          <View style={styles.chip}>
            <TarnbotAvatar
              icon={face}
              color={tarnbotInk(face, color)}
              size={18}
              cutout={panel}
              dotStatus="none"
            />
            <AppText variant="secondary" tone="inkSecondary">
              {t('Your Tarn assistant')}
            </AppText>
          </View>
          <View style={[styles.send, { backgroundColor: accent }]}>
            <Icon name="send" size={18} color={VIEWER_COLORS.content} />
          </View>
        </View>
      </View>
    </>
  )
}

/**
 * The parent holds the count and passes it back in, so this step only drives the timing and draws
 * the result.
 */
interface TarnbotWorkExampleStepProps {
  revealedRowCount: number
  /** Called with the number of rows to show as done: first 0, then one more at a time until all are done. */
  onReveal: (revealed: number) => void
}

/**
 * Plays a short demonstration in which the rows are ticked off one after the other. Each tick goes
 * up through `onReveal` and comes back as `revealedRowCount`, which decides how the rows look.
 * `onReveal` has to be a stable function, or each tick would restart the sequence.
 */
export function TarnbotWorkExampleStep({ revealedRowCount, onReveal }: TarnbotWorkExampleStepProps) {
  const t = useT()
  const styles = useStyles()
  const { additions, caution, hairline } = useColors()
  // Counts in a local variable, because the interval is set up once and wouldn't see later values
  // of the prop. With four rows it reports 0 at once, then 1, 2, 3 and 4 at intervals of
  // `WORK_REVEAL_MS`, and stops itself after the 4.
  useEffect(() => {
    let revealedCount = 0
    // The parent keeps the last count after this step is gone. Without the reset, a user who comes
    // back would see all rows done right away and then jump back to one.
    onReveal(0)
    const timer = setInterval(() => {
      onReveal(++revealedCount)
      if (revealedCount >= WORK_ROWS.length) clearInterval(timer)
    }, WORK_REVEAL_MS)
    // Leaving the step halfway must stop the timer, or it would go on changing the parent's count
    // while another step is showing.
    return () => clearInterval(timer)
  }, [onReveal])
  return (
    <>
      <WizardStepHeading
        title={t('It works for you, and asks before what matters')}
        subtitle={t(
          'It researches, writes and follows up step by step, and checks with you before sending or deleting anything.',
        )}
      />
      <View style={styles.card}>
        {WORK_ROWS.map((text, index) => {
          // The count works as an exclusive limit: at 2, the rows with index 0 and 1 are done and
          // the row with index 2 is still open.
          const isDone = index < revealedRowCount
          // The last row stands for the moment when the assistant asks the user, so it gets a
          // raised hand and the caution color instead of a check mark. A new row of ordinary work
          // therefore has to go before it in `WORK_ROWS`.
          const asksUser = index === WORK_ROWS.length - 1
          // Visible only once the row is done. Until then, the mark is an empty circle with a
          // hairline border.
          const color = asksUser ? caution : additions
          return (
            <View key={text} style={[styles.workRow, index > 0 && styles.divided]}>
              <View
                style={[
                  styles.mark,
                  isDone ? { backgroundColor: color, borderColor: color } : { borderColor: hairline },
                ]}
              >
                {isDone && (
                  <Icon name={asksUser ? 'raisedHand' : 'check'} size={13} color={VIEWER_COLORS.content} />
                )}
              </View>
              <AppText tone={isDone ? 'ink' : 'inkSecondary'} style={{ flex: 1 }}>
                {t(text)}
              </AppText>
            </View>
          )
        })}
      </View>
    </>
  )
}

/**
 * Draws the same face for each example and varies only the color. The tone is also the React key,
 * so two entries of `TEAM_EXAMPLES` must not share one.
 */
export function TarnbotTeamExamplesStep() {
  const t = useT()
  const styles = useStyles()
  const { panel } = useColors()
  return (
    <>
      <WizardStepHeading
        title={t('Each assistant takes care of one thing')}
        subtitle={t(
          'You can have several, each with its own job, and bring them into one group chat to work together.',
        )}
      />
      <View style={styles.grid}>
        {TEAM_EXAMPLES.map(({ tone, job }) => (
          <View key={tone} style={[styles.card, styles.example]}>
            <TarnbotAvatar
              icon={DEFAULT_FACE}
              color={tarnbotInk(DEFAULT_FACE, tone)}
              size={28}
              cutout={panel}
              dotStatus="none"
            />
            <AppText variant="secondary" tone="ink">
              {t(job)}
            </AppText>
          </View>
        ))}
      </View>
    </>
  )
}

/**
 * `example` comes after `card` in the style array, so its `alignSelf` replaces the stretching of
 * the card. With a basis of 40%, two examples fit in a row and a third would need 120%, so it
 * wraps. `flexGrow` then fills the row, which makes a single example in the last row as wide as
 * the grid.
 */
const useStyles = themedStyles(colors => ({
  card: { alignSelf: 'stretch', ...panelBoxStyle(colors, radii.cardGroup) },
  preview: { padding: space.xl, gap: space.xl },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    paddingVertical: space.xs,
    paddingLeft: space.sm,
    paddingRight: space.lg,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  send: centeredCircleStyle(34),
  workRow: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: 52,
    paddingHorizontal: space.xl,
  },
  divided: { borderTopWidth: 1, borderTopColor: colors.hairline },
  mark: { ...centeredCircleStyle(22), borderWidth: 1.5 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: space.lg, alignSelf: 'stretch' },
  example: { alignSelf: 'auto', flexBasis: '40%', flexGrow: 1, gap: space.md, padding: space.xl },
}))
