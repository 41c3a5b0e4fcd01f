// The message input at the bottom of every conversation. Each chat has its own `MessageComposition`, so the composer
// can switch chats immediately.
import { memo, type ReactElement, useEffect, useRef, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { useOffline } from '@/features/connection/useConnectionLine'
import { ModelChipButton } from '@/features/models/chip/ModelChipButton'
import { t, useLanguage } from '@/i18n'
import { deferUntilPointerUp } from '@/platform/deferUntilPointerUp'
import type { GrowingInputHandle } from '@/platform/growingInput'
import Animated from '@/platform/motion'
import { RoundButton } from '@/ui/forms/RoundButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import type { ViewHandle } from '@/ui/menus/measureAnchor'
import { noteComposerRender, noteComposerRenderDone } from '@/ui/perf/keyboardTimingProbe'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { AppText } from '@/ui/text/AppText'
import { readableTextColor } from '@/ui/text/readableTextColor'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useIsShortWindow } from '@/ui/windowShape'
import { clearHint, clearQuote, useComposerInbox } from './api/composerInbox'
import { PasteAndDropListener } from './attaching/PasteAndDropListener'
import type { MentionCandidate } from './mentions/mentions'
import type { ComposerOptions, MessageComposition } from './messageComposition'
import { messageCompositionFor, useDraftValue, useMessageCompositionState } from './messageCompositionHooks'
import { ComposerPhotoStrip, useComposerPhotoStrip } from './photos/ComposerPhotoStrip'
import { defaultSlashCommands } from './slash/slashCommands'
import { AgentPermissionButton, type AgentPermissionButtonContent } from './surface/AgentPermissionButton'
import { AttachmentList } from './surface/AttachmentList'
import { ComposerField } from './surface/ComposerField'
import { ComposerPlusMenu } from './surface/ComposerPlusMenu'
import { ComposerSuggestions } from './surface/ComposerSuggestions'
import { ComposerTrailingButtons } from './surface/ComposerTrailingButtons'
import { type ComposerContextChip, ContextAndMentionChips } from './surface/ContextAndMentionChips'
import { COMPOSER_BUTTON_BOTTOM_MARGIN } from './surface/composerLayout'
import { placeholderForTab } from './surface/composerPlaceholderText'
import type { PlusSheetOptions } from './surface/PlusSheet'
import { ReplyBar } from './surface/ReplyBar'
import { useComposerPressAnimation } from './surface/useComposerPressAnimation'
import { useComposerUploadsAndFocus } from './useComposerUploadsAndFocus'
import { useFieldFocus } from './useFieldFocus'

/**
 * `connected` and `blocked` are left out because the composer determines them itself, from the
 * connection and from `notice`.
 */
export interface ComposerProps extends Omit<ComposerOptions, 'connected' | 'blocked'> {
  /** Storage key of the draft. */
  draftKey: string
  /** A turn is running. */
  busy?: boolean
  onStop?: () => Promise<unknown>
  /**
   * Identifies what the stop button stops. The app stores a stop request under this key until the computer confirms it.
   */
  stopKey?: string
  /** An error or notice that covers the text field. Nothing can be sent while it is visible. */
  notice?: { text: string; isInfo?: boolean; dismiss: () => void } | null
  /**
   * What the agent is waiting for, such as an approval. Shown instead of the placeholder, but the user can still write.
   */
  lockedReason?: string | null
  /** True while an agent waits for an answer. The question is shown above the composer. */
  hasQuestion?: boolean
  /**
   * Used only while the app is online and there is neither a `lockedReason` nor a hint from the
   * inbox. Without it, the text for the home tab is shown.
   */
  placeholder?: string
  /** Whether the surrounding screen has the focus. */
  active?: boolean
  /**
   * Shown next to the chips of the draft. Unless the window is short, a single one keeps the
   * composer expanded.
   */
  contextChips?: readonly ComposerContextChip[]
  /** The chat's settings in the plus sheet, and the callbacks that change them. */
  options?: PlusSheetOptions
  /**
   * Opens the apps from the suggestions. If it is missing, `options.onApps` is used instead.
   */
  onOpenApps?: () => void
  /**
   * In the expanded composer, the button is in the toolbar next to the model button. The collapsed
   * composer reserves space for it beside the text field.
   */
  permissionIndicator?: AgentPermissionButtonContent | null
  /** The screen's dictation button. */
  dictation?: ReactElement | null
  /** Text of the message that the user is replying to. */
  reply?: string | null
  /**
   * Called when the user closes the bar above the field while `reply` has text. A quote from the
   * inbox is removed with `clearQuote` instead.
   */
  onClearReply?: () => void
  /**
   * Hides the model button. A compact composer also doesn't recover files that the user was picking when the system
   * closed the app.
   */
  compact?: boolean
}

/**
 * Defaults outside the component, so that a missing prop is the same array in every render. A
 * literal in the component would be a new array each time and look like a change to the children
 * and hooks that receive it.
 */
const NO_CHIPS: readonly ComposerContextChip[] = []
const NO_CANDIDATES: readonly MentionCandidate[] = []

/**
 * The composer isn't mounted again when `draftKey` changes, so state kept in this component
 * outlives a change of chat. Anything that belongs to one chat must be in its `MessageComposition`
 * or, like `plusOpenIn`, remember which composition it is for.
 */
export const Composer = memo(function Composer(props: ComposerProps) {
  // Pairs with `noteComposerRenderDone` at the end. Keep this call first and don't return early
  // between the two, or the measurement is incomplete. It covers the hooks and the creation of the
  // elements, but not the rendering of the children.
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
  const composition = messageCompositionFor(draftKey)
  const { chips, waitingForFiles, mentionsOpenedFromMenu } = useMessageCompositionState(composition)
  // The layout needs to know only whether there is text or a file, not what it is. Both are
  // therefore reduced to booleans here, and the children read the rest from the composition.
  const hasText = useDraftValue(composition, draft => draft.text !== '')
  const hasFiles = useDraftValue(composition, draft => draft.attachments.length > 0)
  const inbox = useComposerInbox(inboxKey)
  const connected = useIsComputerConnected()
  const offline = useOffline()
  // While the app is offline, a notice doesn't block anything and isn't shown. The placeholder
  // about reconnecting takes its place.
  const blocked = notice != null && !offline
  // A reply takes precedence over a quote from the inbox. Only one of them can be visible.
  const quotedText = props.reply ?? inbox.quote
  // Stores the composition for which the menu was opened instead of a boolean. When the user
  // switches from chat A to chat B, `plusOpen` is already false in the first render of B, without
  // an effect that resets it.
  const [plusOpenIn, setPlusOpenIn] = useState<MessageComposition | null>(null)
  const plusOpen = plusOpenIn === composition

  const isShortWindow = useIsShortWindow()
  // What the collapsed composer has no room for keeps it expanded, even without focus. Chips alone
  // don't count in a short window: with one context chip and an empty draft, the composer is
  // expanded in a tall window but can collapse in a short one.
  const shouldStayExpanded =
    hasText ||
    hasFiles ||
    quotedText !== null ||
    (!isShortWindow && chips.length + contextChips.length > 0) ||
    plusOpen ||
    mentionsOpenedFromMenu
  const input = useRef<GrowingInputHandle>(null)
  const focus = useFieldFocus(input, () => shouldStayExpanded)
  const expanded = focus.focused || shouldStayExpanded

  // The default slash commands depend on the language, so they are determined again when it
  // changes.
  const language = useLanguage()
  const {
    onSend,
    onChatStarted,
    onQueue,
    queues,
    uploads,
    onSlashCommand,
    onMention,
    mentionCandidates = NO_CANDIDATES,
    slashCommands = defaultSlashCommands(language),
    newChatTarget,
    trackTitle,
    appTarget,
    active = true,
    reply,
  } = props
  // A question of the agent counts as a running turn here, even if `busy` is false. This affects
  // the queue and the hint. The buttons at the end still get `busy` alone.
  const isTurnRunning = busy || props.hasQuestion === true
  const hasHint = inbox.hint !== null
  const composerOptions = {
    onSend,
    onChatStarted,
    onQueue,
    // The message that the hint asks for comes before the queued ones.
    queues: queues && (isTurnRunning || !hasHint),
    sendsOffline,
    uploads,
    onSlashCommand,
    onMention,
    mentionCandidates,
    slashCommands,
    newChatTarget,
    trackTitle,
    inboxKey,
    appTarget,
  }
  // Gives the composition the options of this render, including the two that the composer
  // determined itself. `focusRequestCount` comes from the inbox, through which other parts of the
  // app can ask for the focus.
  useComposerUploadsAndFocus({
    composition,
    composerOptions: { ...composerOptions, connected, blocked },
    active,
    compact,
    reply,
    focusRequestCount: inbox.focus,
    focus,
  })

  // In the collapsed composer, an error also covers the buttons at the end, because its text needs their space.
  const isNoticeAlone = blocked && !expanded
  // Keeps the text clear of the buttons, which are positioned absolutely and take no space in the
  // layout. With dictation and the permission button, the margin is 50 + 44 + 34 = 128. With
  // neither, it is 50. If a button is added or its width changes, this sum must change too. The
  // expanded field doesn't use it, because its buttons are below the text.
  const collapsedMarginRight = isNoticeAlone
    ? space.xxl
    : 50 + (dictation ? 44 : 0) + (permissionIndicator ? 34 : 0)
  // Shared by the plus button and the buttons at the end, so that both stay on one line when the
  // composer expands.
  const buttonPosition = {
    bottom: expanded ? COMPOSER_BUTTON_BOTTOM_MARGIN.expanded : COMPOSER_BUTTON_BOTTOM_MARGIN.collapsed,
  }
  // Pressing the plus button animates the whole surface, not just the button.
  const pressAnimation = useComposerPressAnimation()
  const surface = useRef<ViewHandle>(null)
  const photos = useComposerPhotoStrip(composition, surface)

  // The hint is about the last turn, or about a question of the agent. Remove it when the next turn starts, or when the
  // user leaves the chat.
  useEffect(() => {
    if (isTurnRunning && inboxKey) clearHint(inboxKey)
  }, [isTurnRunning, inboxKey])
  // Taken out of the composition so that the effect below depends on the queue itself. In another
  // chat with another queue, the effect ends its pause of the old queue before it pauses the new
  // one.
  const { queue } = composition.outgoing
  useEffect(() => {
    // While a hint is visible, queued messages wait, because the user's answer to the hint should
    // be sent first. Without a hint or an inbox there is nothing to wait for.
    if (!hasHint || !inboxKey) return
    const resumeQueue = queue.pause(inboxKey)
    // Runs when the hint disappears, when the chat changes and when the composer is unmounted.
    // `inboxKey` is still the key from when the pause began, so the hint of the chat that was left
    // is cleared, not that of the new one. Every pause must end here, or the queue would stay
    // stopped.
    return () => {
      clearHint(inboxKey)
      resumeQueue()
    }
  }, [hasHint, inboxKey, queue])
  // From most to least urgent: connection, what the agent waits for, hint, the screen's own text,
  // default. For example, a hint stays hidden as long as there is a `lockedReason`.
  const placeholder = offline
    ? t('Reconnecting to computer…')
    : (lockedReason ?? inbox.hint ?? props.placeholder ?? placeholderForTab('home', { busy }))
  // Kept in a variable instead of being returned directly, so that the end of the render can be
  // noted after the elements are created.
  const element = (
    <View style={styles.box}>
      <ComposerSuggestions
        composition={composition}
        blocked={blocked}
        mentionCandidates={mentionCandidates}
        slashCommands={slashCommands}
        onBrowseApps={props.onOpenApps ?? options?.onApps}
      />
      <ContextAndMentionChips composition={composition} contextChips={contextChips} />
      <Animated.View
        ref={surface}
        accessibilityState={{ expanded }}
        style={[styles.surface, expanded && styles.card, pressAnimation.style]}
      >
        {blocked && notice && expanded && <Notice {...notice} isAbove />}
        {expanded && quotedText !== null && (
          <ReplyBar
            text={quotedText}
            label={reply ? t('Cancel reply') : t('Remove the quote')}
            onClose={() => (reply ? props.onClearReply?.() : inboxKey && clearQuote(inboxKey))}
          />
        )}
        {expanded && <AttachmentList composition={composition} />}
        <View
          style={
            expanded ? styles.fieldExpanded : [styles.fieldCollapsed, { marginRight: collapsedMarginRight }]
          }
        >
          <ComposerField
            composition={composition}
            input={input}
            placeholder={placeholder}
            locked={!offline && Boolean(lockedReason)}
            hasQuestion={props.hasQuestion === true}
            expanded={expanded}
            editable={!isNoticeAlone}
            onFocus={focus.onFocus}
            onBlur={focus.onBlur}
            onPressIn={() => {
              // The input can already have the focus while `focus` doesn't know about it. Pressing
              // it then triggers no new focus event, and the composer would stay collapsed, so the
              // event is passed on by hand.
              if (!focus.focused && input.current?.isFocused()) focus.onFocus()
            }}
          />
          {isNoticeAlone && notice && <Notice {...notice} />}
        </View>
        <View onFocus={focus.keepFocus} onBlur={focus.onBlur} style={[styles.plus, buttonPosition]}>
          <RoundButton
            icon="add"
            label={t('Add photos, files or apps')}
            hint={t('Hold for recent photos')}
            disabled={blocked || waitingForFiles}
            onPress={() => {
              haptics.selection()
              // Must come before the menu opens, because the menu can take the focus from the
              // field. `restoreFocus` brings it back after the menu has been dismissed.
              focus.saveFocus()
              setPlusOpenIn(composition)
            }}
            onLongPress={deferUntilPointerUp(photos.show)}
            onPressedChange={pressAnimation.swell}
          />
        </View>
        {expanded && (
          <View
            onFocus={focus.keepFocus}
            onBlur={focus.onBlur}
            style={[styles.toolbar, blocked && styles.blocked]}
          >
            {!compact && <ModelChipButton />}
            {permissionIndicator && <AgentPermissionButton indicator={permissionIndicator} />}
          </View>
        )}
        {!isNoticeAlone && (
          <View style={[styles.trailing, buttonPosition, blocked && styles.blocked]}>
            <ComposerTrailingButtons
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
      <MountOnFirstOpen open={plusOpen}>
        {() => (
          <ComposerPlusMenu
            composition={composition}
            open={plusOpen}
            options={options}
            onClose={() => setPlusOpenIn(null)}
            onDismiss={focus.restoreFocus}
          />
        )}
      </MountOnFirstOpen>
      <PasteAndDropListener composition={composition} enabled={active && !blocked && !waitingForFiles} />
      {photos.strip && <ComposerPhotoStrip composition={composition} {...photos} strip={photos.strip} />}
    </View>
  )
  noteComposerRenderDone(renderStart)
  return element
})

/**
 * The composer passes on its `notice` prop unchanged and adds only `isAbove`.
 */
interface NoticeProps {
  text: string
  /** The notice isn't an error. */
  isInfo?: boolean
  /**
   * Called by a press anywhere on the notice, not only on the icon.
   */
  dismiss: () => void
  isAbove?: boolean
}

/**
 * Covers the text field in the collapsed composer. In the expanded composer, the notice is above the field, so that the
 * user can see what they are typing.
 */
function Notice({ text, isInfo = false, dismiss, isAbove = false }: NoticeProps) {
  const styles = useStyles()
  const colors = useColors()
  // The whole notice is one button, so its label has to contain the text. For an error, the label
  // also says that something failed, which sighted users can tell from the color and the place.
  return (
    <Pressable
      role="button"
      aria-label={isInfo ? text : t("Couldn't continue: {text}", { text })}
      accessibilityHint={isInfo ? t('Close') : t('Dismisses the error so you can write again')}
      onPress={dismiss}
      style={[styles.notice, isAbove ? styles.noticeAbove : styles.noticeOver]}
    >
      <AppText variant="caption" tone="danger" numberOfLines={2} style={{ flex: 1 }}>
        {text}
      </AppText>
      <Icon name="close" size={16} color={readableTextColor(colors, 'danger')} />
    </Pressable>
  )
}

/**
 * The numbers depend on each other. The toolbar is 44 high and 4 above the bottom edge, so it ends
 * at 48, and the margin of 52 below the expanded field leaves 4 between them. At the sides, 52 and
 * 94 keep the toolbar between the plus button and the buttons at the end. `box-none` lets touches
 * beside the surface reach the content behind it. `blocked` both dims the controls and ignores
 * touches. The plus button doesn't use it, because it has its own `disabled` state.
 */
const useStyles = themedStyles(colors => ({
  box: { pointerEvents: 'box-none' },
  surface: {
    marginHorizontal: space.lg,
    borderRadius: sizes.composerRest / 2,
    backgroundColor: colors.popoverSolid,
    ...RADIUS_CURVE,
  },
  card: { paddingTop: 8, borderRadius: radii.composer },
  fieldCollapsed: { height: sizes.composerRest - 2, marginLeft: 50, justifyContent: 'center' },
  fieldExpanded: { marginHorizontal: space.xl, marginBottom: 52 },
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
