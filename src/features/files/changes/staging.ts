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

const withStaged = (file: WorkingFile, staged: boolean) => ({ ...file, staged, unstaged: !staged })

interface Wish {
  staged: boolean
  /** The request that it came with: an older one no longer has a say. */
  request: number
}

export interface Staging {
  files: readonly WorkingFile[]
  /** All of them are being staged or unstaged. */
  busy: boolean
  stage: (file: WorkingFile, staged: boolean) => void
  stageAll: (staged: boolean) => void
}

/** `keep` puts what git has done into `told`: a reading that follows may fail, or find that somebody took it back. */
export function useStaging(
  told: readonly WorkingFile[],
  run: RunGit,
  reload: () => void,
  keep: (files: readonly WorkingFile[]) => void,
): Staging {
  const [wishes, setWishes] = useState<ReadonlyMap<string, Wish>>(new Map())
  const [busy, setBusy] = useState(false)
  const requests = useRef(0)
  const files = told.map(file => {
    const wish = wishes.get(file.relative)
    return wish ? withStaged(file, wish.staged) : file
  })
  const keepDone = useStableCallback((request: number) =>
    keep(
      told.map(file => {
        const wish = wishes.get(file.relative)
        return wish?.request === request ? withStaged(file, wish.staged) : file
      }),
    ),
  )

  const request = async (paths: readonly string[], staged: boolean, all: boolean) => {
    const own = ++requests.current
    const wish = { staged, request: own }
    setWishes(now => new Map([...now, ...paths.map(path => [path, wish] as const)]))
    try {
      await run(
        all
          ? { action: staged ? 'stageAll' : 'unstageAll' }
          : { action: staged ? 'stage' : 'unstage', paths },
      )
      keepDone(own)
    } catch (failure) {
      tell(staged ? t("Couldn't stage") : t("Couldn't unstage"), failure)
    }
    setWishes(now => new Map([...now].filter(([, { request }]) => request !== own)))
    reload()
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
