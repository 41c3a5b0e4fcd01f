// Placeholder for a chat whose page can't be shown yet: the header, and the messages that this phone is still sending.
import type { ReactNode } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useConnectionBelow } from '@/features/connection/ConnectionBanner'
import { useOutgoing } from '@/features/sessions/outgoingMessages'
import { useChatSummary } from '@/features/sessions/useWorkspace'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { TranscriptLoading } from '@/features/transcript/list/TranscriptLoading'
import { UserMessageBubble } from '@/features/transcript/rows/UserMessageBubble'
import { useT } from '@/i18n'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { AppText } from '@/ui/text/AppText'
import { space, useColors } from '@/ui/theme/theme'

/**
 * The title from the chat list wins over the one in the route, which covers a chat that isn't
 * listed yet. Children replace the outgoing messages entirely: `ChatRoute` passes a redirect this
 * way when it can't find the project, and the header with its back button stays usable meanwhile.
 */
export function ChatPlaceholder({ children }: { children?: ReactNode }) {
  const t = useT()
  const { sessionId = '', title } = useRouteParams<{ sessionId?: string; title?: string }>()
  const chat = useChatSummary(sessionId)
  return (
    <SessionScreen
      {...useConnectionBelow()}
      leading={{ icon: 'back', label: t('Back'), onPress: leaveScreen }}
      title={chat?.title ?? title}
    >
      {children ?? <OutgoingMessages sessionId={sessionId} />}
    </SessionScreen>
  )
}

/**
 * A long press on these bubbles does nothing. Defined outside the component, so the handler is the
 * same on each render.
 */
const noop = () => {}

/**
 * Shows the general loading state if nothing is being sent, otherwise the texts with a spinner
 * below. A message with files but no text gets no bubble, yet still counts in `length`: if it is
 * the only one, just the spinner appears.
 */
function OutgoingMessages({ sessionId }: { sessionId: string }) {
  const { muted } = useColors()
  const { top } = useSessionInsets()
  const messages = useOutgoing(sessionId)
  if (messages.length === 0) return <TranscriptLoading />
  return (
    <View style={{ paddingTop: top + space.xl, gap: space.xl }}>
      {/* Files are shown only once the chat itself appears. */}
      {messages.map(
        ({ id, text }) =>
          text !== '' && (
            <UserMessageBubble key={id} onLongPress={noop}>
              <AppText tone="ink">{text}</AppText>
            </UserMessageBubble>
          ),
      )}
      <ActivityIndicator color={muted} />
    </View>
  )
}
