// The message entry at the foot of every conversation. What it holds lies in a composition, one for each chat, so
// that it can show another chat at once.
import { memo, type ReactElement, useRef, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useConnected } from '@/features/connection/useConnection'
import { useOffline } from '@/features/connection/useConnectionLine'
import { ModelChipButton } from '@/features/models/chip/ModelChip'
import { t, useLanguage } from '@/i18n'
import type { InputHandle } from '@/platform/growingInput'
import Animated from '@/platform/motion'
import { onceLifted } from '@/platform/onceLifted'
import { RoundButton } from '@/ui/forms/RoundButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import type { ViewHandle } from '@/ui/menus/measureAnchor'
import { noteComposerRender, noteComposerRenderDone } from '@/ui/perf/keyboardProbe'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { AppText } from '@/ui/text/AppText'
import { textColor } from '@/ui/text/textColor'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useIsLow } from '@/ui/windowShape'
import { GivenFiles } from './attaching/GivenFiles'
import type { ComposerHost, Composition } from './composition'
import type { MentionCandidate } from './mentions/mentions'
import { QuickPhotos, useQuickPhotos } from './photos/QuickPhotos'
import { clearQuote, useComposerInbox } from './seams/composerInbox'
import { placeholderForTab } from './seams/placeholder'
import { defaultSlashCommands } from './slash/slashCommands'
import { AttachmentStrip } from './surface/AttachmentStrip'
import { ChipsRow, type ContextChip } from './surface/ChipsRow'
import { Field } from './surface/Field'
import { BUTTON_MARGIN } from './surface/measures'
import { Offers } from './surface/Offers'
import { PermissionButton, type PermissionIndicator } from './surface/PermissionButton'
import { PlusMenu } from './surface/PlusMenu'
import type { PlusSheetOptions } from './surface/PlusSheet'
import { ReplyBar } from './surface/ReplyBar'
import { Trailing } from './surface/Trailing'
import { useSurfaceMotion } from './surface/useSurfaceMotion'
import { compositionFor, useCompositionState, useWritten } from './useComposition'
import { useCompositionWork } from './useCompositionWork'
import { useFieldFocus } from './useFieldFocus'

export interface ComposerProps extends Omit<ComposerHost, 'connected' | 'blocked'> {
  /** Under which the message is kept while it is written. */
  draftKey: string
  /** A turn is running. */
  busy?: boolean
  onStop?: () => Promise<unknown>
  /** Under which a pressed stop is held until the computer has confirmed it. */
  stopKey?: string
  /** An error laid over the field. Nothing is sent while it shows. */
  notice?: { text: string; isNews?: boolean; dismiss: () => void } | null
  /** Stands in place of the text, which can't be written then. */
  lockedReason?: string | null
  /** An agent waits for an answer, which is given above. */
  asked?: boolean
  placeholder?: string
  /** The screen around it is the focused one. */
  active?: boolean
  contextChips?: readonly ContextChip[]
  /** What the plus sheet shows and changes of the chat. */
  options?: PlusSheetOptions
  onOpenApps?: () => void
  permissionIndicator?: PermissionIndicator | null
  /** The screen's own button for speaking. */
  dictation?: ReactElement | null
  /** The message that is being answered. */
  reply?: string | null
  onClearReply?: () => void
  /** Without the model's chip, and without what an interrupted pick left. */
  compact?: boolean
}

const NO_CHIPS: readonly ContextChip[] = []
const NO_CANDIDATES: readonly MentionCandidate[] = []

export const Composer = memo(function Composer(props: ComposerProps) {
  const renderStart = noteComposerRender()
  const { draftKey, inboxKey, busy = false, contextChips = NO_CHIPS, compact = false } = props
  const {
    options,
    notice,
    lockedReason,
    permissionIndicator,
    dictation,
    onStop,
    sendsOffline = false,
  } = props
  const styles = useStyles()
  const composition = compositionFor(draftKey)
  const { chips, waiting, mentionsForced } = useCompositionState(composition)
  const hasText = useWritten(composition, written => written.text !== '')
  const hasFiles = useWritten(composition, written => written.attachments.length > 0)
  const inbox = useComposerInbox(inboxKey)
  const connected = useConnected()
  const offline = useOffline()
  const blocked = notice != null && !offline
  const above = props.reply ?? inbox.quote
  const [plusOpenIn, setPlusOpenIn] = useState<Composition | null>(null)
  const plusOpen = plusOpenIn === composition

  const isLow = useIsLow()
  const isHeld =
    hasText ||
    hasFiles ||
    above !== null ||
    (!isLow && chips.length + contextChips.length > 0) ||
    plusOpen ||
    mentionsForced
  const input = useRef<InputHandle>(null)
  const focus = useFieldFocus(input, () => isHeld)
  const expanded = focus.focused || isHeld

  const language = useLanguage()
  const {
    onSend,
    onBegun,
    onQueue,
    queues,
    uploads,
    onSlashCommand,
    onMention,
    mentionCandidates = NO_CANDIDATES,
    slashCommands = defaultSlashCommands(language),
    startsIn,
    aboutChat,
    appTarget,
    active = true,
    reply,
  } = props
  const host = {
    onSend,
    onBegun,
    onQueue,
    queues,
    sendsOffline,
    uploads,
    onSlashCommand,
    onMention,
    mentionCandidates,
    slashCommands,
    startsIn,
    aboutChat,
    inboxKey,
    appTarget,
  }
  useCompositionWork({
    composition,
    host: { ...host, connected, blocked },
    active,
    compact,
    reply,
    wish: inbox.focus,
    focus,
  })

  // At rest, an error takes the place of the last buttons too: it has to be readable to its end.
  const isNoticeAlone = blocked && !expanded
  const restingEnd = isNoticeAlone ? space.xxl : 50 + (dictation ? 44 : 0) + (permissionIndicator ? 34 : 0)
  const buttonPlace = { bottom: expanded ? BUTTON_MARGIN.expanded : BUTTON_MARGIN.rest }
  const motion = useSurfaceMotion()
  const surface = useRef<ViewHandle>(null)
  const photos = useQuickPhotos(composition, surface)

  const placeholder = offline
    ? t('Reconnecting to computer…')
    : (lockedReason ?? inbox.hint ?? props.placeholder ?? placeholderForTab('home', { busy }))
  const drawn = (
    <View style={styles.box}>
      <Offers
        composition={composition}
        blocked={blocked}
        mentionCandidates={mentionCandidates}
        slashCommands={slashCommands}
        onBrowseApps={props.onOpenApps ?? options?.onApps}
      />
      <ChipsRow composition={composition} contextChips={contextChips} />
      <Animated.View
        ref={surface}
        accessibilityState={{ expanded }}
        style={[styles.surface, expanded && styles.card, motion.style]}
      >
        {blocked && notice && expanded && <Notice {...notice} isAbove />}
        {expanded && above !== null && (
          <ReplyBar
            text={above}
            label={reply ? t('Cancel reply') : t('Remove the quote')}
            onClose={() => (reply ? props.onClearReply?.() : inboxKey && clearQuote(inboxKey))}
          />
        )}
        {expanded && <AttachmentStrip composition={composition} />}
        <View style={expanded ? styles.fieldOpen : [styles.fieldResting, { marginRight: restingEnd }]}>
          <Field
            composition={composition}
            input={input}
            placeholder={placeholder}
            locked={!offline && Boolean(lockedReason)}
            asked={props.asked === true}
            expanded={expanded}
            editable={!isNoticeAlone}
            onFocus={focus.onFocus}
            onBlur={focus.onBlur}
            onPressIn={() => {
              if (!focus.focused && input.current?.isFocused()) focus.onFocus()
            }}
          />
          {isNoticeAlone && notice && <Notice {...notice} />}
        </View>
        <View onFocus={focus.stay} onBlur={focus.onBlur} style={[styles.plus, buttonPlace]}>
          <RoundButton
            icon="add"
            label={t('Add photos, files or apps')}
            hint={t('Hold for recent photos')}
            disabled={blocked || waiting}
            onPress={() => {
              haptics.selection()
              focus.lend()
              setPlusOpenIn(composition)
            }}
            onHold={onceLifted(photos.show)}
            onHoldStart={motion.swell}
          />
        </View>
        {expanded && (
          <View
            onFocus={focus.stay}
            onBlur={focus.onBlur}
            style={[styles.toolbar, blocked && styles.blocked]}
          >
            {!compact && <ModelChipButton />}
            {permissionIndicator && <PermissionButton indicator={permissionIndicator} />}
          </View>
        )}
        {!isNoticeAlone && (
          <View style={[styles.trailing, buttonPlace, blocked && styles.blocked]}>
            <Trailing
              composition={composition}
              expanded={expanded}
              busy={busy}
              onStop={onStop}
              stopKey={props.stopKey}
              offline={offline}
              sendsOffline={sendsOffline}
              dictation={dictation}
              permissionIndicator={permissionIndicator}
            />
          </View>
        )}
      </Animated.View>
      <FromFirstOpening open={plusOpen}>
        {() => (
          <PlusMenu
            composition={composition}
            open={plusOpen}
            options={options}
            onClose={() => setPlusOpenIn(null)}
            onLeft={focus.giveBack}
          />
        )}
      </FromFirstOpening>
      <GivenFiles composition={composition} takes={active && !blocked && !waiting} />
      {photos.strip && <QuickPhotos composition={composition} {...photos} strip={photos.strip} />}
    </View>
  )
  noteComposerRenderDone(renderStart)
  return drawn
})

interface NoticeProps {
  text: string
  /** Nothing went wrong. */
  isNews?: boolean
  dismiss: () => void
  isAbove?: boolean
}

/** The error lies over the field until the user has seen it, and above it while he writes: no letter gets lost. */
function Notice({ text, isNews = false, dismiss, isAbove = false }: NoticeProps) {
  const styles = useStyles()
  const colors = useColors()
  return (
    <Pressable
      role="button"
      aria-label={isNews ? text : t("Couldn't continue: {text}", { text })}
      accessibilityHint={isNews ? t('Close') : t('Dismisses the error so you can write again')}
      onPress={dismiss}
      style={[styles.notice, isAbove ? styles.noticeAbove : styles.noticeOver]}
    >
      <AppText variant="caption" tone="danger" numberOfLines={2} style={{ flex: 1 }}>
        {text}
      </AppText>
      <Icon name="close" size={16} color={textColor(colors, 'danger')} />
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  box: { pointerEvents: 'box-none' },
  surface: {
    marginHorizontal: space.lg,
    borderRadius: sizes.composerRest / 2,
    backgroundColor: colors.popoverSolid,
    ...RADIUS_CURVE,
  },
  card: { paddingTop: 8, borderRadius: radii.composer },
  fieldResting: { height: sizes.composerRest - 2, marginLeft: 50, justifyContent: 'center' },
  fieldOpen: { marginHorizontal: space.xl, marginBottom: 52 },
  noticeOver: { position: 'absolute', inset: 0, paddingHorizontal: space.xs },
  noticeAbove: { minHeight: sizes.touch, marginHorizontal: space.xl },
  notice: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    backgroundColor: colors.popoverSolid,
  },
  plus: { position: 'absolute', left: 4 },
  toolbar: {
    position: 'absolute',
    left: 52,
    right: 94,
    bottom: 4,
    height: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
  },
  trailing: { position: 'absolute', right: 4, height: 44, flexDirection: 'row', alignItems: 'center' },
  blocked: { opacity: 0.4, pointerEvents: 'none' },
}))
