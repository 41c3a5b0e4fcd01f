// The options of an open chat, behind the button at the end of its header.
import { router } from 'expo-router'
import { type ReactElement, useState } from 'react'
import { useSessionActions } from '@/features/sessions/useSessionActions'
import { openNewChat } from '@/features/shell/navigate'
import { afterMenu } from '@/features/transcript/menus/afterMenu'
import { UsageSheet } from '@/features/usage/UsageSheet'
import { useT } from '@/i18n'
import type { Project, SessionSummary } from '@/tarn/adapter/records'
import { ask } from '@/ui/dialogs/dialogQueue'
import type { ChoiceItem, ChoiceSection } from '@/ui/menus/choices'
import { GlassMenu } from '@/ui/menus/GlassMenu'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { ChatFilesSheet } from '../files/ChatFilesSheet'
import { RecapSheet } from '../recap/RecapSheet'
import { GuestShareSheet } from '../share/GuestShareSheet'

interface ChatMenuProps {
  project: Project
  sessionId: string
  /** Missing until the workspace lists the chat. */
  session?: SessionSummary
  /** It stands in an agent's own project, and may be what the agent speaks through. Default false. */
  isAgents?: boolean
  worktreePath?: string
  harness?: string
  /** Changed files where the chat works; 0 while it is not known. */
  changed: number
  onSearch?: () => void
  /** Opens the list of all apps unless given. */
  onOpenApps?: () => void
}

/** Each chat has a menu of its own: what was open in one must not show in the next. */
export function ChatMenu(props: ChatMenuProps) {
  return <MenuOfChat key={props.sessionId} {...props} />
}

function MenuOfChat(props: ChatMenuProps) {
  const t = useT()
  const { sessionId, session, project, worktreePath } = props
  const [sheet, openSheet] = useState<Sheet | null>(null)
  const sections = useSections(props, openSheet)
  const close = () => openSheet(null)
  const sheets: Readonly<Record<Sheet, (open: boolean) => ReactElement>> = {
    share: open => <GuestShareSheet open={open} onClose={close} sessionId={sessionId} />,
    files: open => <ChatFilesSheet open={open} onClose={close} sessionId={sessionId} />,
    usage: open => <UsageSheet open={open} onClose={close} />,
    recap: open => (
      <RecapSheet
        open={open}
        onClose={close}
        sessionId={sessionId}
        title={session?.title}
        cwd={worktreePath || project.path}
      />
    ),
  }
  return (
    <>
      <GlassMenu
        label={t('Chat options')}
        title={session?.title || t('Chat')}
        sections={sections}
        popoverWidth={268}
      />
      {SHEETS.map(name => (
        <FromFirstOpening key={name} open={sheet === name}>
          {() => sheets[name](sheet === name)}
        </FromFirstOpening>
      ))}
    </>
  )
}

const SHEETS = ['share', 'files', 'usage', 'recap'] as const
type Sheet = (typeof SHEETS)[number]

function useSections(props: ChatMenuProps, openSheet: (sheet: Sheet) => void): readonly ChoiceSection[] {
  const t = useT()
  const { project, session, isAgents, worktreePath, harness, changed, onSearch, onOpenApps } = props
  const { rename, togglePin, archive, remove } = useChangesOf(props)
  const projectId = project.id
  const inWorktree = worktreePath ? { worktreePath } : {}
  const unlisted = !session || isAgents

  const opens = (sheet: Sheet) => () => afterMenu(() => openSheet(sheet))
  const search: ChoiceItem[] = onSearch
    ? [{ label: t('Search in chat'), icon: 'search', onPress: () => afterMenu(onSearch) }]
    : []
  const filesOfProject: ChoiceItem[] = [
    {
      label: t('Files'),
      icon: 'file',
      onPress: () => router.push({ pathname: '/files', params: { projectId, ...inWorktree } }),
    },
    {
      label: changed > 0 ? t('Changes ({n})', { n: changed }) : t('Changes'),
      icon: 'branch',
      onPress: () =>
        router.push({
          pathname: '/changes',
          params: { projectId, ...inWorktree, ...(harness && { harness }) },
        }),
    },
  ]
  const openProject: ChoiceItem = {
    label: t('Project: {name}', { name: project.name }),
    icon: 'folder',
    onPress: () => router.push({ pathname: '/projects/[projectId]', params: { projectId } }),
  }
  return [
    [
      { label: t('Share'), icon: 'share', onPress: opens('share') },
      ...search,
      { label: t('Chat files'), icon: 'folder', onPress: opens('files') },
      { label: t('Connectors'), icon: 'plug', onPress: onOpenApps ?? (() => router.push('/apps')) },
      {
        label: session?.pinned ? t('Unpin') : t('Pin'),
        icon: session?.pinned ? 'unpin' : 'pin',
        disabled: unlisted,
        onPress: togglePin,
      },
      { label: t('Rename'), icon: 'edit', disabled: unlisted, onPress: () => afterMenu(rename) },
      ...(project.container ? [] : filesOfProject),
      { label: t('Usage'), icon: 'metrics', onPress: opens('usage') },
      { label: t('Recap'), icon: 'note', onPress: opens('recap') },
      ...(project.container ? [] : [openProject]),
    ],
    [
      { label: t('Archive'), icon: 'archive', disabled: unlisted, onPress: () => afterMenu(archive) },
      {
        label: t('Delete'),
        icon: 'trash',
        destructive: true,
        disabled: unlisted,
        onPress: () => afterMenu(remove),
      },
    ],
  ]
}

function useChangesOf({ project, session }: ChatMenuProps) {
  const t = useT()
  const actions = useSessionActions(() => openNewChat(project.container ? {} : { projectId: project.id }))
  const title = session?.title ?? ''
  return {
    rename: () => session && void actions.rename(session),
    togglePin: () => session && void actions.togglePin(session),
    remove: () => session && void actions.remove(session),
    async archive() {
      const sure = await ask({
        title: t('Archive “{title}”?', { title }),
        message: t('It moves to the archive in Tarn on your computer.'),
        confirm: t('Archive'),
      })
      if (sure && session) await actions.archive(session)
    },
  }
}
