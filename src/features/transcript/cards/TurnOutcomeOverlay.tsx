// Shown below a turn that was stopped or has failed. Explains what went wrong, and offers to continue or retry. In
// spite of its name, it doesn't cover anything.
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import type { ConversationNoticeItem } from '@/tarn/conversation/conversationTypes'
import { retryLabel } from '@/tarn/words/turnStatusTexts'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, withAlpha } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import type { ShowErrorDetails } from '../transcriptContexts'
import { useTrackCurrentChatTitle } from '../useTrackCurrentChatTitle'

/**
 * Passed on to `onRetry` unchanged. Nothing here acts on the difference between the two modes.
 */
type RetryMode = 'resend' | 'continue'

export interface StoppedOverlay {
  turnId: string | null
  retry?: RetryMode
}

export interface ErrorOverlay {
  sentence: string
  /**
   * The computer's id of the turn, for retrying it. Absent if the turn has an error message but no `TurnOutcomeItem`,
   * which contains the id.
   */
  turnId?: string | null
  /**
   * Without it, the card shows only the sentence, and `retryLabel` is unused although it is
   * required.
   */
  retry?: RetryMode
  retryLabel: string
  /** The details of the error, which open when the user presses `sentence`. */
  notice?: ConversationNoticeItem
}

/**
 * The variants are told apart by whether the key `stopped` exists, not by its value. An error
 * overlay must therefore not carry that key, even as undefined.
 */
export type TurnOverlay = { stopped: StoppedOverlay } | { error: ErrorOverlay }

/**
 * The id is passed on without a check, so an implementation has to handle both null and undefined.
 */
export type RetryTurn = (turnId: string | null | undefined, mode: RetryMode) => Promise<void>

interface TurnOutcomeOverlayProps {
  overlay?: TurnOverlay
  onError: ShowErrorDetails
  /**
   * If it is absent, nothing can be retried: the bar of a stopped turn disappears completely,
   * while an error card stays and only loses its button.
   */
  onRetry?: RetryTurn
}

export function TurnOutcomeOverlay({ overlay, onError, onRetry }: TurnOutcomeOverlayProps) {
  if (!overlay) return null
  if ('stopped' in overlay) return <StoppedContinueBar stopped={overlay.stopped} onRetry={onRetry} />
  return <TurnErrorCard error={overlay.error} onInspect={onError} onRetry={onRetry} />
}

interface StoppedContinueBarProps {
  stopped: StoppedOverlay
  onRetry?: RetryTurn
}

export function StoppedContinueBar({ stopped, onRetry }: StoppedContinueBarProps) {
  // The bar contains nothing but the button, so without a retry it would be an empty row. After
  // this check `stopped.retry` is set, but TypeScript doesn't carry the check of a property into
  // the callback below. That is why the callback has a fallback to `continue`.
  if (!stopped.retry || !onRetry) return null
  return (
    <View
      testID="stopped-continue-bar"
      style={{ flexDirection: 'row', paddingHorizontal: sizes.screenPadding }}
    >
      <RetryButton
        label={retryLabel('stopped')}
        tall
        testID="stopped-continue-button"
        onRetry={() => onRetry(stopped.turnId, stopped.retry ?? 'continue')}
      />
    </View>
  )
}

interface TurnErrorCardProps {
  error: ErrorOverlay
  onInspect: ShowErrorDetails
  onRetry?: RetryTurn
}

export function TurnErrorCard({ error, onInspect, onRetry }: TurnErrorCardProps) {
  const t = useT()
  const styles = useStyles()
  // As constants, `retry` and `notice` keep their checked types inside the callbacks below, so no
  // fallback is needed there.
  const { sentence, turnId, retry, notice } = error
  // Created once and used in both branches below. The sentence thus looks the same and has the
  // same `testID`, whether or not it can be pressed.
  const sentenceText = (
    <AppText variant="secondary" testID="turn-error-sentence">
      {sentence}
    </AppText>
  )
  return (
    <View style={styles.row}>
      <View testID="turn-error-card" aria-live="polite" style={styles.card}>
        {notice ? (
          <Pressable
            testID="turn-error-inspect"
            role="button"
            aria-label={`${sentence} · ${t('Details')}`}
            hitSlop={space.sm}
            onPress={() => onInspect(notice)}
            style={({ pressed }) => [styles.sentence, pressed && styles.pressed]}
          >
            {sentenceText}
            <AppText variant="captionMedium" tone="inkSecondary">
              {t('Details')}
            </AppText>
          </Pressable>
        ) : (
          <View style={styles.sentence}>{sentenceText}</View>
        )}
        {retry && onRetry && (
          <RetryButton
            label={error.retryLabel}
            testID="turn-error-retry"
            onRetry={() => onRetry(turnId, retry)}
          />
        )}
      </View>
    </View>
  )
}

interface RetryButtonProps {
  label: string
  testID: string
  tall?: boolean
  onRetry: () => Promise<void>
}

/**
 * `onRetry` is taken out, and the remaining props go to `PillButton` as they are. A prop added to
 * `RetryButtonProps` is forwarded too, unless it is also taken out here.
 */
function RetryButton({ onRetry, ...button }: RetryButtonProps) {
  const t = useT()
  const { busy, run } = useOneAtATime({ trackTitle: useTrackCurrentChatTitle() })
  // The promise has to be returned. Without it, `run` would have nothing to wait for, and a failed
  // retry would not reach it.
  const retry = () => {
    haptics.send()
    return onRetry()
  }
  return <PillButton {...button} disabled={busy} onPress={() => void run(t('Couldn’t try again'), retry)} />
}

/**
 * The border and the background are the same danger colour at 28% and 8% opacity. `flex: 1` gives
 * the sentence all the width that the button leaves, so a long sentence wraps instead of pushing
 * the button out.
 */
const useStyles = themedStyles(({ danger }) => ({
  row: { paddingHorizontal: sizes.screenPadding },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    paddingVertical: space.md,
    paddingLeft: space.lg,
    paddingRight: space.md,
    borderWidth: 1,
    borderColor: withAlpha(danger, 0.28),
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: withAlpha(danger, 0.08),
  },
  sentence: { flex: 1, minHeight: 32, justifyContent: 'center' },
  pressed: { opacity: 0.72 },
}))
