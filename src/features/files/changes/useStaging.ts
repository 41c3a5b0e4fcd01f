// Which files are staged: as git says, and already as the user wants it while git is at it.
import { useEffect, useRef, useState } from 'react'
import { t } from '@/i18n'
import type { WorkingTreeFile } from '@/tarn/methods/git'
import { MIN_USER_REACTION_MS } from '@/ui/consent/touchHandlers'
import { tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import type { RunGitAction } from './useProjectGit'

/** A file that was changed again after it was staged is not staged whole. */
export const isFullyStaged = ({ staged, unstaged }: WorkingTreeFile) => staged && !unstaged

interface StagingUpdate {
  staged: boolean
  /** The request that it came with: an older one no longer has a say. */
  requestId: number
  done: boolean
}

export interface UseGitStagingResult {
  files: readonly WorkingTreeFile[]
  /** As they stand below each other. They move once the finger rests: a quick tap presses nothing that has moved. */
  getRows: (staged: boolean) => readonly WorkingTreeFile[]
  /** All of them are being staged or unstaged. */
  busy: boolean
  stage: (file: WorkingTreeFile, staged: boolean) => void
  stageAll: (staged: boolean) => void
}

/** `reload` resolves when `gitFiles` has what git says now, or when that can't be read and `isStale`. */
export function useStaging(
  gitFiles: readonly WorkingTreeFile[],
  isStale: boolean,
  run: RunGitAction,
  reload: () => Promise<void>,
): UseGitStagingResult {
  const [updates, setUpdates] = useState<ReadonlyMap<string, StagingUpdate>>(new Map())
  const [busy, setBusy] = useState(false)
  const lastRequestId = useRef(0)
  // A new list has what is done.
  const [previousFiles, setPreviousFiles] = useState(gitFiles)
  if (previousFiles !== gitFiles) {
    setPreviousFiles(gitFiles)
    setUpdates(new Map([...updates].filter(([, { done }]) => !done)))
  }
  const files = gitFiles.map(file => {
    const update = updates.get(file.relative)
    if (!update) return file
    return { ...file, staged: update.staged, unstaged: !update.staged, inCommit: update.staged ? file : null }
  })

  const [frozenFiles, setFrozenFiles] = useState<readonly WorkingTreeFile[] | null>(null)
  useEffect(() => {
    if (!frozenFiles) return
    const timer = setTimeout(() => setFrozenFiles(null), MIN_USER_REACTION_MS)
    return () => clearTimeout(timer)
  }, [frozenFiles])
  const getRows = (staged: boolean) => {
    const ordered = (frozenFiles ?? files).filter(file => isFullyStaged(file) === staged)
    if (!frozenFiles) return ordered
    const now = new Map(files.map(file => [file.relative, file]))
    return ordered.map(file => now.get(file.relative) ?? file)
  }

  const isUpToDate = useStableCallback(() => !isStale)

  const requestStaging = async (paths: readonly string[], staged: boolean, all: boolean) => {
    const id = ++lastRequestId.current
    const settle = (newUpdate: StagingUpdate | null) =>
      setUpdates(now => {
        const next = new Map(now)
        for (const path of paths) {
          if (now.get(path)?.requestId !== id) continue
          if (newUpdate) next.set(path, newUpdate)
          else next.delete(path)
        }
        return next
      })
    const update = { staged, requestId: id, done: false }
    setUpdates(now => new Map([...now, ...paths.map(path => [path, update] as const)]))
    try {
      await run({ action: staged ? (all ? 'stageAll' : 'stage') : all ? 'unstageAll' : 'unstage', paths })
      settle({ ...update, done: true })
    } catch (failure) {
      settle(null)
      tell(staged ? t("Couldn't stage") : t("Couldn't unstage"), failure)
    }
    // Taken back at the computer meanwhile, the list is the same as before.
    void reload().then(() => isUpToDate() && settle(null))
  }

  return {
    files,
    getRows,
    busy,
    stage({ relative }, staged) {
      setFrozenFiles([...(frozenFiles ?? files)])
      void requestStaging([relative], staged, false)
    },
    async stageAll(staged) {
      const paths = files.filter(file => isFullyStaged(file) !== staged).map(({ relative }) => relative)
      if (paths.length === 0) return
      setBusy(true)
      await requestStaging(paths, staged, true)
      setBusy(false)
    },
  }
}
