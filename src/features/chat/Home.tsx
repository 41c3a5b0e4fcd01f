// Route of the chat home. Its parameters name the project and the working copy in which the next chat will start.
import { useIsFocused, useNavigation, useRouter } from 'expo-router'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { useProjectWorktrees } from '@/features/projects/useProjectWorktrees'
import { homeProject, NO_PROJECT_ID } from '@/features/sessions/chatProject'
import { draftSettingsKey, useNextChatSettingsStore } from '@/features/sessions/choice/nextChatSettingsStore'
import {
  type DraftMessageOptions,
  updateDraftMessageOptions,
  useDraftMessageOptions,
} from '@/features/sessions/draftMessageOptions'
import { outgoingMessageManager, useChatDraftKey } from '@/features/sessions/outgoingMessages'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import type { RouteParams } from '@/features/shell/chatNavigation'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import { baseName } from '@/tarn/files/paths'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { onProjectPick } from '@/ui/projects/newChatProject'
import { useStableCallback } from '@/ui/useStableCallback'
import type { FolderForNewChat } from './home/workspaceCues'
import { NewChatScreen } from './screen/NewChatScreen'

export function Home() {
  const router = useRouter()
  const navigation = useNavigation<{ setParams(params: RouteParams): void }>()
  const projects = useWorkspaceSelector(workspace => workspace.projects)
  const { projectId, copy: requestedCopy } = useNewChatTarget(projects)
  const project = homeProject(projects, projectId)
  const copy = useWorkingCopy(project?.id ?? '', requestedCopy)
  const draftKey = useChatDraftKey()
  const nextChats = useNextChatSettingsStore()
  const { projectId: draftProjectId } = useDraftMessageOptions(draftKey)
  const currentProjectKey = draftSettingsKey(project, draftProjectId)
  useEffect(
    () =>
      onProjectPick(id => {
        const pickedProjectId = id === NO_PROJECT_ID ? '' : id
        nextChats.moveSettings(currentProjectKey, pickedProjectId)
        // Store the chosen project only if the draft has content. Otherwise, it would override the project in the next
        // URL that opens this page.
        if (outgoingMessageManager.drafts.hasDraftContent(draftKey))
          updateDraftMessageOptions(draftKey, { projectId: pickedProjectId, copy: undefined })
        // Don't use the router's `setParams`: it would change the address of the project picker, which is still on top.
        // The copy is reset because it belongs to the previous project.
        navigation.setParams({ projectId: pickedProjectId || undefined, copy: undefined })
      }),
    [navigation, draftKey, nextChats, currentProjectKey],
  )
  const pickProject = () => {
    const current = project && { current: project.id }
    router.push({ pathname: '/projects', params: { pick: '1', ...current } })
  }
  const isFocused = useIsFocused()
  const routeParams = useRouteParams<Record<string, string>>()
  const paramsOfLastChat = useRef<object>(null)
  useEffect(() => {
    if (!isFocused || paramsOfLastChat.current !== routeParams) return
    paramsOfLastChat.current = null
    // The user has returned from a chat on a new copy of the project. The next chat doesn't need another copy, unless
    // the last one couldn't start and its text is back.
    if (routeParams.copy === 'new' && !outgoingMessageManager.drafts.hasDraftContent(draftKey))
      navigation.setParams({ copy: undefined })
  }, [isFocused, routeParams, navigation, draftKey])
  return (
    <NewChatScreen
      project={project}
      {...(project && copy)}
      onPickProject={pickProject}
      onSent={() => {
        paramsOfLastChat.current = routeParams
      }}
    />
  )
}

/**
 * Returns the project and working copy for the next chat. The address of the page takes precedence over those stored
 * with the draft, which may come from another tab or window.
 */
function useNewChatTarget(projects: readonly Project[]): Pick<DraftMessageOptions, 'projectId' | 'copy'> {
  const navigation = useNavigation<{ setParams(params: RouteParams): void }>()
  const routeParams = useRouteParams<Record<string, string>>()
  const { projectId, copy } = routeParams
  const appliedParams = useRef<object>(null)
  const draftKey = useChatDraftKey()
  const { projectId: storedProjectId, copy: storedCopy } = useDraftMessageOptions(draftKey)
  const { drafts } = outgoingMessageManager
  const readHasContent = () => drafts.hasDraftContent(draftKey)
  const hasContent = useSyncExternalStore(drafts.subscribe, readHasContent, readHasContent)
  const isFocused = useIsFocused()
  const nextChats = useNextChatSettingsStore()
  const storeProject = useStableCallback(() => {
    const settingsKeyOf = (id?: string) => draftSettingsKey(homeProject(projects, id), id)
    // The text keeps its settings, above all what the agent may do without asking.
    if (storedProjectId !== undefined)
      nextChats.moveSettings(settingsKeyOf(storedProjectId), settingsKeyOf(projectId))
    updateDraftMessageOptions(draftKey, { projectId: projectId ?? '', copy })
  })
  useEffect(() => {
    // When the draft is empty, forget its project. Otherwise, text that another screen adds later would be sent to this
    // project.
    if (isFocused && !hasContent)
      updateDraftMessageOptions(draftKey, { projectId: undefined, copy: undefined })
  }, [isFocused, hasContent, draftKey])
  useEffect(() => {
    if (!isFocused) return
    const hasNewParams = appliedParams.current !== routeParams
    appliedParams.current = routeParams
    if (!hasContent) return
    // Store '' if the address names no project. Otherwise another window with the same draft would store its own
    // project.
    if (storedProjectId === undefined || (projectId && hasNewParams)) storeProject()
    else if ((storedProjectId || undefined) !== projectId || storedCopy !== copy)
      navigation.setParams({ projectId: storedProjectId || undefined, copy: storedCopy })
  }, [
    isFocused,
    hasContent,
    routeParams,
    projectId,
    copy,
    navigation,
    storedProjectId,
    storedCopy,
    storeProject,
  ])
  return hasContent && !projectId ? { projectId: storedProjectId, copy: storedCopy } : { projectId, copy }
}

/**
 * Checks the working copy in the address, because an address can contain any folder. Returns only a copy that is or was
 * in the computer's list, or in which one of the project's chats works: the list has no copies without a branch. Until
 * the list has loaded, an unknown path is returned, too, and also shown as the name.
 *
 * If a known copy disappears, it is still returned. The chat then can't start, and the user learns why. In the project's
 * own folder, its agent would change files that the user is working on.
 */
function useWorkingCopy(projectId: string, requestedCopy = ''): Pick<FolderForNewChat, 'copy' | 'copyName'> {
  const path = requestedCopy === 'new' ? '' : requestedCopy
  const { worktrees, complete } = useProjectWorktrees(projectId, path !== '' && projectId !== '')
  const listed = worktrees.find(worktree => worktree.path === path)
  const isUsedByChat = useWorkspaceSelector(({ sessions }) =>
    sessions.some(chat => chat.projectId === projectId && chat.worktreePath === path),
  )
  const projectAndPath = [projectId, path].join('\n')
  const [knownCopy, setKnownCopy] = useState('')
  const draftKey = useChatDraftKey()
  const draft = useDraftMessageOptions(draftKey)
  const isKnown =
    listed !== undefined || isUsedByChat || [knownCopy, draft.knownCopy].includes(projectAndPath)
  if (isKnown && projectAndPath !== knownCopy) setKnownCopy(projectAndPath)
  // Store it with the draft, too, because the copy may disappear while the app is closed.
  const isMissingInDraft =
    isKnown && draft.projectId === projectId && draft.copy === path && draft.knownCopy !== projectAndPath
  useEffect(() => {
    if (isMissingInDraft) updateDraftMessageOptions(draftKey, { knownCopy: projectAndPath })
  }, [isMissingInDraft, draftKey, projectAndPath])
  if (!path) return requestedCopy === 'new' ? { copy: 'new' } : {}
  if (isKnown) return { copy: path, copyName: listed?.name ?? baseName(path) }
  return complete ? {} : { copy: path }
}
