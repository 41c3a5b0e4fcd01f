// One turn of a transcript: each of its items goes to the row that draws its kind.

import { type ComponentRef, memo, use, useEffect, useMemo, useState } from 'react'
import { View } from 'react-native'
import { MarkdownFileCheck, MarkdownFileScope } from '@/features/markdown/contexts'
import { HighlightedText, InChatItemContext } from '@/features/markdown/search/searchHighlight'
import { FileCards } from '@/features/media/FileCards'
import { NamedBy } from '@/features/media/useMediaSource'
import { useTurnCoordinatorExtras } from '@/features/sessions/sideFacts'
import { useT } from '@/i18n'
import type { FileEntry, NoticeItem, TextItem, Turn, TurnItem } from '@/tarn/conversation/types'
import { isSaidByUser } from '@/tarn/conversation/userText'
import { messageIdOf } from '@/tarn/outgoing/deliveredMessages'
import { afterPaint } from '@/ui/activity/afterPaint'
import { RowBoundary } from '@/ui/faults/FaultRow'
import { PillButton } from '@/ui/forms/PillButton'
import { AppText } from '@/ui/text/AppText'
import { sizes, space } from '@/ui/theme/theme'
import { TarnThreadCreationCard, WorkerMonitorNoticePill } from './cards/coordinator'
import { DocumentCard } from './cards/DocumentCard'
import { ErrorNotice } from './cards/ErrorNotice'
import { ElsewhereCard, SecretCard } from './cards/elsewhere'
import { LaunchedSessions } from './cards/LaunchedSessions'
import { OutcomeNotice } from './cards/OutcomeNotice'
import { PluginSuggestionTurnCard } from './cards/PluginSuggestionTurnCard'
import { ResultMediaCards } from './cards/ResultMediaCards'
import { TarnbotChoices } from './cards/TarnbotChoices'
import { UserAttachmentGrid } from './cards/UserAttachmentGrid'
import {
  DrawnItems,
  FileCheckOfTurn,
  type InspectError,
  TranscriptConversationId,
  TurnStanding,
  UnderUserMessage,
} from './contexts'
import { wholeTurn, withoutSteps } from './list/longTurns'
import { useSendAgain } from './menus/useSendAgain'
import { AutomationInstructions } from './rows/AutomationInstructions'
import { DaySeparator } from './rows/DaySeparator'
import { ReplyBlock } from './rows/ReplyBlock'
import { StreamingSegment } from './rows/StreamingSegment'
import { TurnFooter, type TurnFooterProps } from './rows/TurnFooter'
import { UserMessage } from './rows/UserMessage'
import { FOLD_LINE_HEIGHT, FoldLine } from './steps/FoldLine'
import { TarnbotHeader, type TranscriptAgent } from './steps/TarnbotHeader'

export interface TranscriptTurnProps {
  turn: Turn
  /** Whose chat it is, in a chat with one Tarnbot. */
  agent?: TranscriptAgent
  onError: InspectError
  /** Something under the turn offers to try again already. */
  retryOffered?: boolean
}

/** What the rows need to know of the turn around them. */
interface Surroundings extends TranscriptTurnProps {
  live: boolean
  footer?: React.ReactNode
}

export const TranscriptTurn = memo(function TranscriptTurn(props: TranscriptTurnProps) {
  const { agent, retryOffered = false } = props
  const turn = agent ? withoutSteps(props.turn) : props.turn
  const { id, items, stampAt } = turn
  const extras = useTurnCoordinatorExtras(id)
  const offersRetry = retryOffered || items.some(item => item.type === 'outcome' && item.retry)
  const firstText = items.find(item => item.type === 'text')
  const lastText = items.findLast(item => item.type === 'text')
  const lineLeft = useLineLeft(items)
  const footer = turn.footer && <FooterOfNewest turn={wholeTurn(turn)} retry={!agent && !offersRetry} />
  const surroundings = { ...props, turn, live: items.some(isLive) }
  return (
    <FilesOfTurn id={wholeTurn(turn).id}>
      <View>
        {stampAt !== undefined && <DaySeparator at={stampAt} />}
        {items.map((item, i) => {
          if (isTakenByMessage(item, items[i + 1])) return null
          const before = items[i - 1]
          const isLineLeft = item === firstText && before?.type !== 'notice'
          const above = spaceAbove(item, before) + (isLineLeft ? lineLeft : 0)
          return (
            <ItemPlace key={item.id} id={item.id} above={above}>
              <RowBoundary style={line}>
                <NamedBy value={id}>
                  <ItemRow
                    {...surroundings}
                    item={item}
                    before={before}
                    footer={item === lastText ? footer : undefined}
                  />
                </NamedBy>
                <UnderMessage messageId={messageIdOf(item)} />
              </RowBoundary>
            </ItemPlace>
          )
        })}
        {extras?.threadCreations.map(creation => (
          <View key={creation.operationId} style={{ paddingTop: space.md }}>
            <TarnThreadCreationCard creation={creation} />
          </View>
        ))}
        {extras?.workerNotices.map(notice => (
          <View key={notice.id} style={{ paddingTop: space.md }}>
            <WorkerMonitorNoticePill notice={notice} />
          </View>
        ))}
        {!lastText && footer}
      </View>
    </FilesOfTurn>
  )
})

/** Redraws nothing but the names themselves when the computer can be asked again. */
function FilesOfTurn({ id, children }: React.PropsWithChildren<{ id: string }>) {
  const checkOfTurn = use(FileCheckOfTurn)
  const check = useMemo(() => checkOfTurn?.(id) ?? null, [checkOfTurn, id])
  return <MarkdownFileCheck value={check}>{children}</MarkdownFileCheck>
}

/**
 * A turn without steps has no line of work once it is over. The line's place stays, or the words below it would jump
 * under the eyes of who reads them. That it was stopped is said there.
 */
function useLineLeft(items: readonly TurnItem[]): number {
  const [isLeft, setLeft] = useState(false)
  const header = items.find(item => item.type === 'header')
  if (header?.live && !isLeft) setLeft(true)
  return isLeft && !header ? FOLD_LINE_HEIGHT : 0
}

function ItemPlace({ id, above, children }: React.PropsWithChildren<{ id: string; above: number }>) {
  const drawn = use(DrawnItems)
  const [note] = useState(() => (view: ComponentRef<typeof View> | null) => {
    // A cleanup would never be called in browsers.
    if (view) drawn.set(id, view)
    else drawn.delete(id)
  })
  return (
    <View ref={note}>
      {/* No padding: where that changes, a browser doesn't hold the place of who reads the item. */}
      <View style={{ height: above }} />
      {children}
    </View>
  )
}

function UnderMessage({ messageId }: { messageId: string | null }) {
  const Under = use(UnderUserMessage)
  return Under && messageId && <Under messageId={messageId} gutter={sizes.screenPadding} />
}

/** It vanishes for the message that follows, and is taken apart once that one is seen. */
function FooterOfNewest(props: TurnFooterProps) {
  const isNewest = use(TurnStanding) !== 'past'
  const [isKept, setKept] = useState(isNewest)
  if (isNewest && !isKept) setKept(true)
  useEffect(() => {
    if (isKept && !isNewest) return afterPaint(() => setKept(false))
  }, [isKept, isNewest])
  return (
    (isNewest || isKept) && (
      <View style={!isNewest && vanished}>
        <TurnFooter {...props} />
      </View>
    )
  )
}

function isLive(item: TurnItem): boolean {
  return (item.type === 'header' && item.live) || (item.type === 'text' && !!item.streaming)
}

/** The files that came with a message stand in its own row. */
function isTakenByMessage(item: TurnItem, next: TurnItem | undefined): boolean {
  return item.type === 'files' && !!item.own && next?.type === 'user'
}

function spaceAbove(item: TurnItem, before: TurnItem | undefined): number {
  if (isSaidByUser(item)) return space.xl
  if (item.type === 'text') {
    return !before || isSaidByUser(before) || before.type === 'text' ? space.md : space.xs
  }
  return item.type === 'header' || item.type === 'work' ? space.xs : space.md
}

interface ItemRowProps extends Surroundings {
  item: TurnItem
  before: TurnItem | undefined
}

function ItemRow({ item, before, ...around }: ItemRowProps) {
  const { turn, agent, onError, live } = around
  switch (item.type) {
    case 'user': {
      if (item.origin === 'automation') return <AutomationInstructions text={item.text} />
      const files = before && isTakenByMessage(before, item) ? filesOf(before) : undefined
      return (
        <Searched turnId={turn.id} itemId={item.id}>
          <UserMessage item={item} files={files} turnLive={live} />
        </Searched>
      )
    }
    case 'header':
      if (agent) return <TarnbotHeader item={item} agent={agent} />
      return (
        <Searched turnId={turn.id} itemId={item.id}>
          <FoldLine item={item} turn={wholeTurn(turn)} />
        </Searched>
      )
    case 'work':
      return <FoldLine item={item} />
    case 'text':
      return <ReplyRow {...around} item={item} />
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
    case 'outcome':
      return <OutcomeNotice item={item} onError={onError} />
    case 'notice':
      if (item.error) return <ErrorNotice item={item} onPress={() => onError(item)} />
      return <NoticeLine turn={turn} item={item} />
    default:
      // A newer computer may send kinds that this phone doesn't know.
      return null
  }
}

const filesOf = (item: TurnItem): readonly FileEntry[] => (item.type === 'files' ? item.files : [])

function ReplyRow({ item, turn, footer }: Surroundings & { item: TextItem }) {
  const { id, text, streaming, agent: agentName, fileScope } = item
  return (
    <StreamingSegment streaming={streaming}>
      {agentName && (
        <AppText variant="captionMedium" tone="inkSecondary" style={line}>
          {agentName}
        </AppText>
      )}
      <Searched turnId={turn.id} itemId={id}>
        <MarkdownFileScope value={fileScope ?? null}>
          <ReplyBlock itemId={id} text={text} streaming={streaming} turn={wholeTurn(turn)} />
        </MarkdownFileScope>
      </Searched>
      {footer}
    </StreamingSegment>
  )
}

function MediaRow({ media }: Pick<React.ComponentProps<typeof ResultMediaCards>, 'media'>) {
  return <ResultMediaCards media={media} conversationId={use(TranscriptConversationId)} />
}

function NoticeLine({ turn, item }: { turn: Turn; item: NoticeItem }) {
  return (
    <Searched turnId={turn.id} itemId={item.id}>
      <AppText variant="secondary" tone="inkSecondary" style={line}>
        <HighlightedText text={item.text} />
      </AppText>
      {item.unread && <SendAgain turn={turn} />}
    </Searched>
  )
}

function SendAgain({ turn }: { turn: Turn }) {
  const t = useT()
  const isFollowed = use(TurnStanding) === 'past'
  const again = useSendAgain(turn, isFollowed)
  // Only the words can be said anew.
  const hasFiles = turn.items.some(item => item.type === 'files' && item.own)
  if (!again || (isFollowed && hasFiles)) return null
  return (
    <View style={[line, { flexDirection: 'row', paddingTop: space.md }]}>
      <PillButton label={t('Send again')} disabled={again.busy} onPress={again.send} />
    </View>
  )
}

/** Always there: one that came with a search would build the row anew, and fold what the reader had unfolded. */
function Searched({ turnId, itemId, children }: React.PropsWithChildren<{ turnId: string; itemId: string }>) {
  return <InChatItemContext value={{ turnId, itemId }}>{children}</InChatItemContext>
}

const line = { paddingHorizontal: sizes.screenPadding } as const
const vanished = { display: 'none' } as const
