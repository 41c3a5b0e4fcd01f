// Asks for consent: what would run, change or be read, with everything about it one press away.
import { type ReactNode, use, useState } from 'react'
import { Pressable, ScrollView, View } from 'react-native'
import { ComposerFocus } from '@/features/composer/seams/ComposerSeams'
import { useLanguage, useT } from '@/i18n'
import { type ApprovalMessageKey, approvalMessage } from '@/tarn/words/approval'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { BottomSheet, type SheetDetents } from '@/ui/sheets/BottomSheet'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { RADIUS_CURVE, radii, space, themedStyles, useColors } from '@/ui/theme/theme'
import { type Approval, approvalReply, type Decision, reasonShown } from './approval'
import { PromptCard, PromptHeading } from './PromptCard'
import { useAnswer } from './useAnswer'

export interface ApprovalCardProps {
  conversationId: string
  requestId: string
  approval: Approval
  stepper?: ReactNode
}

function useApprovalWords() {
  const language = useLanguage()
  return (key: ApprovalMessageKey) => approvalMessage(language, key)
}

export function ApprovalCard({ conversationId, requestId, approval, stepper }: ApprovalCardProps) {
  const t = useT()
  const say = useApprovalWords()
  const styles = useStyles()
  const focusComposer = use(ComposerFocus)
  const { isLocked, answer } = useAnswer(conversationId, requestId, approval.detail)
  const { identity, allowLabel, denyLabel, scopedLabel } = approval
  const title = approval.title || say('composer.mcpToolCallApproval.genericTitle')
  const reason = reasonShown(approval)
  const decide = (decision: Decision) => answer(approvalReply(decision))
  return (
    <PromptCard>
      {stepper}
      <PromptHeading icon={iconOf(approval)} identity={identity} title={title} titleLines={4} />
      <Target approval={approval} title={title} />
      {reason && (
        <AppText variant="secondary" tone="inkSecondary">
          {reason}
        </AppText>
      )}
      <View style={styles.choices}>
        <View style={styles.decisions}>
          <View style={styles.half}>
            <PillButton
              label={denyLabel || say('approvalRequestCard.deny')}
              tall
              disabled={isLocked}
              onPress={() => void decide('decline')}
            />
          </View>
          <View style={styles.half}>
            <PillButton
              look="strong"
              label={allowLabel || say('approvalRequestCard.allowOnce')}
              tall
              disabled={isLocked}
              onPress={() => void decide('accept')}
            />
          </View>
        </View>
        <View style={styles.others}>
          {approval.canAllowForChat && (
            <PillButton
              look="link"
              label={scopedLabel || say('approvalRequestCard.allowConversation')}
              disabled={isLocked}
              onPress={() => void decide('acceptForSession')}
            />
          )}
          {focusComposer && (
            <PillButton
              look="link"
              label={t('Tell Tarn what to do instead')}
              disabled={isLocked}
              onPress={async () => {
                if (await decide('decline')) focusComposer()
              }}
            />
          )}
        </View>
      </View>
    </PromptCard>
  )
}

function iconOf({ command, title }: Approval): IconName {
  if (command) return 'terminal'
  return /edit|write|patch|file|编辑|文件/i.test(title) ? 'edit' : 'shield'
}

/** What fits on the card, and the way to the rest of it. */
function Target({ approval, title }: { approval: Approval; title: string }) {
  const t = useT()
  const say = useApprovalWords()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const [open, setOpen] = useState(false)
  const { target, command, detail, moreLines, moreCharacters } = approval
  const hasDetails = detail !== '' && detail !== target
  return (
    <View style={command ? styles.code : styles.plain}>
      {target !== '' && (
        <AppText
          // Never cut by its size: the button below says how much isn't here.
          variant={command ? 'code' : 'ui'}
          style={command && { fontFamily: MONO_FONT }}
        >
          {target}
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
            {moreCharacters > 0 && ` · ${t('{n} more characters', { n: moreCharacters })}`}
            {moreLines > 0 && ` · ${t('{n} more lines', { n: moreLines })}`}
          </AppText>
          <Icon name="chevronRight" size={12} color={inkSecondary} />
        </Pressable>
      )}
      <FromFirstOpening open={open}>
        {() => <DetailsSheet approval={approval} title={title} open={open} onClose={() => setOpen(false)} />}
      </FromFirstOpening>
    </View>
  )
}

const DETENTS: SheetDetents = [0.55, 0.92]

interface DetailsSheetProps {
  approval: Approval
  title: string
  open: boolean
  onClose: () => void
}

function DetailsSheet({ approval, title, open, onClose }: DetailsSheetProps) {
  const styles = useStyles()
  const { identity, detail, command } = approval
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
      </ScrollView>
    </BottomSheet>
  )
}

const useStyles = themedStyles(colors => ({
  plain: { gap: space.md },
  code: {
    gap: space.md,
    padding: space.lg,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
  more: { flexDirection: 'row', alignItems: 'center', gap: space.xs, alignSelf: 'flex-start' },
  pressed: { opacity: 0.6 },
  choices: { gap: space.xs },
  decisions: { flexDirection: 'row', gap: space.md, marginBottom: space.xs },
  half: { flex: 1 },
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
