// Committing what is staged, and bringing the branch to its remote: one thing at a time.

import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { fieldDraft, useFieldDraft, useSentDraftPurpose } from '@/features/sessions/fieldDrafts'
import { useDraftWhileOpen } from '@/features/sessions/formDrafts'
import { t } from '@/i18n'
import { removeInvisibleCharacters } from '@/i18n/visibleText'
import { linkingApi } from '@/platform/platformLinks'
import type { ChangedFile } from '@/tarn/files/unifiedPatch'
import { isSameChange } from '@/tarn/git/changedFiles'
import { deliveryStatus } from '@/tarn/link/failures'
import type { GitStatusSummary, WorkingTreeFile } from '@/tarn/methods/git'
import { list, number, or, readJson, record, text } from '@/tarn/shapes/shapes'
import { isUnavailable } from '@/tarn/unavailableParts'
import { useFreezeKey, useFrozenValue } from '@/ui/consent/useFrozenValue'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { guardNavigation } from '@/ui/navigation/guardNavigation'
import type { ProjectGitState } from './useProjectGit'

/** A commit that nobody has heard of yet. Whatever else stands in the field by then is for the next one. */
const pendingCommitShape = record({
  message: text,
  files: list(text),
  /** How many commits waited for the remote before it. */
  ahead: or(number, 0),
})

export type CommitFormAction = 'generate' | 'commit' | 'sync' | 'pr'

export interface CommitFormOptions {
  /** The sheet is there. All that it does is for what stood there then. */
  open: boolean
  draftScope: string
  git: Pick<ProjectGitState, 'data' | 'run'>
  /** All of which something is staged. */
  staged: readonly WorkingTreeFile[]
  /** Staged or not. */
  changed: readonly WorkingTreeFile[]
  /** Those whose diffs were looked at, as they were then. */
  viewedFiles: ReadonlyMap<string, WorkingTreeFile>
  /** What git says may have changed. Resolves once that is shown. */
  onChanged: () => Promise<unknown>
}

export function useCommitForm({
  open,
  draftScope,
  git,
  staged,
  changed,
  viewedFiles,
  onChanged,
}: CommitFormOptions) {
  const { data: status, run } = git
  const { freezeKey, refreshFrozenValues } = useFreezeKey(open, onChanged)
  const branch = useFrozenValue(status?.branch ?? null, freezeKey)
  // How far it is from its remote, the buttons say themselves, as it is now.
  const seenStatus = status && branch !== null && { ...status, branch }
  const files = useFrozenValue(staged, freezeKey) ?? staged
  const [busy, setBusy] = useState<CommitFormAction | null>(null)
  // A message belongs to one branch of one folder.
  const fieldName = useMessageFieldName(draftScope, status, open, busy !== null)
  const [message, write, removeSent] = useFieldDraft(fieldName)
  const [purpose, setPurpose] = useSentDraftPurpose(fieldName)
  // The app may have ended before it heard of the commit, whose files are no longer changed then. Nor are those that an
  // agent has put aside, but that makes no commit.
  const pendingCommit = readJson(pendingCommitShape, purpose || null, 'commit')
  const isCommitted =
    pendingCommit !== null &&
    !busy &&
    !changed.some(({ relative }) => pendingCommit.files.includes(relative)) &&
    !(status?.upstream && status.ahead <= pendingCommit.ahead)
  useEffect(() => {
    if (!isCommitted) return
    removeSent(pendingCommit.message)
    setPurpose('')
  })
  /** Of the last commit made here. */
  const [subject, setSubject] = useState<string | null>(null)
  const lastGenerationId = useRef(0)

  const runTask = async (task: CommitFormAction, failureTitle: string, action: () => Promise<void>) => {
    setBusy(task)
    // An emptied message beside files that still wait for a commit would look lost.
    await action().then(refreshFrozenValues, failure => {
      tell(failureTitle, failure)
      void refreshFrozenValues()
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
      const generationId = ++lastGenerationId.current
      if (busy === 'generate') {
        setBusy(null)
        return
      }
      if (busy || staged.length === 0) return
      const isWanted = () => lastGenerationId.current === generationId
      setBusy('generate')
      try {
        const { message: proposed } = await run({ action: 'generate' })
        // What was written in another window meanwhile is newer.
        if (isWanted() && proposed && fieldDraft(fieldName).read() === message)
          write(removeInvisibleCharacters(proposed))
      } catch (failure) {
        if (isWanted()) tell(t("Couldn't write a message"), failure)
      }
      if (isWanted()) setBusy(null)
    },

    commit() {
      if (busy || staged.length === 0 || !seenStatus) return
      setSubject(null)
      void runTask('commit', t('Commit failed'), async () => {
        const names = staged.map(({ relative }) => relative)
        setPurpose(JSON.stringify({ message, files: names, ahead: seenStatus.ahead }))
        const viewedChanges = files.map(file => changeAsViewed(file, viewedFiles.get(file.relative)))
        const result = await run({ action: 'commit', message, seen: seenStatus, files: viewedChanges }).catch(
          failure => {
            if (deliveryStatus(failure) !== 'unsure') setPurpose('')
            throw failure
          },
        )
        setSubject(result.message || message.trim().split('\n')[0] || null)
        removeSent(message)
        setPurpose('')
      })
    },

    async sync() {
      if (busy || !seenStatus) return
      const { branch, branches, upstream, ahead } = seenStatus
      const willPush = !upstream || ahead > 0
      if (willPush && branch !== '' && (isUnavailable(branches) || branch === branches.defaultBranch)) {
        const title = isUnavailable(branches)
          ? t('Push “{branch}”? It may be the default branch.', { branch })
          : t('Push to default branch “{branch}”?', { branch })
        if (!(await ask({ title, confirm: t('Push') }))) return
      }
      void runTask('sync', upstream ? t('Sync failed') : t('Publish failed'), async () => {
        await run({ action: 'sync', seen: seenStatus })
      })
    },

    createPullRequest() {
      if (busy || !seenStatus) return
      const ifStillHere = guardNavigation()
      void runTask('pr', t("Couldn't create the pull request"), async () => {
        const { url } = await run({ action: 'pr', seen: seenStatus })
        if (url) ifStillHere(() => void linkingApi.open(url).catch(() => {}))
      })
    },
  }
}

/**
 * Agents check out other branches while somebody writes what to commit, also while his app is away or begins anew: his
 * words go along, unless others wait there. Gives the field that he sees. It is another one only once they are in it:
 * emptied for a moment, it would lose his place in them, and a Chinese word that isn't whole yet.
 */
function useMessageFieldName(
  draftScope: string,
  status: GitStatusSummary | null,
  isOpen: boolean,
  isBusy: boolean,
): string {
  const branchField = `commit:${draftScope}:${status?.branch ?? ''}`
  const [storedField, fieldStore] = useDraftWhileOpen(`commit:${draftScope}`, text, isOpen)
  const currentField = isOpen && status ? (storedField ?? branchField) : branchField
  const [purpose] = useSentDraftPurpose(currentField)
  useLayoutEffect(() => {
    // What is being committed is still the other branch's.
    if (!isOpen || !status || isBusy || storedField === branchField) return
    const [oldDraft, newDraft] = [fieldDraft(currentField), fieldDraft(branchField)]
    const message = oldDraft.read()
    if (message && !newDraft.read()) {
      // With them goes whether they were committed already.
      newDraft.write(message, purpose)
      oldDraft.write('')
    }
    fieldStore.write(branchField)
  })
  return currentField
}

/** What a commit is to take of a file: what is staged, or what was read of it if that is something else. */
function changeAsViewed(file: WorkingTreeFile, viewed: WorkingTreeFile | undefined): ChangedFile {
  const staged = file.inCommit ?? file
  const viewedChanges = viewed ? [viewed.inCommit, viewed].filter(each => each !== null) : []
  return viewedChanges.some(each => isSameChange(each, staged)) ? staged : (viewedChanges[0] ?? staged)
}
