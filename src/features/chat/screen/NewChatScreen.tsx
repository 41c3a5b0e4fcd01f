// The chat home: a chat that starts with its first message.
import { useIsFocused, useRouter } from 'expo-router'
import { useState } from 'react'
import { noProject } from '@/features/sessions/chatPlace'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { chatHref } from '@/features/shell/navigate'
import { randomUuid } from '@/platform/random'
import { HomeIntro } from '../home/HomeIntro'
import type { NewChatPlace } from '../home/workspaceCues'
import { useChatSettings } from './chatSettings'
import { NewChatComposer } from './NewChatComposer'
import { useOpenApps } from './useOpenApps'
import { useRouteWishes } from './useRouteWishes'
import { useStripBelow } from './useStripBelow'

interface NewChatScreenProps extends NewChatPlace {
  onPickProject: () => void
}

export function NewChatScreen({ onPickProject, ...where }: NewChatScreenProps) {
  const router = useRouter()
  const focused = useIsFocused()
  useDrawerSwipe()
  const place = { project: where.project ?? noProject() }
  const settings = useChatSettings(place)
  const openApps = useOpenApps()
  useRouteWishes(undefined, settings.setImage)
  const [nextId, setNextId] = useState(randomUuid)
  return (
    <SessionScreen
      {...useStripBelow(focused)}
      composer={
        <NewChatComposer
          place={place}
          copy={where.copy}
          settings={settings}
          focused={focused}
          onOpenApps={openApps}
          onPickProject={onPickProject}
          nextId={nextId}
          onSent={() => setNextId(randomUuid())}
          onOpen={chatId => router.push(chatHref(place.project.id, chatId))}
        />
      }
    >
      <HomeIntro {...where} onPickProject={onPickProject} />
    </SessionScreen>
  )
}
