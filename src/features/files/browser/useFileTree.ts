// The tree of a folder, as far as it was read since the app began.
import { useEffect, useSyncExternalStore } from 'react'
import { useConnected } from '@/features/connection/useConnection'
import { useAsker } from '@/features/media/useMediaSource'
import type { WorkingFolder } from '@/tarn/methods/git'
import { type FileTreeState, FolderTree, type ReadFolder } from './folderTree'

const trees = new Map<string, FolderTree>()

export interface FileTree extends FileTreeState {
  toggle: (path: string) => Promise<void>
  refresh: () => Promise<void>
}

export function useFileTree({ projectId, worktreePath }: WorkingFolder): FileTree {
  const { command, deviceKey } = useAsker()
  const scope = [deviceKey, projectId, worktreePath ?? ''].join('\n')
  const read: ReadFolder = async path => {
    const folder = { projectId, ...(worktreePath && { worktreePath }) }
    return (await command('project.files', { ...folder, path })).entries
  }
  const tree = trees.get(scope) ?? new FolderTree(read)
  trees.set(scope, tree)
  const state = useSyncExternalStore(tree.subscribe, tree.snapshot, tree.snapshot)
  const connected = useConnected()
  useEffect(() => {
    if (connected) void tree.refresh()
  }, [tree, connected])
  return { ...state, toggle: path => tree.toggle(path), refresh: () => tree.refresh() }
}
