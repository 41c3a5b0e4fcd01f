// A card for a chat that waits for the user or has replied, or for finished runs of scheduled tasks. A tap opens it.
import { router } from 'expo-router'
import type { ReactElement } from 'react'
import { View, type ViewStyle } from 'react-native'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { TarnbotGroupAvatar } from '@/features/roster/TarnbotGroupAvatar'
import { chatHref, openConversation } from '@/features/shell/chatNavigation'
import { useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import { hasReplied } from '@/tarn/tarnbots/tarnbotStatusDotsAndAlerts'
import { waitingForUserText } from '@/tarn/words/waitingForUserText'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { ProjectTile } from '@/ui/projects/ProjectTile'
import { AppText } from '@/ui/text/AppText'
import {
  centeredSquareStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
  useElevation,
} from '@/ui/theme/theme'
import type { NeedsYouCard } from './needsYouCards'

interface WaitingCardProps {
  card: NeedsYouCard
  projectColorOf: (projectId: string) => string
}

/**
 * The layout is the same for all kinds of cards, and `cardContentOf` supplies what differs. Only
 * the dot depends on the kind here: it marks cards that wait for the user, not replies or finished
 * runs.
 */
export function WaitingCard({ card, projectColorOf }: WaitingCardProps) {
  const t = useT()
  const styles = useStyles()
  const { flat } = useElevation()
  const { inkHint } = useColors()
  const { figure, title, detail, open } = cardContentOf(card, projectColorOf, t)
  return (
    <RowButton
      role="button"
      aria-label={joinAccessibilityLabel(t, title, detail)}
      onPress={() => {
        haptics.selection()
        open()
      }}
      highlight="surface"
      style={[styles.card, flat]}
    >
      <View style={styles.figure}>{figure}</View>
      <View style={styles.texts}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={1}>
          {title}
        </AppText>
        <AppText variant="secondary" tone="inkSecondary" numberOfLines={1}>
          {detail}
        </AppText>
      </View>
      {(card.kind === 'waiting' || card.kind === 'hub') && <View style={styles.dot} />}
      <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
    </RowButton>
  )
}

/** A card behind another one. Only its edge is visible. */
export function StackedCardEdge({ style }: { style: ViewStyle }) {
  // Shares the `card` style with the front card, so that the edges match. `covered` pins it to the
  // top and both sides and lets touches through. The caller has to set `bottom`, which determines
  // the height. `style` comes last and can therefore override everything else.
  const styles = useStyles()
  const { flat } = useElevation()
  return <View style={[styles.card, flat, styles.covered, style]} />
}

/**
 * What differs between the kinds of cards. `open` is called only on a press, so building the
 * content doesn't navigate.
 */
interface CardContent {
  figure: ReactElement
  title: string
  detail: string
  open: () => void
}

/**
 * Handles the two kinds without a conversation row first. After these early returns, TypeScript
 * knows that the card is 'waiting' or 'replied' and has a `row`.
 */
function cardContentOf(
  card: NeedsYouCard,
  projectColorOf: (projectId: string) => string,
  t: ReturnType<typeof useT>,
): CardContent {
  if (card.kind === 'runs') {
    return {
      figure: <Icon name="clock" size={sizes.iconLg} />,
      title: t('Scheduled tasks'),
      detail: t('{n} runs finished', { n: card.count }),
      open: () => router.push('/automations'),
    }
  }
  if (card.kind === 'hub') {
    const { id: threadId, hubId, name, own, waiting } = card.hubChat
    // The thread is named only if the hub chat isn't the user's own. A chat 'c3' in hub 'h' gives
    // { hubId: 'h', threadId: 'c3' }, or just { hubId: 'h' } with `own` set.
    const params = own ? { hubId } : { hubId, threadId }
    return {
      figure: <Icon name="layers" size={sizes.iconLg} />,
      title: name,
      detail: waitingForUserText(waiting),
      open: () => openConversation({ pathname: '/hub-chat/[hubId]', params }, '/'),
    }
  }
  const { row } = card
  // A Tarnbot is also unread if it has failed or was stopped before it could reply.
  const hasReply = row.kind !== 'tarnbot' || hasReplied(row.tarnbot)
  // For Tarnbots and rooms only, as chats show the text for what they wait for. 'No reply' can
  // appear only for a Tarnbot, because `hasReply` is true for every other kind of row.
  const statusText = card.kind === 'waiting' ? t('Needs you') : hasReply ? t('Replied') : t('No reply')
  // Each case returns and nothing follows the switch. In strict mode, a new kind of row is
  // therefore a type error until it has a case here.
  switch (row.kind) {
    case 'chat': {
      // `needsYou` lists a chat only while it waits for the user, so `waiting` describes the
      // reason and no status text is needed.
      const { id, projectId, title, waiting } = row.chat
      return {
        figure: row.project ? (
          <ProjectTile name={row.project} color={projectColorOf(projectId)} size={28} />
        ) : (
          <TarnMark size={26} />
        ),
        title,
        detail: waitingForUserText(waiting),
        open: () => openConversation(chatHref(projectId, id), '/'),
      }
    }
    case 'tarnbot': {
      // Renamed so that the shorthand in `params` matches the `[tarnbotId]` part of the route. The
      // room below does the same with `roomId`.
      const { id: tarnbotId, name, mascot, color } = row.tarnbot
      return {
        figure: <TarnbotAvatar icon={mascot} color={color} size={32} />,
        title: name,
        detail: statusText,
        open: () => openConversation({ pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId } }, '/'),
      }
    }
    case 'room': {
      const { id: roomId, name, members } = row.room
      return {
        figure: <TarnbotGroupAvatar members={members} size={32} />,
        title: name,
        detail: statusText,
        open: () => openConversation({ pathname: '/tarnbot-room/[roomId]', params: { roomId } }, '/'),
      }
    }
  }
}

/**
 * `texts` takes the width that the figure, dot and chevron leave. Its `minWidth` of 0 lets it
 * shrink below the length of a title, which is then cut off instead of pushing the chevron out.
 */
const useStyles = themedStyles(colors => ({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: 68,
    paddingHorizontal: space.xl,
    borderRadius: radii.cardGroup,
    backgroundColor: colors.popoverSolid,
    ...RADIUS_CURVE,
  },
  covered: { position: 'absolute', top: 0, left: 0, right: 0, pointerEvents: 'none' },
  figure: centeredSquareStyle(34),
  texts: { flex: 1, minWidth: 0 },
  dot: {
    width: sizes.dot,
    height: sizes.dot,
    borderRadius: radii.pill,
    backgroundColor: colors.accent,
  },
}))
