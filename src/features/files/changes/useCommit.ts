// Committing what is staged, and bringing the branch to its remote: one thing at a time.

import { useEffect, useRef, useState } from 'react'
import { useKeptText, usePurpose } from '@/features/sessions/keptFields'
import { t } from '@/i18n'
import { onlyVisible } from '@/i18n/visibleText'
import { links } from '@/platform/links'
import type { GitStatusSummary } from '@/tarn/methods/git'
import { isUnread } from '@/tarn/unread'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import type { RunGit } from './useProjectGit'

export type CommitWork = 'generate' | 'commit' | 'sync' | 'pr'

interface CommitNeeds {
  draftScope: string
  status: GitStatusSummary | null
  /** The files that are shown as staged. */
  staged: readonly string[]
  /** All that are changed. */
  changed: readonly string[]
  run: RunGit
  /** What git says may have changed. Resolves once that is shown. */
  onChanged: () => Promise<unknown>
}

export function useCommit({ draftScope, status, staged, changed, run, onChanged }: CommitNeeds) {
  // A message belongs to one branch of one folder.
  const field = `commit:${draftScope}:${status?.branch ?? ''}`
  const [message, write, takeSent] = useKeptText(field)
  const [wanted, want] = usePurpose(field)
  const [busy, setBusy] = useState<CommitWork | null>(null)
  // The app may have ended before it heard of the commit, whose files are no longer changed then.
  const isCommitted =
    message !== '' && wanted !== '' && !busy && !changed.some(path => wanted.includes(JSON.stringify(path)))
  const forget = useStableCallback(() => takeSent(message))
  useEffect(() => {
    if (isCommitted) forget()
  }, [isCommitted, forget])
  /** Of the last commit made here. */
  const [subject, setSubject] = useState<string | null>(null)
  const generation = useRef(0)

  const work = async (kind: CommitWork, failureTitle: string, act: () => Promise<void>) => {
    setBusy(kind)
    // An emptied message beside files that still wait for a commit would look lost.
    await act().then(onChanged, failure => {
      tell(failureTitle, failure)
      void onChanged()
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
        if (isWanted() && proposed) write(onlyVisible(proposed))
      } catch (failure) {
        if (isWanted()) tell(t("Couldn't write a message"), failure)
      }
      if (isWanted()) setBusy(null)
    },

    commit() {
      if (busy || staged.length === 0 || !status) return
      setSubject(null)
      void work('commit', t('Commit failed'), async () => {
        want(JSON.stringify(staged))
        const made = await run({ action: 'commit', message, seen: status, files: staged })
        setSubject(made.message || message.trim().split('\n')[0] || null)
        takeSent(message)
        want('')
      })
    },

    async sync() {
      if (busy || !status) return
      const { branch, branches, upstream, ahead } = status
      const pushes = !upstream || ahead > 0
      if (pushes && branch !== '' && (isUnread(branches) || branch === branches.defaultBranch)) {
        const title = isUnread(branches)
          ? t('Push “{branch}”? It may be the default branch.', { branch })
          : t('Push to default branch “{branch}”?', { branch })
        if (!(await ask({ title, confirm: t('Push') }))) return
      }
      void work('sync', upstream ? t('Sync failed') : t('Publish failed'), async () => {
        await run({ action: 'sync', seen: status })
      })
    },

    createPullRequest() {
      if (busy || !status) return
      void work('pr', t("Couldn't create the pull request"), async () => {
        const { url } = await run({ action: 'pr', seen: status })
        if (url) await links.open(url).catch(() => {})
      })
    },
  }
}
