// Shows the active dialog. Up to two actions are side by side, and more than two are in a list.
import { Pressable, StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { markInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { UNSOLICITED_QUESTION_ANSWER_DELAY_MS } from '@/ui/consent/accidentalTapFilter'
import { FadingScrollView } from '@/ui/consent/FadingScrollView'
import { QUESTION_ANSWER_DELAY_MS, useCanAnswer } from '@/ui/consent/useCanAnswer'
import { haptics } from '@/ui/haptics'
import { IsInAppOpenedDialogContext } from '@/ui/navigation/navigateIfStillOnPage'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { AppText } from '@/ui/text/AppText'
import {
  type Palette,
  panelBoxStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import {
  type Dialog,
  type DialogAction,
  type DialogButtonTone,
  dismissActiveDialog,
  isOpenedByApp,
  resolveDialogAction,
  useActiveDialog,
} from './dialogQueue'

/**
 * Renders nothing while no dialog is active. The key gives each dialog a sheet of its own: without
 * it, a second dialog with the same text would inherit a wait that is already over, and its
 * buttons would react at once.
 */
export function ConfirmSheetHost() {
  const dialog = useActiveDialog()
  return (
    dialog && (
      <IsInAppOpenedDialogContext value={isOpenedByApp(dialog)}>
        <ConfirmSheet key={dialog.id} dialog={dialog} />
      </IsInAppOpenedDialogContext>
    )
  )
}

/**
 * The marked title and message are used twice: on screen and, joined by a line break, as the text
 * whose visibility is timed. Both uses must stay the same, because the wait only means something
 * for the text that the user can actually read.
 */
function ConfirmSheet({ dialog }: { dialog: Dialog }) {
  const { id, actions, question } = dialog
  const styles = useStyles()
  const { bottom } = useSafeAreaInsets()
  const title = markInvisibleCharacters(dialog.title)
  const message = dialog.message && markInvisibleCharacters(dialog.message)
  // Gives haptic feedback first and then settles the dialog. The id ties the choice to the dialog
  // that this sheet was rendered for. Closing the sheet takes another path, `dismissActiveDialog`,
  // which gets the same id and no action.
  const onChoose = (action: DialogAction) => {
    if (action.tone === 'destructive') haptics.warning()
    else haptics.selection()
    resolveDialogAction(id, action)
  }
  // The bottom margin is reduced by the safe area inset, so margin and inset together are at least
  // `space.xl`, and the margin alone is never below `space.md`. With an inset of 0, it is the
  // larger of the two.
  return (
    <BottomSheet
      open
      onClose={() => dismissActiveDialog(id)}
      label={title}
      maxHeight="72%"
      testID="confirm-bottom-sheet"
    >
      <View style={[styles.content, { marginBottom: Math.max(space.xl, bottom + space.md) - bottom }]}>
        <AppText variant="heading" tone="ink" accessibilityRole="header">
          {title}
        </AppText>
        {message ? (
          <FadingScrollView background="sheet" scrollProps={SCROLL_PROPS} style={{ maxHeight: 220 }}>
            <AppText tone="inkSecondary">{message}</AppText>
          </FadingScrollView>
        ) : null}
        <DelayedActions
          actions={actions}
          onChoose={onChoose}
          questionText={`${title}\n${message}`}
          answerDelayMs={
            question?.isUnsolicited ? UNSOLICITED_QUESTION_ANSWER_DELAY_MS : QUESTION_ANSWER_DELAY_MS
          }
        />
      </View>
    </BottomSheet>
  )
}

/**
 * Defined outside the component, so every render passes the same object.
 */
const SCROLL_PROPS = { bounces: false, showsVerticalScrollIndicator: false } as const

/**
 * Holds palette keys instead of colours, so that `ActionRow` can look them up in the current
 * theme. A destructive button, for example, gets `colors.danger` as its fill and `onColor` text.
 * Here, `cancel` and `default` look the same.
 */
const BUTTON_COLORS: Record<DialogButtonTone, { fill: keyof Palette; text: keyof Palette }> = {
  primary: { fill: 'ink', text: 'paper' },
  destructive: { fill: 'danger', text: 'onColor' },
  cancel: { fill: 'fillSecondary', text: 'ink' },
  default: { fill: 'fillSecondary', text: 'ink' },
}

/** Opacity of the buttons until they can be pressed. */
const DISABLED_OPACITY = 0.5

/**
 * Rows in a list have no fill of their own, so the text colour alone carries the tone. Unlike in
 * the row of buttons, `cancel` differs from `default` here.
 */
const LIST_TONES: Record<DialogButtonTone, keyof Palette> = {
  primary: 'ink',
  destructive: 'danger',
  cancel: 'inkSecondary',
  default: 'ink',
}

interface ActionsProps {
  actions: readonly DialogAction[]
  onChoose: (action: DialogAction) => void
  /** True while the buttons don't react yet, because the question has only just appeared. */
  isDisabled: boolean
}

/**
 * `isDisabled` is left out because `DelayedActions` works it out itself, so a caller can't switch
 * the buttons on early.
 */
interface DelayedActionsProps extends Omit<ActionsProps, 'isDisabled'> {
  /** The text that the user reads before choosing an action. */
  questionText: string
  /**
   * The shortest wait in milliseconds. Touches during the wait start it again.
   */
  answerDelayMs: number
}

/**
 * Holds the waiting state apart from `ConfirmSheet`, so the end of the wait renders only the
 * buttons again.
 */
function DelayedActions({ questionText, answerDelayMs, ...actionsProps }: DelayedActionsProps) {
  // True on the first render, since no text has been seen yet. With a delay of 600 ms and a touch
  // reported at 400 ms, the buttons react after 1000 ms at the earliest. If a finger is still down
  // when the time is up, they stay disabled until another touch event restarts the wait.
  const isDisabled = !useCanAnswer(questionText, answerDelayMs)
  return actionsProps.actions.length > 2 ? (
    <ActionList {...actionsProps} isDisabled={isDisabled} />
  ) : (
    <ActionRow {...actionsProps} isDisabled={isDisabled} />
  )
}

/**
 * What both layouts share, so that a button behaves the same in either. The index only serves the
 * `testID`: the first action is `confirm-action-0`.
 */
const buttonProps = (action: DialogAction, index: number, { onChoose, isDisabled }: ActionsProps) => ({
  testID: `confirm-action-${index}`,
  accessibilityRole: 'button' as const,
  accessibilityLabel: action.label,
  disabled: isDisabled,
  // Passes the whole action, because its tone decides the haptics. `Pressable` doesn't call this
  // while it is disabled.
  onPress: () => onChoose(action),
})

/**
 * The buttons share the width equally, so a long label is cut to one line, while the accessibility
 * label stays complete. The disabled opacity is checked before the pressed one and therefore wins.
 */
function ActionRow(props: ActionsProps) {
  const styles = useStyles()
  const colors = useColors()
  return (
    <View style={styles.buttons}>
      {props.actions.map((action, index) => (
        <Pressable
          {...buttonProps(action, index, props)}
          // biome-ignore lint/suspicious/noArrayIndexKey: the actions of a dialog never change
          key={index}
          style={({ pressed }) => [
            styles.button,
            {
              backgroundColor: colors[BUTTON_COLORS[action.tone].fill],
              opacity: props.isDisabled ? DISABLED_OPACITY : pressed ? 0.78 : 1,
            },
          ]}
        >
          <AppText variant="uiMedium" tone={BUTTON_COLORS[action.tone].text} numberOfLines={1}>
            {action.label}
          </AppText>
        </Pressable>
      ))}
    </View>
  )
}

/**
 * Each action has the full width, so labels may wrap and the row grows from its minimum height.
 * The divider is a top border from the second row on: three actions have two dividers.
 */
function ActionList(props: ActionsProps) {
  const styles = useStyles()
  const colors = useColors()
  return (
    <View style={styles.card}>
      {props.actions.map((action, index) => (
        <Pressable
          {...buttonProps(action, index, props)}
          // biome-ignore lint/suspicious/noArrayIndexKey: the actions of a dialog never change
          key={index}
          android_ripple={{ color: colors.fillHover }}
          style={({ pressed }) => [
            styles.row,
            index > 0 && styles.divided,
            pressed && { backgroundColor: colors.fillHover },
            props.isDisabled && { opacity: DISABLED_OPACITY },
          ]}
        >
          <AppText variant="uiMedium" tone={LIST_TONES[action.tone]}>
            {action.label}
          </AppText>
        </Pressable>
      ))}
    </View>
  )
}

/**
 * `flexShrink` lets the content give way when the sheet reaches its maximum height.
 */
const useStyles = themedStyles(colors => ({
  content: { paddingHorizontal: space.xl, paddingTop: space.md, gap: space.lg, flexShrink: 1 },
  buttons: { flexDirection: 'row', gap: space.md },
  button: {
    flex: 1,
    minHeight: sizes.touch + 4,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: space.lg,
    borderRadius: radii.control,
    ...RADIUS_CURVE,
  },
  card: { overflow: 'hidden', ...panelBoxStyle(colors), borderWidth: StyleSheet.hairlineWidth },
  row: { minHeight: sizes.row, alignItems: 'center', justifyContent: 'center', paddingHorizontal: space.lg },
  divided: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.hairline },
}))
