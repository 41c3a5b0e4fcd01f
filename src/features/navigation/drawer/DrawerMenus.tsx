// Menus that open when the user touches and holds a chat or a project in the drawer.
import { router, useGlobalSearchParams } from 'expo-router'
import { useState } from 'react'
import { useHubs } from '@/features/hubs/list/useHubs'
import {
  type ProjectNotificationMode,
  usePinnedProjectIds,
  useProjectNotificationPrefs,
} from '@/features/projects/preferencesByProject'
import type { RecentChatEntry } from '@/features/sessions/recentConversations'
import { useSessionActions } from '@/features/sessions/useSessionActions'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { openNewChat } from '@/features/shell/chatNavigation'
import { type AppShellTextKey, useShellT } from '@/features/shell/places/appShellTexts'
import { runAfterMenuCloses } from '@/features/transcript/menus/runAfterMenuCloses'
import { useT } from '@/i18n'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/menuSections'
import { clearRememberedChatPath } from '../tabs/navigateToTab'
import type { DrawerProject } from './drawerItems'
import { type DrawerNavigation, drawerRowKeyForPath } from './useDrawerNavigation'

interface MenuProps {
  onClose: () => void
  navigation: DrawerNavigation
}

/** Returns the latest value that wasn't null, so that a menu keeps its content while it slides out. */
function useLastNonNull<Value>(value: Value | null): Value | null {
  const [last, setLast] = useState(value)
  if (value && value !== last) setLast(value)
  return value ?? last
}

/** The menu is open while `row` isn't null. */
export function DrawerChatMenu({ row, ...menu }: MenuProps & { row: RecentChatEntry | null }) {
  const last = useLastNonNull(row)
  return last && <ChatMenuSheet key={last.key} {...menu} open={row !== null} chat={last.chat} />
}

interface ChatMenuSheetProps extends MenuProps {
  open: boolean
  chat: SessionSummary
}

function ChatMenuSheet({ chat: openedChat, open, onClose, navigation }: ChatMenuSheetProps) {
  const t = useT()
  // Use the current data, because the chat may be renamed or pinned on the computer while its menu is open.
  const chat =
    useWorkspaceSelector(({ sessions }) => sessions.find(({ id }) => id === openedChat.id)) ?? openedChat
  const { pinned } = chat
  // A worker's chat can also be open on the page of its coordinated project.
  const { threadId } = useGlobalSearchParams()
  const { rename, togglePin, archive, remove } = useSessionActions(({ id }) => {
    // Called after the chat was archived or deleted. The computer's lists don't report this for a chat that was never
    // sent, so the chat tab is reset here.
    clearRememberedChatPath(id)
    const path = navigation.path()
    const isOpen =
      drawerRowKeyForPath(path) === `chat:${id}` || (path.startsWith('/hub-chat/') && threadId === id)
    if (isOpen) openNewChat()
  })
  return (
    <ChoiceSheet
      open={open}
      onClose={onClose}
      title={chat.title}
      sections={[
        [
          {
            label: pinned ? t('Unpin') : t('Pin'),
            icon: pinned ? 'unpin' : 'pin',
            onPress: () => void togglePin(chat),
          },
          { label: t('Rename'), icon: 'edit', onPress: () => runAfterMenuCloses(() => void rename(chat)) },
        ],
        [
          { label: t('Archive'), icon: 'archive', onPress: () => void archive(chat) },
          {
            label: t('Delete'),
            icon: 'trash',
            destructive: true,
            onPress: () => runAfterMenuCloses(() => void remove(chat)),
          },
        ],
      ]}
    />
  )
}

const NOTIFICATION_CHOICES: readonly (readonly [ProjectNotificationMode, AppShellTextKey])[] = [
  ['all', 'drawer.notifyAll'],
  ['needs-you', 'drawer.notifyNeedsYou'],
  ['muted', 'drawer.notifyNothing'],
]

/** The menu is open while `project` isn't null. */
export function DrawerProjectMenu({ project, ...menu }: MenuProps & { project: DrawerProject | null }) {
  const last = useLastNonNull(project)
  return last && <ProjectMenuSheet {...menu} open={project !== null} project={last} />
}

interface ProjectMenuSheetProps extends MenuProps {
  open: boolean
  project: DrawerProject
}

function ProjectMenuSheet({ project, open, onClose, navigation }: ProjectMenuSheetProps) {
  const t = useT()
  const shellT = useShellT()
  const { isPinned, togglePinned } = usePinnedProjectIds()
  const { modeOf, setMode } = useProjectNotificationPrefs()
  const { id: projectId, name } = project
  const pinned = isPinned(projectId)
  const isHub = useHubs(false).hubs?.some(({ id }) => id === projectId)
  const projectPage = isHub
    ? { pathname: '/hubs/[hubId]' as const, params: { hubId: projectId } }
    : { pathname: '/projects/[projectId]' as const, params: { projectId } }
  return (
    <ChoiceSheet
      open={open}
      onClose={onClose}
      title={name}
      sections={[
        [
          {
            label: shellT('drawer.newChat'),
            icon: 'compose',
            onPress: () => navigation.visit(() => openNewChat({ projectId })),
          },
          {
            label: shellT('drawer.openProject'),
            icon: 'layers',
            onPress: () => navigation.visit(() => router.push(projectPage)),
          },
          {
            label: pinned ? t('Unpin') : t('Pin'),
            icon: pinned ? 'unpin' : 'pin',
            onPress: () => togglePinned(projectId),
          },
        ],
        NOTIFICATION_CHOICES.map(([mode, text]): ChoiceItem => {
          return {
            label: shellT(text),
            icon: 'notifications',
            selected: modeOf(projectId) === mode,
            onPress: () => setMode(projectId, mode),
          }
        }),
      ]}
    />
  )
}
