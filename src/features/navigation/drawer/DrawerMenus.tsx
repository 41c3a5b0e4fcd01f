// What a long press on a chat or a project offers.
import { router } from 'expo-router'
import { useState } from 'react'
import { useHubs } from '@/features/hubs/list/useHubs'
import {
  type ProjectNotificationMode,
  usePinnedProjectIds,
  useProjectNotificationPrefs,
} from '@/features/projects/projectPreferences'
import type { RecentChat } from '@/features/sessions/recentConversations'
import { useSessionActions } from '@/features/sessions/useSessionActions'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { openNewChat } from '@/features/shell/navigate'
import { type ShellTextKey, useShellT } from '@/features/shell/places/shellTexts'
import { afterMenu } from '@/features/transcript/menus/afterMenu'
import { useT } from '@/i18n'
import type { SessionSummary } from '@/tarn/adapter/records'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/choices'
import type { DrawerProject } from './drawerData'
import { type DrawerWays, rowKeyOf } from './useDrawerWays'

interface MenuProps {
  onClose: () => void
  ways: DrawerWays
}

/** What a menu was opened for, also while it slides away. */
function useLast<Of>(of: Of | null): Of | null {
  const [last, setLast] = useState(of)
  if (of && of !== last) setLast(of)
  return of ?? last
}

/** `row` is null while no menu is asked for. */
export function ChatRowMenu({ row, ...menu }: MenuProps & { row: RecentChat | null }) {
  const last = useLast(row)
  return last && <MenuOfChat key={last.key} {...menu} open={row !== null} chat={last.chat} />
}

interface MenuOfChatProps extends MenuProps {
  open: boolean
  chat: SessionSummary
}

function MenuOfChat({ chat: held, open, onClose, ways }: MenuOfChatProps) {
  const t = useT()
  // It may be renamed or pinned at the computer meanwhile.
  const chat = useInWorkspace(({ sessions }) => sessions.find(({ id }) => id === held.id)) ?? held
  const { pinned } = chat
  const { rename, togglePin, archive, remove } = useSessionActions(({ id }) => {
    if (rowKeyOf(ways.path()) === `chat:${id}`) openNewChat()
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
          { label: t('Rename'), icon: 'edit', onPress: () => afterMenu(() => void rename(chat)) },
        ],
        [
          { label: t('Archive'), icon: 'archive', onPress: () => void archive(chat) },
          {
            label: t('Delete'),
            icon: 'trash',
            destructive: true,
            onPress: () => afterMenu(() => void remove(chat)),
          },
        ],
      ]}
    />
  )
}

const NOTIFICATION_CHOICES: readonly (readonly [ProjectNotificationMode, ShellTextKey])[] = [
  ['all', 'drawer.notifyAll'],
  ['needs-you', 'drawer.notifyNeedsYou'],
  ['muted', 'drawer.notifyNothing'],
]

/** `project` is null while no menu is asked for. */
export function ProjectMenu({ project, ...menu }: MenuProps & { project: DrawerProject | null }) {
  const last = useLast(project)
  return last && <MenuOfProject {...menu} open={project !== null} project={last} />
}

interface MenuOfProjectProps extends MenuProps {
  open: boolean
  project: DrawerProject
}

function MenuOfProject({ project, open, onClose, ways }: MenuOfProjectProps) {
  const t = useT()
  const shellT = useShellT()
  const { isPinned, togglePinned } = usePinnedProjectIds()
  const { modeOf, setMode } = useProjectNotificationPrefs()
  const { id: projectId, name } = project
  const pinned = isPinned(projectId)
  const isHub = useHubs(false).hubs?.some(({ id }) => id === projectId)
  const page = isHub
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
            onPress: () => ways.visit(() => openNewChat({ projectId })),
          },
          {
            label: shellT('drawer.openProject'),
            icon: 'layers',
            onPress: () => ways.visit(() => router.push(page)),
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
