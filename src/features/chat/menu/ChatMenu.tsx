// The options menu of an open chat, at the end of its header.
import { router } from 'expo-router'
import { type ReactElement, useState } from 'react'
import { useSessionActions } from '@/features/sessions/useSessionActions'
import { runAfterMenuCloses } from '@/features/transcript/menus/runAfterMenuCloses'
import { UsageSheet } from '@/features/usage/UsageSheet'
import { useT } from '@/i18n'
import type { Project, SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { ask } from '@/ui/dialogs/dialogQueue'
import { GlassMenu } from '@/ui/menus/GlassMenu'
import type { ChoiceItem, ChoiceSection } from '@/ui/menus/menuSections'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { ChatFilesSheet } from '../files/ChatFilesSheet'
import { RecapSheet } from '../recap/RecapSheet'
import { GuestShareSheet } from '../share/GuestShareSheet'
import { useOpenNextChat } from '../useOpenNextChat'

interface ChatMenuProps {
  project: Project
  sessionId: string
  /** Undefined until the workspace lists the chat. */
  session?: SessionSummary
  /**
   * True if the chat belongs to an agent's own project. The menu then can't rename, pin, archive or delete it, because
   * the agent may need it to talk to the user.
   */
  isOwnedByAgent?: boolean
  worktreePath?: string
  harness?: string
  /** Number of changed files in the chat's working copy; 0 while unknown. */
  changedFileCount: number
  onSearch?: () => void
  /** Default: opens the list of all apps. */
  onOpenApps?: () => void
}

/** Each chat has its own menu, so that a sheet opened in one chat doesn't show in the next. */
export function ChatMenu(props: ChatMenuProps) {
  // A changed `key` makes React unmount the old menu and mount a new one, which sets `sheet` back
  // to null and builds the wrappers around the sheets anew.
  return <ChatMenuWithSheets key={props.sessionId} {...props} />
}

/**
 * Holds the name of the open sheet and hands the setter to the menu items. Because it is one name
 * and not a flag per sheet, two sheets can't be open at the same time: opening one closes the
 * other.
 */
function ChatMenuWithSheets(props: ChatMenuProps) {
  const t = useT()
  const { sessionId, session, project, worktreePath } = props
  const [sheet, openSheet] = useState<Sheet | null>(null)
  const sections = useMenuSections(props, openSheet)
  const close = () => openSheet(null)
  // Maps each name to a function, so that a sheet's element is created only when its wrapper asks
  // for it. The `Record` type turns a name added to `SHEETS` into a type error until it has an
  // entry here.
  const sheets: Readonly<Record<Sheet, (open: boolean) => ReactElement>> = {
    share: open => <GuestShareSheet open={open} onClose={close} sessionId={sessionId} />,
    files: open => <ChatFilesSheet open={open} onClose={close} sessionId={sessionId} />,
    usage: open => <UsageSheet open={open} onClose={close} />,
    // `||` also skips an empty `worktreePath`, so `cwd` falls back to the project's own folder
    // while no other copy is known.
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
  // With `sheet` at "files", one wrapper gets `open` as true and the others get false. The sheet
  // inside receives the same value, so one that is still mounted learns that it has to close.
  return (
    <>
      <GlassMenu
        label={t('Chat options')}
        title={session?.title || t('Chat')}
        sections={sections}
        popoverWidth={268}
      />
      {SHEETS.map(name => (
        <MountOnFirstOpen key={name} open={sheet === name}>
          {() => sheets[name](sheet === name)}
        </MountOnFirstOpen>
      ))}
    </>
  )
}

/**
 * `as const` keeps the literal names, from which `Sheet` is derived. The component above can read
 * this constant although it is declared later, because it does so only while rendering, after the
 * module has loaded.
 */
const SHEETS = ['share', 'files', 'usage', 'recap'] as const
type Sheet = (typeof SHEETS)[number]

/**
 * Builds two sections, with archive and delete in the second. Items that can't be used on this
 * chat stay visible but disabled, while items that make no sense for a container project are left
 * out.
 */
function useMenuSections(props: ChatMenuProps, openSheet: (sheet: Sheet) => void): readonly ChoiceSection[] {
  const t = useT()
  const { project, session, isOwnedByAgent, worktreePath, harness, changedFileCount, onSearch, onOpenApps } =
    props
  const { rename, togglePin, archive, remove } = useChatActions(props)
  const projectId = project.id
  // Spread into the route params below, so that the key is absent, not undefined or empty, when
  // there is no separate copy.
  const worktreeParams = worktreePath ? { worktreePath } : {}
  // Also true while the workspace doesn't list the chat yet, because the actions need its summary
  // and do nothing without it.
  const isReadOnly = !session || isOwnedByAgent

  // Returns a press handler, so `openAfterMenu('share')` can be called during rendering without
  // opening anything.
  const openAfterMenu = (sheet: Sheet) => () => runAfterMenuCloses(() => openSheet(sheet))
  // Without `onSearch` this is an empty list, and spreading it below adds no item, not even a
  // disabled one.
  const searchItems: ChoiceItem[] = onSearch
    ? [{ label: t('Search in chat'), icon: 'search', onPress: () => runAfterMenuCloses(onSearch) }]
    : []
  const projectFileItems: ChoiceItem[] = [
    {
      label: t('Files'),
      icon: 'file',
      onPress: () => router.push({ pathname: '/files', params: { projectId, ...worktreeParams } }),
    },
    {
      label: changedFileCount > 0 ? t('Changes ({n})', { n: changedFileCount }) : t('Changes'),
      icon: 'branch',
      // Spreading an undefined or empty `harness` adds no key, so the route gets the param only if
      // there is a value.
      onPress: () =>
        router.push({
          pathname: '/changes',
          params: { projectId, ...worktreeParams, ...(harness && { harness }) },
        }),
    },
  ]
  const projectItem: ChoiceItem = {
    label: t('Project: {name}', { name: project.name }),
    icon: 'folder',
    onPress: () => router.push({ pathname: '/projects/[projectId]', params: { projectId } }),
  }
  // For a container project, files, changes and the project item drop out and the others keep
  // their order.
  return [
    [
      { label: t('Share'), icon: 'share', onPress: openAfterMenu('share') },
      ...searchItems,
      { label: t('Chat files'), icon: 'folder', onPress: openAfterMenu('files') },
      { label: t('Connectors'), icon: 'plug', onPress: onOpenApps ?? (() => router.push('/apps')) },
      {
        label: session?.pinned ? t('Unpin') : t('Pin'),
        icon: session?.pinned ? 'unpin' : 'pin',
        disabled: isReadOnly,
        onPress: togglePin,
      },
      { label: t('Rename'), icon: 'edit', disabled: isReadOnly, onPress: () => runAfterMenuCloses(rename) },
      ...(project.container ? [] : projectFileItems),
      { label: t('Usage'), icon: 'metrics', onPress: openAfterMenu('usage') },
      { label: t('Recap'), icon: 'note', onPress: openAfterMenu('recap') },
      ...(project.container ? [] : [projectItem]),
    ],
    [
      {
        label: t('Archive'),
        icon: 'archive',
        disabled: isReadOnly,
        // `archive` asks for confirmation itself, so it is the question, not just the archiving,
        // that waits for the menu.
        onPress: () => runAfterMenuCloses(archive),
      },
      {
        label: t('Delete'),
        icon: 'trash',
        destructive: true,
        disabled: isReadOnly,
        onPress: () => runAfterMenuCloses(remove),
      },
    ],
  ]
}

/**
 * Binds the general session actions to this chat. Each one checks `session` again, so a call
 * without a summary changes nothing even if it doesn't come from a disabled item.
 */
function useChatActions({ project, session }: ChatMenuProps) {
  const t = useT()
  const actions = useSessionActions(useOpenNextChat(project))
  const title = session?.title ?? ''
  return {
    rename: () => session && void actions.rename(session),
    togglePin: () => session && void actions.togglePin(session),
    remove: () => session && void actions.remove(session),
    async archive() {
      // Nothing has changed yet at this point. If the answer is no, the chat stays as it is.
      const isConfirmed = await ask({
        title: t('Archive “{title}”?', { title }),
        message: t('It moves to the archive in Tarn on your computer.'),
        confirm: t('Archive'),
      })
      // `session` is the summary from the render whose menu item was pressed, like the title in
      // the question. Updates that arrive while the dialog is open don't reach this call.
      if (isConfirmed && session) await actions.archive(session)
    },
  }
}
