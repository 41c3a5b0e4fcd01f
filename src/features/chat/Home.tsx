// The address of the chat home, which says where the next chat will work.
import { useIsFocused, useNavigation, useRouter } from 'expo-router'
import { useEffect, useRef, useSyncExternalStore } from 'react'
import { useProjectWorktrees } from '@/features/projects/useProjectWorktrees'
import { homeProject, NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import {
  nextChatSettingsKey,
  useNextChatSettingsStore,
} from '@/features/sessions/choice/nextChatSettingsStore'
import { outgoingContent, useChatDraftKey } from '@/features/sessions/outgoing'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import type { RouteParams } from '@/features/shell/navigate'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { onProjectPick } from '@/ui/projects/projectPick'
import type { NewChatWorkspace } from './home/workspaceCues'
import {
  type DraftMessageOptions,
  updateDraftMessageOptions,
  useDraftMessageOptions,
} from './screen/draftOptions'
import { NewChatScreen } from './screen/NewChatScreen'

export function Home() {
  const router = useRouter()
  const navigation = useNavigation<{ setParams(params: RouteParams): void }>()
  const { projectId, copy: requestedCopy } = useNewChatTarget()
  const projects = useWorkspaceSelector(workspace => workspace.projects)
  const project = homeProject(projects, projectId)
  const copy = useWorkingCopy(project?.id ?? '', requestedCopy)
  const draftKey = useChatDraftKey()
  const nextChats = useNextChatSettingsStore()
  const currentProjectKey = nextChatSettingsKey(project)
  useEffect(
    () =>
      onProjectPick(id => {
        const picked = id === NO_PROJECT_ID ? '' : id
        nextChats.moveSettings(currentProjectKey, picked)
        // Without words to go with, it would outlast the next address.
        if (outgoingContent.drafts.hasDraftContent(draftKey))
          updateDraftMessageOptions(draftKey, { projectId: picked, copy: undefined })
        // The picker still lies on top, and the router would change its address instead of this one. A copy of one
        // project is none of another.
        navigation.setParams({ projectId: picked || undefined, copy: undefined })
      }),
    [navigation, draftKey, nextChats, currentProjectKey],
  )
  const pickProject = () => {
    const current = project && { current: project.id }
    router.push({ pathname: '/projects', params: { pick: '1', ...current } })
  }
  return <NewChatScreen project={project} {...(project && copy)} onPickProject={pickProject} />
}

/**
 * What the address has just named, or else what was chosen for the words that stand in the field: they may have been left
 * for another tab, come from another window, or be back from a chat that never began.
 */
function useNewChatTarget(): Pick<DraftMessageOptions, 'projectId' | 'copy'> {
  const navigation = useNavigation<{ setParams(params: RouteParams): void }>()
  const address = useRouteParams<Record<string, string>>()
  const { projectId, copy } = address
  const appliedAddress = useRef<object>(null)
  const draftKey = useChatDraftKey()
  const { projectId: storedProjectId, copy: storedCopy } = useDraftMessageOptions(draftKey)
  const { drafts } = outgoingContent
  const readHasWords = () => drafts.hasDraftContent(draftKey)
  const hasWords = useSyncExternalStore(drafts.subscribe, readHasWords, readHasWords)
  const isFocused = useIsFocused()
  useEffect(() => {
    // Words that another screen puts here are not meant for the project that was left.
    if (isFocused && !hasWords) updateDraftMessageOptions(draftKey, { projectId: undefined, copy: undefined })
  }, [isFocused, hasWords, draftKey])
  useEffect(() => {
    if (!isFocused) return
    const isNewAddress = appliedAddress.current !== address
    appliedAddress.current = address
    if (!hasWords) return
    // Also that it is none, or another window would add its own.
    if (storedProjectId === undefined || (projectId && isNewAddress))
      updateDraftMessageOptions(draftKey, { projectId: projectId ?? '', copy })
    else if ((storedProjectId || undefined) !== projectId || storedCopy !== copy)
      navigation.setParams({ projectId: storedProjectId || undefined, copy: storedCopy })
  }, [isFocused, hasWords, draftKey, address, projectId, copy, navigation, storedProjectId, storedCopy])
  return hasWords && !projectId ? { projectId: storedProjectId, copy: storedCopy } : { projectId, copy }
}

/**
 * An address may name any folder. It counts when the computer lists it as a copy of the project, under that name. Until
 * the list is there it stands under its path, and a message waits for the same list.
 */
function useWorkingCopy(projectId: string, requestedCopy = ''): Pick<NewChatWorkspace, 'copy' | 'copyName'> {
  const path = requestedCopy === 'new' ? '' : requestedCopy
  const { worktrees, complete } = useProjectWorktrees(projectId, path !== '' && projectId !== '')
  if (!path) return requestedCopy === 'new' ? { copy: 'new' } : {}
  const found = worktrees.find(worktree => worktree.path === path)
  if (found) return { copy: path, copyName: found.name }
  return complete ? {} : { copy: path }
}
