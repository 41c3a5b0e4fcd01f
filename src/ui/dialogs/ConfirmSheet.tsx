// Shows the active dialog: up to two actions side by side, more of them as a list.
import { Pressable, StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { visibleText } from '@/i18n/visibleText'
import { Readable } from '@/ui/consent/Readable'
import { UNASKED_STILL_MS } from '@/ui/consent/touches'
import { STILL_MS, useStoodStill } from '@/ui/consent/useStoodStill'
import { haptics } from '@/ui/haptics'
import { CameByItself } from '@/ui/navigation/fromHere'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { AppText } from '@/ui/text/AppText'
import {
  type Palette,
  panel,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import {
  cameByItself,
  type Dialog,
  type DialogAction,
  type DialogTone,
  dismissActiveDialog,
  resolveDialogAction,
  useActiveDialog,
} from './dialogQueue'

export function ConfirmSheetHost() {
  const dialog = useActiveDialog()
  return (
    dialog && (
      <CameByItself value={cameByItself(dialog)}>
        <ConfirmSheet key={dialog.id} dialog={dialog} />
      </CameByItself>
    )
  )
}

function ConfirmSheet({ dialog }: { dialog: Dialog }) {
  const { id, actions, question } = dialog
  const styles = useStyles()
  const { bottom } = useSafeAreaInsets()
  const title = visibleText(dialog.title)
  const message = dialog.message && visibleText(dialog.message)
  const choose = (action: DialogAction) => {
    if (action.tone === 'destructive') haptics.warning()
    else haptics.selection()
    resolveDialogAction(id, action)
  }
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
          <Readable ground="sheet" scrolling={SCROLLING} style={{ maxHeight: 220 }}>
            <AppText tone="inkSecondary">{message}</AppText>
          </Readable>
        ) : null}
        <Actions
          actions={actions}
          choose={choose}
          asked={`${title}\n${message}`}
          stillMs={question?.unasked ? UNASKED_STILL_MS : STILL_MS}
        />
      </View>
    </BottomSheet>
  )
}

const SCROLLING = { bounces: false, showsVerticalScrollIndicator: false } as const

const LOOKS: Record<DialogTone, { fill: keyof Palette; text: keyof Palette }> = {
  primary: { fill: 'ink', text: 'paper' },
  destructive: { fill: 'danger', text: 'onColor' },
  cancel: { fill: 'fillSecondary', text: 'ink' },
  default: { fill: 'fillSecondary', text: 'ink' },
}

/** Pale until it answers. */
const EARLY = 0.5

const LIST_TONES: Record<DialogTone, keyof Palette> = {
  primary: 'ink',
  destructive: 'danger',
  cancel: 'inkSecondary',
  default: 'ink',
}

interface ActionsProps {
  actions: readonly DialogAction[]
  choose: (action: DialogAction) => void
  /** The question has only just come. */
  isEarly: boolean
}

interface AskedActionsProps extends Omit<ActionsProps, 'isEarly'> {
  /** What the user reads before choosing. */
  asked: string
  stillMs: number
}

function Actions({ asked, stillMs, ...shown }: AskedActionsProps) {
  const isEarly = !useStoodStill(asked, stillMs)
  return shown.actions.length > 2 ? (
    <ActionList {...shown} isEarly={isEarly} />
  ) : (
    <ActionRow {...shown} isEarly={isEarly} />
  )
}

const buttonOf = (action: DialogAction, index: number, { choose, isEarly }: ActionsProps) => ({
  testID: `confirm-action-${index}`,
  accessibilityRole: 'button' as const,
  accessibilityLabel: action.label,
  disabled: isEarly,
  onPress: () => choose(action),
})

function ActionRow(props: ActionsProps) {
  const styles = useStyles()
  const colors = useColors()
  return (
    <View style={styles.buttons}>
      {props.actions.map((action, index) => (
        <Pressable
          {...buttonOf(action, index, props)}
          // biome-ignore lint/suspicious/noArrayIndexKey: the actions of a dialog never change
          key={index}
          style={({ pressed }) => [
            styles.button,
            {
              backgroundColor: colors[LOOKS[action.tone].fill],
              opacity: props.isEarly ? EARLY : pressed ? 0.78 : 1,
            },
          ]}
        >
          <AppText variant="uiMedium" tone={LOOKS[action.tone].text} numberOfLines={1}>
            {action.label}
          </AppText>
        </Pressable>
      ))}
    </View>
  )
}

function ActionList(props: ActionsProps) {
  const styles = useStyles()
  const colors = useColors()
  return (
    <View style={styles.card}>
      {props.actions.map((action, index) => (
        <Pressable
          {...buttonOf(action, index, props)}
          // biome-ignore lint/suspicious/noArrayIndexKey: the actions of a dialog never change
          key={index}
          android_ripple={{ color: colors.fillHover }}
          style={({ pressed }) => [
            styles.row,
            index > 0 && styles.divided,
            pressed && { backgroundColor: colors.fillHover },
            props.isEarly && { opacity: EARLY },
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
  card: { overflow: 'hidden', ...panel(colors), borderWidth: StyleSheet.hairlineWidth },
  row: { minHeight: sizes.row, alignItems: 'center', justifyContent: 'center', paddingHorizontal: space.lg },
  divided: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.hairline },
}))
