// The tree of a folder, as far as it was read since the app began.
import { useSyncExternalStore } from 'react'
import { perPairing, useOfPairing } from '@/features/connection/perPairing'
import { useConnectionSource } from '@/features/connection/useConnection'
import { useWhileSeen } from '@/features/connection/useReading'
import type { WorkingFolder } from '@/tarn/methods/git'
import { type FileTreeState, FolderTree } from './folderTree'

const treesOf = perPairing(() => new Map<string, FolderTree>())

interface FileTree extends FileTreeState {
  toggle: (path: string) => Promise<void>
  refresh: () => Promise<void>
}

export function useFileTree(folder: WorkingFolder): FileTree {
  const { command } = useConnectionSource().value()
  const trees = useOfPairing(treesOf)
  const scope = JSON.stringify(folder)
  const read = async (path: string) => (await command('project.files', { ...folder, path })).entries
  const tree = trees.get(scope) ?? new FolderTree(read)
  trees.set(scope, tree)
  const state = useSyncExternalStore(tree.subscribe, tree.snapshot, tree.snapshot)
  useWhileSeen(() => tree.refresh())
  return { ...state, toggle: path => tree.toggle(path), refresh: () => tree.refresh() }
}
