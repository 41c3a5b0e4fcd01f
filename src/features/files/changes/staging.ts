// Which files are staged: as git says, and already as the user wants it while git is at it.
import { useEffect, useRef, useState } from 'react'
import { t } from '@/i18n'
import type { WorkingFile } from '@/tarn/methods/git'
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

/** Somebody who goes through the list has pressed the next one by then. */
const REST_MS = 600

export interface Staging {
  files: readonly WorkingFile[]
  /** Among which its row stands: it moves once the finger rests, or the next tap would fall on another one. */
  standsStaged: (file: WorkingFile) => boolean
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
  const [places, setPlaces] = useState<ReadonlyMap<string, boolean>>(new Map())
  useEffect(() => {
    if (places.size === 0) return
    const timer = setTimeout(() => setPlaces(new Map()), REST_MS)
    return () => clearTimeout(timer)
  }, [places])
  const standsStaged = (file: WorkingFile) => places.get(file.relative) ?? isStaged(file)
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
    standsStaged,
    busy,
    stage(file, staged) {
      setPlaces(new Map([...places, [file.relative, standsStaged(file)]]))
      void request([file.relative], staged, false)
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
