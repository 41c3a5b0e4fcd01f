// Provisional: the computer's projects and chats in one plain list, until the real home takes this address.
import { useRouter } from 'expo-router'
import { FlatList, Pressable, View } from 'react-native'
import { chatHref } from '@/features/chat/navigate'
import { Composer } from '@/features/composer/Composer'
import { NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { outgoing, useDraftKey } from '@/features/sessions/outgoing'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { randomUuid } from '@/platform/random'
import type { Project, SessionSummary } from '@/tarn/adapter/records'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { relativeTime } from '@/ui/time/timeWords'

/**
 * Shows the projects as the header of the chats' list, so that both scroll as one, and hangs a
 * composer for new chats on the screen's frame. A message sent there goes to the outbox under an
 * id made on the phone, and the screen moves to the new chat once the outbox has taken it. Tapping
 * a chat line leads to the same kind of address, built from that chat's own project and id.
 */
export function PlainHome() {
  useDrawerSwipe()
  const { projects, sessions } = useWorkspace()
  const { pageTop, bottom } = useSessionInsets()
  return (
    <SessionScreen title="Tarn" composer={<NewChatComposer />}>
      <FlatList
        contentContainerStyle={{
          paddingTop: pageTop,
          paddingBottom: bottom,
          paddingHorizontal: space.lg,
        }}
        ListHeaderComponent={
          <View>
            {projects.map(project => (
              <ProjectLine key={project.id} project={project} />
            ))}
          </View>
        }
        data={sessions}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => <ChatLine session={item} />}
      />
    </SessionScreen>
  )
}

function NewChatComposer() {
  const router = useRouter()
  const startChat = async (text: string, attachments: readonly Attachment[]) => {
    // The id is made before anything is sent, because the outbox entry and the address opened
    // below must name the same conversation.
    const conversationId = randomUuid()
    const start = { projectId: null, choice: {} }
    // Awaited before the navigation: if the outbox rejects, the push doesn't run and the failure
    // goes back to the composer through `onSend`.
    await outgoing.outbox.submitMessage({ conversationId, text, attachments, start })
    router.push(chatHref(NO_PROJECT_ID, conversationId))
  }
  return <Composer draftKey={useDraftKey()} sendsOffline onSend={startChat} />
}

/**
 * A project without a branch shows its path alone: `filter(Boolean)` drops the gap before joining,
 * so "main" and "/code/app" give "main · /code/app", and no branch gives just "/code/app".
 */
function ProjectLine({ project }: { project: Project }) {
  return (
    <View style={lineStyle}>
      <AppText variant="title">{project.name}</AppText>
      <AppText tone="muted">{[project.branch, project.path].filter(Boolean).join(' · ')}</AppText>
    </View>
  )
}

function ChatLine({ session }: { session: SessionSummary }) {
  const router = useRouter()
  const { id, projectId, title, modelName, updatedAt, busy } = session
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={title}
      style={lineStyle}
      onPress={() => router.push(chatHref(projectId, id))}
    >
      <AppText tone={busy ? 'accent' : 'content'}>{title}</AppText>
      <AppText tone="muted">{`${modelName ?? session.model} · ${relativeTime(updatedAt)}`}</AppText>
    </Pressable>
  )
}

/**
 * Stands below the components that use it, which works because they read it only when they render,
 * after the module has run.
 */
const lineStyle = { paddingVertical: space.sm }
