// Which files are staged: as git says, and already as the user wants it while git is at it.
import { useEffect, useRef, useState } from 'react'
import { t } from '@/i18n'
import type { WorkingFile } from '@/tarn/methods/git'
import { QUICK_MS } from '@/ui/consent/touches'
import { tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import type { RunGit } from './useProjectGit'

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
  /** As they stand below each other. They move once the finger rests: a quick tap presses nothing that has moved. */
  rows: (staged: boolean) => readonly WorkingFile[]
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
    if (!wish) return file
    return { ...file, staged: wish.staged, unstaged: !wish.staged, inCommit: wish.staged ? file : null }
  })

  const [held, hold] = useState<readonly WorkingFile[] | null>(null)
  useEffect(() => {
    if (!held) return
    const timer = setTimeout(() => hold(null), QUICK_MS)
    return () => clearTimeout(timer)
  }, [held])
  const rows = (staged: boolean) => {
    const placed = (held ?? files).filter(file => isStaged(file) === staged)
    if (!held) return placed
    const now = new Map(files.map(file => [file.relative, file]))
    return placed.map(file => now.get(file.relative) ?? file)
  }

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
      await run({ action: staged ? (all ? 'stageAll' : 'stage') : all ? 'unstageAll' : 'unstage', paths })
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
    rows,
    busy,
    stage({ relative }, staged) {
      hold([...(held ?? files)])
      void request([relative], staged, false)
    },
    async stageAll(staged) {
      const paths = files.filter(file => isStaged(file) !== staged).map(({ relative }) => relative)
      if (paths.length === 0) return
      setBusy(true)
      await request(paths, staged, true)
      setBusy(false)
    },
  }
}
