// What a chat shows before its first message: a greeting, where the chat will work, and what waits elsewhere.
import { router, useLocalSearchParams } from 'expo-router'
import { useEffect, useState } from 'react'
import { useUnseenRuns } from '@/features/automations/unseenRuns'
import { homeProject } from '@/features/sessions/chatPlace'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { useTarnbotRoster } from '@/features/tarnbots/roster'
import { useUnreadTarnbots } from '@/features/tarnbots/unread'
import { recentConversations } from '@/features/workspace/recentConversations'
import type { Project } from '@/tarn/adapter/records'
import { haptics } from '@/ui/haptics'
import { onProjectPick } from '@/ui/projects/projectPick'
import { HomeMiddle } from './HomeMiddle'
import { type NeedsYouCard, needsYou } from './needsYou'
import type { NewChatPlace } from './workspaceCues'

export interface HomeIntroProps extends NewChatPlace {
  /** Opens the list of projects unless given. */
  onPickProject?: () => void
}

export function HomeIntro({ onPickProject, ...given }: HomeIntroProps) {
  const { projects } = useWorkspace()
  const place = useNewChatPlace(given)
  const cards = useNeedsYou()
  const pickProject = () => {
    haptics.selection()
    if (onPickProject) return onPickProject()
    const { project } = place
    router.push({ pathname: '/projects', params: { pick: '1', ...(project && { current: project.id }) } })
  }
  return (
    <HomeMiddle
      {...place}
      cards={cards}
      colorOf={projectId => projects.find(({ id }) => id === projectId)?.color ?? ''}
      hasProjects={projects.length > 0}
      onPickProject={pickProject}
    />
  )
}

/** What is given counts before what the user picked, and that before the address. */
function useNewChatPlace(given: NewChatPlace): NewChatPlace {
  const { projects } = useWorkspace()
  const route = useLocalSearchParams<{ projectId?: string; copy?: string; copyName?: string }>()
  const picked = usePickedProject(`${route.projectId}\n${route.copy}`)
  const project: Project | undefined =
    given.project && !given.project.container
      ? given.project
      : homeProject(projects, picked ?? route.projectId)
  const fromRoute = project && route.projectId ? route : {}
  return { project, copy: given.copy ?? fromRoute.copy, copyName: given.copyName ?? fromRoute.copyName }
}

/** The project picked last on another screen; forgotten once the address names another place. */
function usePickedProject(address: string): string | null {
  const [picked, setPicked] = useState<{ at: string; id: string | null }>({ at: address, id: null })
  if (picked.at !== address) setPicked({ at: address, id: null })
  useEffect(() => onProjectPick(id => setPicked({ at: address, id })), [address])
  return picked.at === address ? picked.id : null
}

function useNeedsYou(): NeedsYouCard[] {
  const { projects, routeProjects, tarnbots, sessions } = useWorkspace()
  const unreadTarnbots = useUnreadTarnbots(tarnbots)
  const { rooms, unreadRooms } = useTarnbotRoster()
  const newRuns = useUnseenRuns()
  const containers = routeProjects.filter(({ container }) => container)
  const rows = recentConversations({
    chats: sessions,
    projects: [...containers, ...projects],
    tarnbots,
    rooms,
  })
  const unread = new Set([
    ...[...unreadTarnbots].map(id => `tarnbot:${id}`),
    ...[...unreadRooms].map(id => `room:${id}`),
  ])
  return needsYou({ rows, unread, newRuns })
}
