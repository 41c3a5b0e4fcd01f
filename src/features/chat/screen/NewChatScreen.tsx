// The chat home: a chat that starts with the first message.
import { useIsFocused } from 'expo-router'
import { useState } from 'react'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { randomUuid } from '@/platform/random'
import type { Project } from '@/tarn/adapter/records'
import type { CopyChoice } from './chatPlaces'
import { useChatSettings } from './chatSettings'
import { NewChatComposer } from './NewChatComposer'
import { useOpenApps } from './useOpenApps'
import { useRouteWishes } from './useRouteWishes'

interface NewChatScreenProps {
  project: Project
  copy: CopyChoice
  onPickProject: () => void
}

export function NewChatScreen({ project, copy, onPickProject }: NewChatScreenProps) {
  const focused = useIsFocused()
  useDrawerSwipe()
  const settings = useChatSettings({ project })
  const openApps = useOpenApps({ project })
  const [nextId, setNextId] = useState(randomUuid)
  useRouteWishes(undefined, settings.setImage)
  return (
    <SessionScreen
      composer={
        <NewChatComposer
          place={{ project }}
          settings={settings}
          focused={focused}
          onOpenApps={openApps}
          copy={copy}
          onPickProject={onPickProject}
          nextId={nextId}
          onStarted={() => setNextId(randomUuid())}
        />
      }
    />
  )
}
