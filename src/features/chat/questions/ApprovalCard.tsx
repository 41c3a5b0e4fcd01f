// Asks for consent: what would run, change or be read, with everything about it one press away.
import { type ReactNode, use, useState } from 'react'
import { Pressable, View } from 'react-native'
import { ComposerFocus } from '@/features/composer/seams/ComposerSeams'
import { useLanguage, useT } from '@/i18n'
import type { QuestionPrompt } from '@/tarn/conversation/types'
import { type ApprovalMessageKey, approvalMessage } from '@/tarn/words/approval'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { BottomSheet, type SheetDetents } from '@/ui/sheets/BottomSheet'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { AsWritten } from '@/ui/text/Text'
import { useCutText } from '@/ui/text/useCutText'
import { RADIUS_CURVE, radii, space, themedStyles, useColors } from '@/ui/theme/theme'
import { type Approval, approvalReply, type Decision, reasonShown } from './approval'
import type { CardRoom } from './cardRoom'
import { PromptCard, PromptHeading } from './PromptCard'
import { useAnswer } from './useAnswer'

interface ApprovalCardProps {
  conversationId: string
  prompt: QuestionPrompt
  approval: Approval
  room: CardRoom
  stepper?: ReactNode
}

function useApprovalWords() {
  const language = useLanguage()
  return (key: ApprovalMessageKey) => approvalMessage(language, key)
}

export function ApprovalCard(props: ApprovalCardProps) {
  const { conversationId, prompt, approval, stepper } = props
  const { isFlat, target } = props.room
  const t = useT()
  const say = useApprovalWords()
  const styles = useStyles()
  const focusComposer = use(ComposerFocus)
  const { sent, isLocked, answer } = useAnswer(conversationId, prompt, JSON.stringify(approval))
  /** Its button says that the answer is on its way. */
  const [pressed, setPressed] = useState<Decision | 'instead' | null>(null)
  const { identity, allowLabel, denyLabel, scopedLabel } = approval
  const title = approval.title || say('composer.mcpToolCallApproval.genericTitle')
  const reason = reasonShown(approval)
  // It is the agent's own plea: no length of it may push away what is allowed.
  const plea = useCutText(reason ?? '', REASON_LINES, false)
  const decide = (decision: Decision, by: typeof pressed = decision) => {
    setPressed(by)
    return answer(approvalReply(decision))
  }
  const stateOf = (button: typeof pressed) => ({ busy: sent && pressed === button, disabled: isLocked })
  return (
    <PromptCard>
      {!isFlat && stepper}
      <View style={isFlat ? styles.beside : styles.below}>
        <View style={[styles.asked, isFlat && styles.half]}>
          <PromptHeading
            icon={iconOf(approval)}
            identity={identity}
            title={title}
            titleLines={isFlat ? 2 : 4}
          />
          <Target
            approval={approval}
            rows={target.rows}
            title={title}
            reason={reason}
            isReasonCut={plea.isCut}
          />
          {reason && (
            <AppText variant="secondary" tone="inkSecondary" {...plea.watch}>
              {plea.shown}
            </AppText>
          )}
        </View>
        <View style={[styles.choices, isFlat && styles.half]}>
          {isFlat && stepper}
          <View style={styles.decisions}>
            <View style={styles.decision}>
              <PillButton
                label={denyLabel || say('approvalRequestCard.deny')}
                tall
                {...stateOf('decline')}
                onPress={() => void decide('decline')}
              />
            </View>
            <View style={styles.decision}>
              <PillButton
                look="strong"
                label={allowLabel || say('approvalRequestCard.allowOnce')}
                tall
                {...stateOf('accept')}
                onPress={() => void decide('accept')}
              />
            </View>
          </View>
          <View style={styles.others}>
            {approval.canAllowForChat && (
              <PillButton
                look="link"
                label={scopedLabel || say('approvalRequestCard.allowConversation')}
                {...stateOf('acceptForSession')}
                onPress={() => void decide('acceptForSession')}
              />
            )}
            {focusComposer && (
              <PillButton
                look="link"
                label={t('Tell Tarn what to do instead')}
                {...stateOf('instead')}
                onPress={async () => {
                  if (await decide('decline', 'instead')) focusComposer()
                }}
              />
            )}
          </View>
        </View>
      </View>
    </PromptCard>
  )
}

const REASON_LINES = 2

function iconOf({ command, title }: Approval): IconName {
  if (command) return 'terminal'
  return /edit|write|patch|file|编辑|文件/i.test(title) ? 'edit' : 'shield'
}

/** Lines break between words, and so earlier than counted. */
const SPARE_ROWS = 2

interface TargetProps extends Omit<DetailsProps, 'open' | 'onClose'> {
  rows: number
  isReasonCut: boolean
}

/** What fits on the card, and the way to the rest of it. */
function Target({ approval, rows, title, reason, isReasonCut }: TargetProps) {
  const t = useT()
  const say = useApprovalWords()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const [open, setOpen] = useState(false)
  const { target, command, detail, moreLines, moreCharacters } = approval
  // Some characters are wider than any count of them.
  const { isCut, watch } = useCutText(target, rows + SPARE_ROWS, false)
  const hasDetails = isCut || approval.isCut || (detail !== '' && detail !== target) || isReasonCut
  return (
    <View style={command ? styles.code : styles.plain}>
      {target !== '' && (
        <AppText variant={command ? 'code' : 'ui'} style={command && { fontFamily: MONO_FONT }} {...watch}>
          <AsWritten>{target}</AsWritten>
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
            {say('composer.mcpToolCallApproval.showDetails')}
            {isCut || approval.isCut
              ? ` · ${say('approvalRequestCard.detailTruncated')}`
              : moreLines > 0
                ? ` · ${t('{n} more lines', { n: moreLines })}`
                : moreCharacters > 0 && ` · ${t('{n} more characters', { n: moreCharacters })}`}
          </AppText>
          <Icon name="chevronRight" size={12} color={inkSecondary} />
        </Pressable>
      )}
      <FromFirstOpening open={open}>
        {() => (
          <DetailsSheet
            approval={approval}
            title={title}
            reason={reason}
            open={open}
            onClose={() => setOpen(false)}
          />
        )}
      </FromFirstOpening>
    </View>
  )
}

const DETENTS: SheetDetents = [0.55, 0.92]

interface DetailsProps {
  approval: Approval
  title: string
  reason: string | null
  open: boolean
  onClose: () => void
}

function DetailsSheet({ approval, title, reason, open, onClose }: DetailsProps) {
  const styles = useStyles()
  const { identity, detail, isCut, command } = approval
  const say = useApprovalWords()
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={title}
      detents={DETENTS}
      testID="approval-details"
      headerLeft={<LeaveButton onPress={onClose} />}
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
        {isCut && <AppText variant="secondary">{say('approvalRequestCard.detailTruncated')}</AppText>}
        {reason && (
          <AppText variant="secondary" tone="inkSecondary" selectable>
            {reason}
          </AppText>
        )}
      </ScrollView>
    </BottomSheet>
  )
}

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
  /** Equally wide, unless their words need more; in a narrow window one below the other. */
  // The padding replaces a column gap: with a gap, two halves wouldn't fit next to each other.
  decision: { flexGrow: 1, minWidth: '50%', maxWidth: '100%', paddingHorizontal: space.md / 2 },
  // Side by side on a turned phone, where the card would otherwise reach under the header.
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
