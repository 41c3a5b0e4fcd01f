// The home screen of the chats. The user starts a new chat here by sending its first message.
import { useIsFocused, useRouter } from 'expo-router'
import { useState } from 'react'
import { noProject } from '@/features/sessions/chatProject'
import { chatHref } from '@/features/shell/chatNavigation'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { randomUuid } from '@/platform/random'
import { HomeIntro } from '../home/HomeIntro'
import type { FolderForNewChat } from '../home/workspaceCues'
import { NewChatComposer } from './NewChatComposer'
import { useApplyOneTimeParams } from './useApplyOneTimeParams'
import { useChatSettings } from './useChatSettings'
import { useHeaderStrip } from './useHeaderStrip'
import { useOpenAppsScreen } from './useOpenAppsScreen'

interface NewChatScreenProps extends FolderForNewChat {
  onPickProject: () => void
  /** Called when the first message of a chat has been submitted. */
  onSent: () => void
}

export function NewChatScreen({ onPickProject, onSent, ...folderForNewChat }: NewChatScreenProps) {
  const router = useRouter()
  const focused = useIsFocused()
  useDrawerSwipe()
  // Without a chosen folder the chat belongs to the placeholder from `noProject()`, so the code
  // below can rely on a project being there.
  const projectAndChat = { project: folderForNewChat.project ?? noProject() }
  const settings = useChatSettings(projectAndChat)
  const openApps = useOpenAppsScreen()
  useApplyOneTimeParams(undefined, settings.setImage)
  // Passes the function itself, so React calls it only for the first render. The id then stays the
  // same across renders, which the uploads need: files attached before sending are stored under
  // it.
  const [newChatId, setNewChatId] = useState(randomUuid)
  return (
    <SessionScreen
      {...useHeaderStrip(focused)}
      composer={
        <NewChatComposer
          projectAndChat={projectAndChat}
          copy={folderForNewChat.copy}
          settings={settings}
          focused={focused}
          onOpenApps={openApps}
          onPickProject={onPickProject}
          newChatId={newChatId}
          onSent={() => {
            // Runs after the outbox has been given the message with the old id. The next message
            // then starts a chat of its own instead of landing in the one just sent. `onOpen` must
            // use the id it is handed, because `newChatId` may already belong to the next chat.
            setNewChatId(randomUuid())
            onSent()
          }}
          onOpen={chatId => router.push(chatHref(projectAndChat.project.id, chatId))}
        />
      }
    >
      <HomeIntro {...folderForNewChat} onPickProject={onPickProject} />
    </SessionScreen>
  )
}
