// Asks the user to approve what an agent wants to run, change or read. One tap shows all details.
import { type ReactNode, use, useState } from 'react'
import { Pressable, View } from 'react-native'
import { ComposerFocus } from '@/features/composer/api/ComposerSeamsProvider'
import { useLanguage, useT } from '@/i18n'
import type { QuestionPrompt } from '@/tarn/conversation/conversationTypes'
import { type ApprovalMessageKey, approvalMessage } from '@/tarn/words/approvalCardTexts'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { BottomSheet, type SheetDetents } from '@/ui/sheets/BottomSheet'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { VerbatimText } from '@/ui/text/Text'
import { useTruncatedText } from '@/ui/text/useTruncatedText'
import { RADIUS_CURVE, radii, space, themedStyles, useColors } from '@/ui/theme/theme'
import {
  type Approval,
  type ApprovalDecision,
  approvalReasonUnlessRepeated,
  approvalReply,
} from './approvalRequest'
import { QuestionCardFrame, QuestionCardHeading } from './QuestionCardFrame'
import type { QuestionCardLayout } from './useQuestionCardLayout'
import { type SentState, useSubmitAnswer } from './useSubmitAnswer'

interface ApprovalCardProps {
  conversationId: string
  prompt: QuestionPrompt
  approval: Approval
  sentState: SentState
  layout: QuestionCardLayout
  /**
   * Stands above everything in the stacked layout, and above the buttons in the side-by-side one.
   */
  stepper?: ReactNode
}

/**
 * Returns a lookup that is bound to the current language, so that callers pass only a key.
 */
function useApprovalText() {
  const language = useLanguage()
  return (key: ApprovalMessageKey) => approvalMessage(language, key)
}

/**
 * Shows the request and sends one of three decisions. All buttons go through `sendDecision`, which
 * keeps the activity indicator on the button that was pressed.
 */
export function ApprovalCard(props: ApprovalCardProps) {
  const { conversationId, prompt, approval, sentState, stepper } = props
  const { isSideBySide, targetSize } = props.layout
  const t = useT()
  const approvalText = useApprovalText()
  const styles = useStyles()
  // Without a function from this context there is no composer to move to, and the button for
  // telling Tarn what to do instead is left out.
  const focusComposer = use(ComposerFocus)
  // The approval is passed as text, so equal contents give an equal value even if the object is a
  // new one on each render.
  const { isSent, isLocked, answer } = useSubmitAnswer(
    conversationId,
    prompt,
    JSON.stringify(approval),
    sentState,
  )
  /** The button that was pressed. It shows an activity indicator while the answer is being sent. */
  const [pressedButton, setPressedButton] = useState<ApprovalDecision | 'instead' | null>(null)
  const { identity, allowLabel, denyLabel, scopedLabel } = approval
  // An empty title gets a general one. The details sheet uses the same title, but the icon is
  // chosen from the original.
  const title = approval.title || approvalText('composer.mcpToolCallApproval.genericTitle')
  // Null if there is no reason to show. The hook below runs in any case and needs a string, so it
  // gets an empty one then.
  const reason = approvalReasonUnlessRepeated(approval)
  // The agent wrote this text. Shorten it, so that a long reason can't push the request itself off the card.
  const shortenedReason = useTruncatedText(reason ?? '', MAX_REASON_LINES, false)
  // Notes the button before sending, so that the indicator appears in the right place. `button`
  // differs from `decision` only for "instead", which sends a plain decline. The result is
  // returned because that button waits for it.
  const sendDecision = (decision: ApprovalDecision, button: typeof pressedButton = decision) => {
    setPressedButton(button)
    return answer(approvalReply(decision))
  }
  // The lock applies to all buttons, the indicator to one. After "instead" was pressed, the deny
  // button is disabled but not busy, although both send the same decision. After a remount
  // `pressedButton` is null, so no button is busy even if the answer was sent.
  const buttonState = (button: typeof pressedButton) => ({
    busy: isSent && pressedButton === button,
    disabled: isLocked,
  })
  // In the side-by-side layout, the request and the buttons each take half the width. The title
  // then gets 2 lines instead of 4.
  return (
    <QuestionCardFrame>
      {!isSideBySide && stepper}
      <View style={isSideBySide ? styles.beside : styles.below}>
        <View style={[styles.asked, isSideBySide && styles.half]}>
          <QuestionCardHeading
            icon={approvalIcon(approval)}
            identity={identity}
            title={title}
            titleLines={isSideBySide ? 2 : 4}
          />
          <ApprovalTarget
            approval={approval}
            rows={targetSize.rows}
            title={title}
            reason={reason}
            isReasonCut={shortenedReason.isTruncated}
          />
          {reason && (
            <AppText variant="secondary" tone="inkSecondary" {...shortenedReason.textProps}>
              {shortenedReason.renderedText}
            </AppText>
          )}
        </View>
        <View style={[styles.choices, isSideBySide && styles.half]}>
          {isSideBySide && stepper}
          <View style={styles.decisions}>
            <View style={styles.decision}>
              <PillButton
                label={denyLabel || approvalText('approvalRequestCard.deny')}
                tall
                {...buttonState('decline')}
                onPress={() => void sendDecision('decline')}
              />
            </View>
            <View style={styles.decision}>
              <PillButton
                variant="strong"
                label={allowLabel || approvalText('approvalRequestCard.allowOnce')}
                tall
                {...buttonState('accept')}
                onPress={() => void sendDecision('accept')}
              />
            </View>
          </View>
          <View style={styles.others}>
            {approval.canAllowForChat && (
              <PillButton
                variant="link"
                label={scopedLabel || approvalText('approvalRequestCard.allowConversation')}
                {...buttonState('acceptForSession')}
                onPress={() => void sendDecision('acceptForSession')}
              />
            )}
            {focusComposer && (
              <PillButton
                variant="link"
                label={t('Tell Tarn what to do instead')}
                {...buttonState('instead')}
                onPress={async () => {
                  // Moves to the composer only if the decline went through. Otherwise the focus
                  // stays where it is, and the request can still be answered.
                  if (await sendDecision('decline', 'instead')) focusComposer()
                }}
              />
            )}
          </View>
        </View>
      </View>
    </QuestionCardFrame>
  )
}

/**
 * A reason that needs more lines than this also brings up the details button, even if the request
 * itself fits.
 */
const MAX_REASON_LINES = 2

/**
 * A command always gets the terminal icon. Otherwise the title decides, in English or Chinese and
 * in upper or lower case: "Write notes" gives "edit", "Open page" gives "shield". An empty title
 * gives "shield" too.
 */
function approvalIcon({ command, title }: Approval): IconName {
  if (command) return 'terminal'
  return /edit|write|patch|file|编辑|文件/i.test(title) ? 'edit' : 'shield'
}

/**
 * Additional rows for a text, beyond the number estimated from its length. Lines wrap between words, so a text can need
 * more rows than expected.
 */
const EXTRA_ROWS = 2

/**
 * Takes over the sheet's props except `open` and `onClose`, because `ApprovalTarget` keeps that
 * state itself.
 */
interface ApprovalTargetProps extends Omit<ApprovalDetailsSheetProps, 'open' | 'onClose'> {
  /**
   * The estimated number of rows. The text may use `EXTRA_ROWS` more before it is cut.
   */
  rows: number
  isReasonCut: boolean
}

/** The part of the request that fits on the card, with a button that shows the rest. */
function ApprovalTarget({ approval, rows, title, reason, isReasonCut }: ApprovalTargetProps) {
  const t = useT()
  const approvalText = useApprovalText()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const [open, setOpen] = useState(false)
  const { target, command, detail, moreLines, moreCharacters } = approval
  // Also check whether the rendered text was cut, because some characters are wider than expected.
  const { isTruncated, textProps } = useTruncatedText(target, rows + EXTRA_ROWS, false)
  // True if anything is missing from the card: the text was cut on screen, the request was already
  // cut, the details say more than the target, or the reason was shortened. If target and detail
  // are both `ls` and nothing is cut, there is no button.
  const hasDetails = isTruncated || approval.isCut || (detail !== '' && detail !== target) || isReasonCut
  // After the button's label comes at most one hint. A cut text is mentioned first, then the
  // number of lines, then the number of characters. With 3 more lines and 40 more characters it
  // says "3 more lines"; with 0 and 40 it says "40 more characters"; with 0 and 0 it adds nothing.
  return (
    <View style={command ? styles.code : styles.plain}>
      {target !== '' && (
        <AppText
          variant={command ? 'code' : 'ui'}
          style={command && { fontFamily: MONO_FONT }}
          {...textProps}
        >
          <VerbatimText>{target}</VerbatimText>
        </AppText>
      )}
      {hasDetails && (
        <Pressable
          role="button"
          hitSlop={space.lg}
          onPress={() => {
            haptics.selection()
            setOpen(true)
          }}
          style={({ pressed }) => [styles.more, pressed && styles.pressed]}
        >
          <AppText variant="captionMedium" tone="inkSecondary">
            {approvalText('composer.mcpToolCallApproval.showDetails')}
            {isTruncated || approval.isCut
              ? ` · ${approvalText('approvalRequestCard.detailTruncated')}`
              : moreLines > 0
                ? ` · ${t('{n} more lines', { n: moreLines })}`
                : moreCharacters > 0 && ` · ${t('{n} more characters', { n: moreCharacters })}`}
          </AppText>
          <Icon name="chevronRight" size={12} color={inkSecondary} />
        </Pressable>
      )}
      <MountOnFirstOpen open={open}>
        {() => (
          <ApprovalDetailsSheet
            approval={approval}
            title={title}
            reason={reason}
            open={open}
            onClose={() => setOpen(false)}
          />
        )}
      </MountOnFirstOpen>
    </View>
  )
}

/**
 * Declared outside the component, so that the sheet gets the same array on every render.
 */
const DETENTS: SheetDetents = [0.55, 0.92]

interface ApprovalDetailsSheetProps {
  approval: Approval
  title: string
  reason: string | null
  open: boolean
  onClose: () => void
}

/**
 * Shows `detail` and the whole reason, without the line limits of the card, and lets the user
 * select both. If `isCut` is true, even this text is incomplete, and a notice below it says so.
 */
function ApprovalDetailsSheet({ approval, title, reason, open, onClose }: ApprovalDetailsSheetProps) {
  const styles = useStyles()
  const { identity, detail, isCut, command } = approval
  const approvalText = useApprovalText()
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={title}
      detents={DETENTS}
      testID="approval-details"
      headerLeft={<BackOrCloseButton onPress={onClose} />}
    >
      <ScrollView contentContainerStyle={styles.details}>
        {identity !== '' && (
          <AppText variant="secondary" tone="inkSecondary">
            {identity}
          </AppText>
        )}
        <View style={styles.whole}>
          <AppText variant={command ? 'code' : 'ui'} selectable style={command && { fontFamily: MONO_FONT }}>
            {detail}
          </AppText>
        </View>
        {isCut && (
          <AppText variant="secondary">{approvalText('approvalRequestCard.detailTruncated')}</AppText>
        )}
        {reason && (
          <AppText variant="secondary" tone="inkSecondary" selectable>
            {reason}
          </AppText>
        )}
      </ScrollView>
    </BottomSheet>
  )
}

/**
 * The negative margin of `decisions` cancels the outer padding of the two buttons, so that they
 * line up with the card's content. With a content width of 300, the row is 300 plus `space.md`
 * wide and each half is 150 plus half of `space.md`. Minus its padding, a button is 150 minus half
 * of `space.md`, which leaves a gap of exactly `space.md` between the two. If only one of the two
 * values changes, the edges no longer line up.
 */
const useStyles = themedStyles(colors => ({
  plain: { gap: space.md },
  code: {
    gap: space.sm,
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
  more: { flexDirection: 'row', alignItems: 'center', gap: space.xs, alignSelf: 'flex-start' },
  pressed: { opacity: 0.6 },
  below: { gap: space.lg },
  beside: { flexDirection: 'row', alignItems: 'center', gap: space.xl },
  asked: { gap: space.md },
  choices: { gap: space.xs },
  decisions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    rowGap: space.md,
    marginHorizontal: -space.md / 2,
    marginBottom: space.xs,
  },
  half: { flex: 1 },
  /** Both buttons have the same width unless a label needs more. In a narrow window they are stacked. */
  // Padding instead of a column gap, because two halves and a gap wouldn't fit next to each other.
  decision: { flexGrow: 1, minWidth: '50%', maxWidth: '100%', paddingHorizontal: space.md / 2 },
  // Side by side in landscape, where stacked buttons would push the card under the header.
  others: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
    columnGap: space.xxl,
    rowGap: space.xs,
  },
  details: { paddingHorizontal: space.xl, paddingBottom: space.xxl, gap: space.md },
  whole: {
    padding: space.lg,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
}))
