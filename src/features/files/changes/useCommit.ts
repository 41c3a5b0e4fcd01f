// Committing what is staged, and bringing the branch to its remote: one thing at a time.

import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { keptText, useKeptText, usePurpose } from '@/features/sessions/keptFields'
import { useKeptWhileOpen } from '@/features/sessions/keptForms'
import { t } from '@/i18n'
import { onlyVisible } from '@/i18n/visibleText'
import { links } from '@/platform/links'
import type { ChangedFile } from '@/tarn/files/unifiedPatch'
import { isSameChange } from '@/tarn/git/changedFiles'
import { deliveryAfter } from '@/tarn/link/failures'
import type { GitStatusSummary, WorkingFile } from '@/tarn/methods/git'
import { list, number, or, readJson, record, text } from '@/tarn/shapes/shapes'
import { isUnread } from '@/tarn/unread'
import { useAsShown, useNewsSince } from '@/ui/consent/useAsShown'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { fromHere } from '@/ui/navigation/fromHere'
import type { ProjectGit } from './useProjectGit'

/** A commit that nobody has heard of yet. Whatever else stands in the field by then is for the next one. */
const askedShape = record({
  message: text,
  files: list(text),
  /** How many commits waited for the remote before it. */
  ahead: or(number, 0),
})

export type CommitWork = 'generate' | 'commit' | 'sync' | 'pr'

export interface CommitNeeds {
  /** The sheet is there. All that it does is for what stood there then. */
  open: boolean
  draftScope: string
  git: Pick<ProjectGit, 'data' | 'run'>
  /** All of which something is staged. */
  staged: readonly WorkingFile[]
  /** Staged or not. */
  changed: readonly WorkingFile[]
  /** Those whose diffs were looked at, as they were then. */
  read: ReadonlyMap<string, WorkingFile>
  /** What git says may have changed. Resolves once that is shown. */
  onChanged: () => Promise<unknown>
}

export function useCommit({ open, draftScope, git, staged, changed, read, onChanged }: CommitNeeds) {
  const { data: status, run } = git
  const { since, showNews } = useNewsSince(open, onChanged)
  const branch = useAsShown(status?.branch ?? null, since)
  // How far it is from its remote, the buttons say themselves, as it is now.
  const seen = status && branch !== null && { ...status, branch }
  const files = useAsShown(staged, since) ?? staged
  const [busy, setBusy] = useState<CommitWork | null>(null)
  // A message belongs to one branch of one folder.
  const field = useWordsTakenAlong(draftScope, status, open, busy !== null)
  const [message, write, takeSent] = useKeptText(field)
  const [purpose, want] = usePurpose(field)
  // The app may have ended before it heard of the commit, whose files are no longer changed then. Nor are those that an
  // agent has put aside, but that makes no commit.
  const asked = readJson(askedShape, purpose || null, 'commit')
  const isCommitted =
    asked !== null &&
    !busy &&
    !changed.some(({ relative }) => asked.files.includes(relative)) &&
    !(status?.upstream && status.ahead <= asked.ahead)
  useEffect(() => {
    if (!isCommitted) return
    takeSent(asked.message)
    want('')
  })
  /** Of the last commit made here. */
  const [subject, setSubject] = useState<string | null>(null)
  const generation = useRef(0)

  const work = async (kind: CommitWork, failureTitle: string, act: () => Promise<void>) => {
    setBusy(kind)
    // An emptied message beside files that still wait for a commit would look lost.
    await act().then(showNews, failure => {
      tell(failureTitle, failure)
      void showNews()
    })
    setBusy(null)
  }

  return {
    message,
    write,
    busy,
    subject,

    /** Pressed again, it stops: what the computer still writes is not looked at. */
    async generate() {
      const own = ++generation.current
      if (busy === 'generate') {
        setBusy(null)
        return
      }
      if (busy || staged.length === 0) return
      const isWanted = () => generation.current === own
      setBusy('generate')
      try {
        const { message: proposed } = await run({ action: 'generate' })
        // What was written in another window meanwhile is newer.
        if (isWanted() && proposed && keptText(field).read() === message) write(onlyVisible(proposed))
      } catch (failure) {
        if (isWanted()) tell(t("Couldn't write a message"), failure)
      }
      if (isWanted()) setBusy(null)
    },

    commit() {
      if (busy || staged.length === 0 || !seen) return
      setSubject(null)
      void work('commit', t('Commit failed'), async () => {
        const names = staged.map(({ relative }) => relative)
        want(JSON.stringify({ message, files: names, ahead: seen.ahead }))
        const shown = files.map(file => asRead(file, read.get(file.relative)))
        const made = await run({ action: 'commit', message, seen, files: shown }).catch(failure => {
          if (deliveryAfter(failure) !== 'unsure') want('')
          throw failure
        })
        setSubject(made.message || message.trim().split('\n')[0] || null)
        takeSent(message)
        want('')
      })
    },

    async sync() {
      if (busy || !seen) return
      const { branch, branches, upstream, ahead } = seen
      const pushes = !upstream || ahead > 0
      if (pushes && branch !== '' && (isUnread(branches) || branch === branches.defaultBranch)) {
        const title = isUnread(branches)
          ? t('Push “{branch}”? It may be the default branch.', { branch })
          : t('Push to default branch “{branch}”?', { branch })
        if (!(await ask({ title, confirm: t('Push') }))) return
      }
      void work('sync', upstream ? t('Sync failed') : t('Publish failed'), async () => {
        await run({ action: 'sync', seen })
      })
    },

    createPullRequest() {
      if (busy || !seen) return
      const goOn = fromHere()
      void work('pr', t("Couldn't create the pull request"), async () => {
        const { url } = await run({ action: 'pr', seen })
        if (url) goOn(() => void links.open(url).catch(() => {}))
      })
    },
  }
}

/**
 * Agents check out other branches while somebody writes what to commit, also while his app is away or begins anew: his
 * words go along, unless others wait there. Gives the field that he sees. It is another one only once they are in it:
 * emptied for a moment, it would lose his place in them, and a Chinese word that isn't whole yet.
 */
function useWordsTakenAlong(
  draftScope: string,
  status: GitStatusSummary | null,
  isOpen: boolean,
  isBusy: boolean,
): string {
  const field = `commit:${draftScope}:${status?.branch ?? ''}`
  const [kept, keep] = useKeptWhileOpen(`commit:${draftScope}`, text, isOpen)
  const begun = isOpen && status ? (kept ?? field) : field
  const [purpose] = usePurpose(begun)
  useLayoutEffect(() => {
    // What is being committed is still the other branch's.
    if (!isOpen || !status || isBusy || kept === field) return
    const [before, now] = [keptText(begun), keptText(field)]
    const words = before.read()
    if (words && !now.read()) {
      // With them goes whether they were committed already.
      now.write(words, purpose)
      before.write('')
    }
    keep.write(field)
  })
  return begun
}

/** What a commit is to take of a file: what is staged, or what was read of it if that is something else. */
function asRead(file: WorkingFile, then: WorkingFile | undefined): ChangedFile {
  const staged = file.inCommit ?? file
  const texts = then ? [then.inCommit, then].filter(each => each !== null) : []
  return texts.some(each => isSameChange(each, staged)) ? staged : (texts[0] ?? staged)
}
