// Stages and unstages files. The list shows each change immediately, before git has finished.
import { useEffect, useRef, useState } from 'react'
import { t } from '@/i18n'
import type { WorkingTreeFile } from '@/tarn/methods/gitMethods'
import { MIN_USER_REACTION_MS } from '@/ui/consent/accidentalTapFilter'
import { tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import type { RunGitAction } from './useProjectGit'

/** A file that was changed again after staging is only partly staged. */
export const isFullyStaged = ({ staged, unstaged }: WorkingTreeFile) => staged && !unstaged

interface StagingUpdate {
  staged: boolean
  /** The latest request for this file. Results of older requests are ignored. */
  requestId: number
  done: boolean
}

export interface UseGitStagingResult {
  /** All changed files. They already include staging that git hasn't finished. */
  files: readonly WorkingTreeFile[]
  /**
   * The fully staged files, or all others if `staged` is false, in the order in which they are shown. Rows move only
   * when the user pauses, so that a quick second tap can't hit the wrong file.
   */
  getRows: (staged: boolean) => readonly WorkingTreeFile[]
  /** All files are being staged or unstaged. */
  busy: boolean
  stage: (file: WorkingTreeFile, staged: boolean) => void
  stageAll: (staged: boolean) => void
  /** Runs another action, such as a commit, once all requested files have been staged. */
  runAfterStaging: RunGitAction
}

/**
 * `reload` loads `gitFiles` again. If git's status can't be loaded, `reload` still resolves, and `isStale` is true
 * afterwards.
 */
export function useStaging(
  gitFiles: readonly WorkingTreeFile[],
  isStale: boolean,
  run: RunGitAction,
  reload: () => Promise<void>,
): UseGitStagingResult {
  const [updates, setUpdates] = useState<ReadonlyMap<string, StagingUpdate>>(new Map())
  const [busy, setBusy] = useState(false)
  const lastRequestId = useRef(0)
  /** Resolves when the previous staging request has finished. Git can't change the staged files twice at the same time. */
  const previousRequest = useRef<Promise<unknown>>(Promise.resolve())
  // Drop finished updates when a new list arrives, because the list already contains them.
  const [previousFiles, setPreviousFiles] = useState(gitFiles)
  if (previousFiles !== gitFiles) {
    setPreviousFiles(gitFiles)
    setUpdates(new Map([...updates].filter(([, { done }]) => !done)))
  }
  const files = gitFiles.map(file => {
    const update = updates.get(file.relative)
    if (!update) return file
    return {
      ...file,
      staged: update.staged,
      unstaged: !update.staged,
      stagedVersion: update.staged ? file : null,
    }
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
    const currentFilesByPath = new Map(files.map(file => [file.relative, file]))
    return ordered.map(file => currentFilesByPath.get(file.relative) ?? file)
  }

  const runAfterStaging: RunGitAction = action => previousRequest.current.then(() => run(action))

  const isUpToDate = useStableCallback(() => !isStale)

  const requestStaging = async (paths: readonly string[], staged: boolean, all: boolean) => {
    const id = ++lastRequestId.current
    const replaceUpdates = (newUpdate: StagingUpdate | null) =>
      setUpdates(current => {
        const next = new Map(current)
        for (const path of paths) {
          if (current.get(path)?.requestId !== id) continue
          if (newUpdate) next.set(path, newUpdate)
          else next.delete(path)
        }
        return next
      })
    const update = { staged, requestId: id, done: false }
    setUpdates(current => new Map([...current, ...paths.map(path => [path, update] as const)]))
    const action = staged ? (all ? 'stageAll' : 'stage') : all ? 'unstageAll' : 'unstage'
    const request = runAfterStaging({ action, paths })
    previousRequest.current = request.catch(() => {})
    try {
      await request
      replaceUpdates({ ...update, done: true })
    } catch (failure) {
      replaceUpdates(null)
      tell(staged ? t("Couldn't stage") : t("Couldn't unstage"), failure)
    }
    // Drop the update even if the reloaded list is the same as before, because someone may have undone the change on
    // the computer.
    void reload().then(() => isUpToDate() && replaceUpdates(null))
  }

  return {
    files,
    getRows,
    busy,
    runAfterStaging,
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
