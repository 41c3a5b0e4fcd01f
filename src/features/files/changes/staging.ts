// Which files are staged: as git says, and already as the user wants it while git is at it.
import { useRef, useState } from 'react'
import { t } from '@/i18n'
import type { ReplyOf } from '@/tarn/methods/vocabulary'
import { tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import type { RunGit } from './useProjectGit'

export type WorkingFile = ReplyOf<'project.changes'>['files'][number]

/** A file that was changed again after it was staged is not staged whole. */
export const isStaged = ({ staged, unstaged }: WorkingFile) => staged && !unstaged

interface Wish {
  staged: boolean
  /** The request that it came with: an older one no longer has a say. */
  request: number
  done: boolean
}

export interface Staging {
  files: readonly WorkingFile[]
  /** All of them are being staged or unstaged. */
  busy: boolean
  stage: (file: WorkingFile, staged: boolean) => void
  stageAll: (staged: boolean) => void
}

/** `reload` resolves when `told` has what git says now, or when that can't be read and `isOld`. */
export function useStaging(
  told: readonly WorkingFile[],
  isOld: boolean,
  run: RunGit,
  reload: () => Promise<void>,
): Staging {
  const [wishes, setWishes] = useState<ReadonlyMap<string, Wish>>(new Map())
  const [busy, setBusy] = useState(false)
  const requests = useRef(0)
  // A new list has what is done.
  const [seen, setSeen] = useState(told)
  if (seen !== told) {
    setSeen(told)
    setWishes(new Map([...wishes].filter(([, { done }]) => !done)))
  }
  const files = told.map(file => {
    const wish = wishes.get(file.relative)
    return wish ? { ...file, staged: wish.staged, unstaged: !wish.staged } : file
  })

  const isRead = useStableCallback(() => !isOld)

  const request = async (paths: readonly string[], staged: boolean, all: boolean) => {
    const own = ++requests.current
    const settle = (wish: Wish | null) =>
      setWishes(now => {
        const next = new Map(now)
        for (const path of paths) {
          if (now.get(path)?.request !== own) continue
          if (wish) next.set(path, wish)
          else next.delete(path)
        }
        return next
      })
    const wish = { staged, request: own, done: false }
    setWishes(now => new Map([...now, ...paths.map(path => [path, wish] as const)]))
    try {
      await run(
        all
          ? { action: staged ? 'stageAll' : 'unstageAll' }
          : { action: staged ? 'stage' : 'unstage', paths },
      )
      settle({ ...wish, done: true })
    } catch (failure) {
      settle(null)
      tell(staged ? t("Couldn't stage") : t("Couldn't unstage"), failure)
    }
    // Taken back at the computer meanwhile, the list is the same as before.
    void reload().then(() => isRead() && settle(null))
  }

  return {
    files,
    busy,
    stage: ({ relative }, staged) => void request([relative], staged, false),
    async stageAll(staged) {
      const paths = files.filter(file => isStaged(file) !== staged).map(({ relative }) => relative)
      if (paths.length === 0) return
      setBusy(true)
      await request(paths, staged, true)
      setBusy(false)
    },
  }
}
