// Renders one turn of a transcript. Each type of item has its own row component.

import { type ComponentRef, memo, use, useEffect, useMemo, useState } from 'react'
import { View } from 'react-native'
import { MarkdownFileCheck, MarkdownFileScope } from '@/features/markdown/markdownContexts'
import { HighlightedText, InChatItemContext } from '@/features/markdown/search/searchHighlight'
import { FileCards } from '@/features/media/FileCards'
import { FileReloadKeyContext } from '@/features/media/useMediaSource'
import { useTurnCoordinatorExtras } from '@/features/sessions/useTurnMetadata'
import { useT } from '@/i18n'
import type {
  ConversationNoticeItem,
  FileEntry,
  ReplyTextItem,
  Turn,
  TurnItem,
} from '@/tarn/conversation/conversationTypes'
import { isTurnRunning } from '@/tarn/conversation/isTurnRunning'
import { isFromUser } from '@/tarn/conversation/userMessageDisplay'
import { userMessageIdOf } from '@/tarn/outgoing/outboxTurns'
import { afterPaint } from '@/ui/activity/afterPaint'
import { RowErrorBoundary } from '@/ui/faults/ErrorRow'
import { PillButton } from '@/ui/forms/PillButton'
import { AppText } from '@/ui/text/AppText'
import { sizes, space } from '@/ui/theme/theme'
import { TarnThreadCreationCard, WorkerMonitorNoticePill } from './cards/coordinatorCards'
import { DocumentCard } from './cards/DocumentCard'
import { ElsewhereCard, SecretCard } from './cards/ElsewhereCard'
import { ErrorNotice } from './cards/ErrorNotice'
import { LaunchedSessions } from './cards/LaunchedSessions'
import { OutcomeNotice } from './cards/OutcomeNotice'
import { PluginSuggestionTurnCard } from './cards/PluginSuggestionTurnCard'
import { ResultMediaCards } from './cards/ResultMediaCards'
import { TarnbotChoices } from './cards/TarnbotChoices'
import { UserAttachmentGrid } from './cards/UserAttachmentGrid'
import { findCompleteTurn, removeWorkSteps } from './list/splitLongTurns'
import { useResendMessage } from './menus/useResendMessage'
import { AutomationInstructions } from './rows/AutomationInstructions'
import { DaySeparator } from './rows/DaySeparator'
import { ReplyBlock } from './rows/ReplyBlock'
import { StreamingSegment } from './rows/StreamingSegment'
import { TurnFooter, type TurnFooterProps } from './rows/TurnFooter'
import { UserMessage } from './rows/UserMessage'
import { COLLAPSED_WORK_LINE_HEIGHT, FoldLine } from './steps/FoldLine'
import { TarnbotHeader, type TranscriptTarnbot } from './steps/TarnbotHeader'
import {
  FileExistenceCheckerContext,
  type ShowErrorDetails,
  TranscriptConversationId,
  TranscriptItemViewsContext,
  TurnPositionContext,
  UserMessageFooterContext,
} from './transcriptContexts'

export interface TranscriptTurnProps {
  turn: Turn
  /** The Tarnbot that the user is chatting with. Absent in ordinary chats. */
  agent?: TranscriptTarnbot
  onError: ShowErrorDetails
  /** True if a retry button is already shown below the turn. */
  hasRetryBelow?: boolean
}

/** Props that all items of a turn receive. */
interface SharedItemProps extends TranscriptTurnProps {
  live: boolean
  footer?: React.ReactNode
}

export const TranscriptTurn = memo(function TranscriptTurn(props: TranscriptTurnProps) {
  const { agent, hasRetryBelow = false } = props
  const turn = agent ? removeWorkSteps(props.turn) : props.turn
  const { id, items, stampAt } = turn
  const coordinatorExtras = useTurnCoordinatorExtras(id)
  const hasOtherRetry = hasRetryBelow || items.some(item => item.type === 'outcome' && item.retry)
  const firstText = items.find(item => item.type === 'text')
  const lastText = items.findLast(item => item.type === 'text')
  const reservedHeight = useReservedStatusHeight(items)
  const footer = turn.footer && (
    <NewestTurnFooter turn={findCompleteTurn(turn)} canRetry={!agent && !hasOtherRetry} />
  )
  const sharedProps = { ...props, turn, live: isTurnRunning(turn) }
  return (
    <TurnFileCheckProvider id={findCompleteTurn(turn).id}>
      <View>
        {stampAt !== undefined && <DaySeparator at={stampAt} />}
        {items.map((item, i) => {
          if (isShownWithMessage(item, items[i + 1])) return null
          const previousItem = items[i - 1]
          const needsReservedHeight = item === firstText && previousItem?.type !== 'notice'
          const marginTop = getMarginTop(item, previousItem) + (needsReservedHeight ? reservedHeight : 0)
          return (
            <ItemContainer key={item.id} id={item.id} marginTop={marginTop}>
              <RowErrorBoundary style={ROW_PADDING}>
                {/*
                  The agent may change files while it works, so load them again when it has finished. Don't do this for
                  each reply, because the files of all replies are shown below the newest one.
                */}
                <FileReloadKeyContext value={sharedProps.live ? `${id}:live` : id}>
                  <ItemRow
                    {...sharedProps}
                    item={item}
                    previousItem={previousItem}
                    footer={item === lastText ? footer : undefined}
                  />
                </FileReloadKeyContext>
                <UserMessageFooter messageId={userMessageIdOf(item)} />
              </RowErrorBoundary>
            </ItemContainer>
          )
        })}
        {coordinatorExtras?.threadCreations.map(creation => (
          <View key={creation.operationId} style={{ paddingTop: space.md }}>
            <TarnThreadCreationCard creation={creation} />
          </View>
        ))}
        {coordinatorExtras?.workerNotices.map(notice => (
          <View key={notice.id} style={{ paddingTop: space.md }}>
            <WorkerMonitorNoticePill notice={notice} />
          </View>
        ))}
        {!lastText && footer}
      </View>
    </TurnFileCheckProvider>
  )
})

/**
 * Provides the function that checks whether a file mentioned in the text exists. After a reconnect, this function
 * changes, and only the file names render again.
 */
function TurnFileCheckProvider({ id, children }: React.PropsWithChildren<{ id: string }>) {
  const createCheck = use(FileExistenceCheckerContext)
  const check = useMemo(() => createCheck?.(id) ?? null, [createCheck, id])
  return <MarkdownFileCheck value={check}>{children}</MarkdownFileCheck>
}

/**
 * When a turn without steps finishes, its status line disappears. Returns the height to keep free instead, so that the
 * text below doesn't jump. This isn't needed after a stop, because a notice takes the place of the line.
 */
function useReservedStatusHeight(items: readonly TurnItem[]): number {
  const [wasLive, setWasLive] = useState(false)
  const header = items.find(item => item.type === 'header')
  if (header?.live && !wasLive) setWasLive(true)
  return wasLive && !header ? COLLAPSED_WORK_LINE_HEIGHT : 0
}

function ItemContainer({
  id,
  marginTop,
  children,
}: React.PropsWithChildren<{ id: string; marginTop: number }>) {
  const itemViews = use(TranscriptItemViewsContext)
  const [registerView] = useState(() => (view: ComponentRef<typeof View> | null) => {
    // Don't return a cleanup function instead: in browsers it would never be called.
    if (view) itemViews.set(id, view)
    else itemViews.delete(id)
  })
  return (
    <View ref={registerView}>
      {/* A spacer instead of padding. When padding changes, browsers lose the reader's scroll position. */}
      <View style={{ height: marginTop }} />
      {children}
    </View>
  )
}

function UserMessageFooter({ messageId }: { messageId: string | null }) {
  const Footer = use(UserMessageFooterContext)
  return Footer && messageId && <Footer messageId={messageId} gutter={sizes.screenPadding} />
}

/**
 * When a newer turn follows, the footer is hidden immediately. It is unmounted after the next paint, so that this work
 * doesn't delay the new message. If the user has opened its menu, the footer stays mounted, because it contains the
 * sheets that the user may be reading.
 */
function NewestTurnFooter(props: TurnFooterProps) {
  const isNewest = use(TurnPositionContext) !== 'past'
  const [isMounted, setMounted] = useState(isNewest)
  const [wasMenuOpened, setMenuOpened] = useState(false)
  if (isNewest && !isMounted) setMounted(true)
  useEffect(() => {
    if (isMounted && !isNewest && !wasMenuOpened) return afterPaint(() => setMounted(false))
  }, [isMounted, isNewest, wasMenuOpened])
  return (
    (isNewest || isMounted) && (
      // Phones would also hide a sheet that is inside a hidden view.
      <View style={!isNewest && !wasMenuOpened && HIDDEN}>
        <TurnFooter
          {...props}
          hidesButtons={!isNewest && wasMenuOpened}
          onOpenMenu={() => setMenuOpened(true)}
        />
      </View>
    )
  )
}

/**
 * Whether the item contains files that the user sent with the next item, a message. They are shown as part of that
 * message.
 */
function isShownWithMessage(item: TurnItem, nextItem: TurnItem | undefined): boolean {
  return item.type === 'files' && !!item.own && nextItem?.type === 'user'
}

function getMarginTop(item: TurnItem, previousItem: TurnItem | undefined): number {
  if (isFromUser(item)) return space.xl
  if (item.type === 'text') {
    return !previousItem || isFromUser(previousItem) || previousItem.type === 'text' ? space.md : space.xs
  }
  return item.type === 'header' || item.type === 'work' ? space.xs : space.md
}

interface ItemRowProps extends SharedItemProps {
  item: TurnItem
  previousItem: TurnItem | undefined
}

function ItemRow({ item, previousItem, ...sharedProps }: ItemRowProps) {
  const { turn, agent, onError, live } = sharedProps
  switch (item.type) {
    case 'user': {
      const files = previousItem && isShownWithMessage(previousItem, item) ? filesOf(previousItem) : undefined
      return (
        <SearchableItem turnId={turn.id} itemId={item.id}>
          {item.origin === 'automation' ? (
            <AutomationInstructions text={item.text} />
          ) : (
            <UserMessage item={item} files={files} isTurnRunning={live} />
          )}
        </SearchableItem>
      )
    }
    case 'header':
      if (agent) return <TarnbotHeader item={item} agent={agent} />
      return (
        <SearchableItem turnId={turn.id} itemId={item.id}>
          <FoldLine item={item} turn={findCompleteTurn(turn)} />
        </SearchableItem>
      )
    case 'work':
      return <FoldLine item={item} />
    case 'text':
      return <ReplyRow {...sharedProps} item={item} />
    case 'files':
      return item.own ? <UserAttachmentGrid files={item.files} /> : <FileCards files={item.files} />
    case 'media':
      return <MediaRow media={item.media} />
    case 'sessions':
      return <LaunchedSessions sessions={item.sessions} />
    case 'choices':
      return <TarnbotChoices options={item.options} chosen={item.chosen} />
    case 'document':
      return <DocumentCard document={item} />
    case 'elsewhere':
      return <ElsewhereCard item={item} />
    case 'secret':
      return <SecretCard label={item.label} />
    case 'pluginSuggestion':
      return <PluginSuggestionTurnCard item={item} />
    // In `Transcript`, turns contain neither outcomes nor errors: `prepareTurnsForDisplay` moves them below the turn.
    case 'outcome':
      return <OutcomeNotice item={item} onError={onError} />
    case 'notice':
      if (item.error) return <ErrorNotice item={item} onPress={() => onError(item)} />
      return <NoticeLine turn={turn} item={item} />
    default:
      // A newer computer may send item types that this version of the app doesn't know.
      return null
  }
}

const filesOf = (item: TurnItem): readonly FileEntry[] => (item.type === 'files' ? item.files : [])

function ReplyRow({ item, turn, footer }: SharedItemProps & { item: ReplyTextItem }) {
  const { id, text, streaming, agent: agentName, fileScope } = item
  return (
    <StreamingSegment streaming={streaming}>
      {agentName && (
        <AppText variant="captionMedium" tone="inkSecondary" style={ROW_PADDING}>
          {agentName}
        </AppText>
      )}
      <SearchableItem turnId={turn.id} itemId={id}>
        <MarkdownFileScope value={fileScope ?? null}>
          <ReplyBlock itemId={id} text={text} streaming={streaming} turn={findCompleteTurn(turn)} />
        </MarkdownFileScope>
      </SearchableItem>
      {footer}
    </StreamingSegment>
  )
}

function MediaRow({ media }: Pick<React.ComponentProps<typeof ResultMediaCards>, 'media'>) {
  return <ResultMediaCards media={media} conversationId={use(TranscriptConversationId)} />
}

function NoticeLine({ turn, item }: { turn: Turn; item: ConversationNoticeItem }) {
  return (
    <SearchableItem turnId={turn.id} itemId={item.id}>
      <AppText variant="secondary" tone="inkSecondary" style={ROW_PADDING}>
        <HighlightedText text={item.text} />
      </AppText>
      {item.unread && <SendAgainButton turn={turn} />}
    </SearchableItem>
  )
}

function SendAgainButton({ turn }: { turn: Turn }) {
  const t = useT()
  const hasNewerTurn = use(TurnPositionContext) === 'past'
  const resend = useResendMessage(turn, hasNewerTurn)
  // Don't offer to resend an older message with files. It would be sent as a new message, without its files.
  const hasFiles = turn.items.some(item => item.type === 'files' && item.own)
  if (!resend || (hasNewerTurn && hasFiles)) return null
  return (
    <View style={[ROW_PADDING, { flexDirection: 'row', paddingTop: space.md }]}>
      <PillButton label={t('Send again')} disabled={resend.busy} onPress={resend.send} />
    </View>
  )
}

/**
 * Tells the search which item its matches are in. Always rendered, because adding this wrapper when a search starts
 * would remount the row and collapse what the user has expanded.
 */
function SearchableItem({
  turnId,
  itemId,
  children,
}: React.PropsWithChildren<{ turnId: string; itemId: string }>) {
  return <InChatItemContext value={{ turnId, itemId }}>{children}</InChatItemContext>
}

const ROW_PADDING = { paddingHorizontal: sizes.screenPadding } as const
const HIDDEN = { display: 'none' } as const
