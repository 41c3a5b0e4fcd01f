// The folder tree of a project or worktree. What has been loaded is cached until the app closes.
import { useSyncExternalStore } from 'react'
import { cachePerPairing, usePerPairingCache } from '@/features/connection/pairingCache'
import { useConnectionStore } from '@/features/connection/useConnection'
import { usePolling } from '@/features/connection/usePolledQuery'
import type { ProjectOrWorktree } from '@/tarn/methods/gitMethods'
import { type FileTreeState, FolderTree } from './folderTree'

/**
 * Holds one tree per folder. Because the tree outlives the screen, its open folders and loaded
 * content are still there when the user returns.
 */
const folderTreeCache = cachePerPairing(() => new Map<string, FolderTree>())

interface FileTree extends FileTreeState {
  toggle: (path: string) => Promise<void>
  refresh: () => Promise<void>
}

export function useFileTree(folder: ProjectOrWorktree): FileTree {
  const { command } = useConnectionStore().value()
  const trees = usePerPairingCache(folderTreeCache)
  // A project and its worktree produce different keys, so they never share a tree.
  const cacheKey = JSON.stringify(folder)
  const readFolder = async (path: string) => (await command('project.files', { ...folder, path })).entries
  // readFolder is created on each render, but only a new tree takes it. A cached tree keeps the
  // function it was constructed with.
  const tree = trees.get(cacheKey) ?? new FolderTree(readFolder)
  trees.set(cacheKey, tree)
  const state = useSyncExternalStore(tree.subscribe, tree.snapshot, tree.snapshot)
  usePolling(() => tree.refresh())
  return { ...state, toggle: path => tree.toggle(path), refresh: () => tree.refresh() }
}
