// The address of the chat home, which says where the next chat will work.
import { useIsFocused, useNavigation, useRouter } from 'expo-router'
import { useEffect, useRef, useSyncExternalStore } from 'react'
import { useProjectWorktrees } from '@/features/projects/useProjectWorktrees'
import { homeProject, NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { placeOf, useNextChats } from '@/features/sessions/choice/nextChats'
import { outgoing, useDraftKey } from '@/features/sessions/outgoing'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import type { RouteParams } from '@/features/shell/navigate'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { onProjectPick } from '@/ui/projects/projectPick'
import type { NewChatPlace } from './home/workspaceCues'
import { changeMeaning, type Meaning, useMeaning } from './screen/meaning'
import { NewChatScreen } from './screen/NewChatScreen'

export function Home() {
  const router = useRouter()
  const navigation = useNavigation<{ setParams(params: RouteParams): void }>()
  const { projectId, copy: asked } = useChosenPlace()
  const projects = useInWorkspace(workspace => workspace.projects)
  const project = homeProject(projects, projectId)
  const copy = useCopy(project?.id ?? '', asked)
  const draftKey = useDraftKey()
  const nextChats = useNextChats()
  const standsIn = placeOf(project)
  useEffect(
    () =>
      onProjectPick(id => {
        const picked = id === NO_PROJECT_ID ? '' : id
        nextChats.move(standsIn, picked)
        // Without words to go with, it would outlast the next address.
        if (outgoing.drafts.hasWords(draftKey))
          changeMeaning(draftKey, { projectId: picked, copy: undefined })
        // The picker still lies on top, and the router would change its address instead of this one. A copy of one
        // project is none of another.
        navigation.setParams({ projectId: picked || undefined, copy: undefined })
      }),
    [navigation, draftKey, nextChats, standsIn],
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
function useChosenPlace(): Pick<Meaning, 'projectId' | 'copy'> {
  const navigation = useNavigation<{ setParams(params: RouteParams): void }>()
  const address = useAddressParams<Record<string, string>>()
  const { projectId, copy } = address
  const followed = useRef<object>(null)
  const draftKey = useDraftKey()
  const { projectId: keptProject, copy: keptCopy } = useMeaning(draftKey)
  const { drafts } = outgoing
  const readHasWords = () => drafts.hasWords(draftKey)
  const hasWords = useSyncExternalStore(drafts.subscribe, readHasWords, readHasWords)
  const isFocused = useIsFocused()
  useEffect(() => {
    // Words that another screen puts here are not meant for the project that was left.
    if (isFocused && !hasWords) changeMeaning(draftKey, { projectId: undefined, copy: undefined })
  }, [isFocused, hasWords, draftKey])
  useEffect(() => {
    if (!isFocused) return
    const isNews = followed.current !== address
    followed.current = address
    if (!hasWords) return
    // Also that it is none, or another window would add its own.
    if (keptProject === undefined || (projectId && isNews))
      changeMeaning(draftKey, { projectId: projectId ?? '', copy })
    else if ((keptProject || undefined) !== projectId || keptCopy !== copy)
      navigation.setParams({ projectId: keptProject || undefined, copy: keptCopy })
  }, [isFocused, hasWords, draftKey, address, projectId, copy, navigation, keptProject, keptCopy])
  return hasWords && !projectId ? { projectId: keptProject, copy: keptCopy } : { projectId, copy }
}

/**
 * An address may name any folder. It counts when the computer lists it as a copy of the project, under that name. Until
 * the list is there it stands under its path, and a message waits for the same list.
 */
function useCopy(projectId: string, asked = ''): Pick<NewChatPlace, 'copy' | 'copyName'> {
  const path = asked === 'new' ? '' : asked
  const { worktrees, complete } = useProjectWorktrees(projectId, path !== '' && projectId !== '')
  if (!path) return asked === 'new' ? { copy: 'new' } : {}
  const found = worktrees.find(worktree => worktree.path === path)
  if (found) return { copy: path, copyName: found.name }
  return complete ? {} : { copy: path }
}
