// The message and the actions of the commit sheet: write a message, commit, sync the branch and create a pull request.
// Only one action runs at a time.

import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { fieldDraft, useFieldDraft, useSentDraftPurpose } from '@/features/sessions/fieldDrafts'
import { useDraftWhileOpen } from '@/features/sessions/formDrafts'
import { t } from '@/i18n'
import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { linkingApi } from '@/platform/linkingApi'
import type { ChangedFile } from '@/tarn/files/unifiedPatch'
import { isSameChange } from '@/tarn/git/changedFiles'
import { deliveryStatus } from '@/tarn/link/requestErrors'
import type { GitStatusSummary, WorkingTreeFile } from '@/tarn/methods/gitMethods'
import { list, number, or, readJson, record, text } from '@/tarn/shapes/shapes'
import { isUnavailable } from '@/tarn/unavailableResponseParts'
import { useFreezeKey, useFrozenValue } from '@/ui/consent/useFrozenValue'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import type { ProjectGitState } from './useProjectGit'

/**
 * A commit whose result isn't known yet. It is stored, so that a successful commit can be recognized after a restart.
 */
const pendingCommitShape = record({
  message: text,
  files: list(text),
  /** How many commits were waiting to be pushed before this one. */
  ahead: or(number, 0),
})

export type GitCommitFormAction = 'generate' | 'commit' | 'sync' | 'pr'

export interface GitCommitFormOptions {
  /** Whether the sheet is open. Its actions apply to the branch and files that it showed when it opened. */
  open: boolean
  /** Identifies the folder in the storage key of the message. */
  draftScope: string
  git: Pick<ProjectGitState, 'data' | 'run'>
  /** All files with staged changes. */
  staged: readonly WorkingTreeFile[]
  /** All changed files, staged or not. */
  changed: readonly WorkingTreeFile[]
  /** The files whose diffs the user has opened, as they were at that moment. */
  viewedFiles: ReadonlyMap<string, WorkingTreeFile>
  /** Called when the git status may have changed. Resolves once the new status is shown. */
  onChanged: () => Promise<unknown>
}

export function useGitCommitForm({
  open,
  draftScope,
  git,
  staged,
  changed,
  viewedFiles,
  onChanged,
}: GitCommitFormOptions) {
  const { data: status, run } = git
  const { freezeKey, refreshFrozenValues } = useFreezeKey(open, onChanged)
  const branch = useFrozenValue(status?.branch ?? null, freezeKey)
  // The actions are meant for the branch that was checked out when the sheet opened, and fail if another one is checked
  // out by now. The numbers of commits to push and pull are the current ones.
  const seenStatus = status && branch !== null ? { ...status, branch } : null
  const seenFiles = useFrozenValue(staged, freezeKey) ?? staged
  const [busy, setBusy] = useState<GitCommitFormAction | null>(null)
  // Each branch of a folder has its own message.
  const fieldName = useMessageFieldName(draftScope, status, open, busy !== null)
  const [message, write, removeSent] = useFieldDraft(fieldName)
  const [pendingCommitJson, setPendingCommitJson] = useSentDraftPurpose(fieldName)
  // The app may have closed before it received the result of a commit. The commit was successful if its files are no
  // longer changed and there are more commits to push. Without the second condition, files that an agent has stashed
  // would count as committed.
  const pendingCommit = readJson(pendingCommitShape, pendingCommitJson || null, 'commit')
  const isCommitted =
    pendingCommit !== null &&
    !busy &&
    !changed.some(({ relative }) => pendingCommit.files.includes(relative)) &&
    !(status?.upstream && status.ahead <= pendingCommit.ahead)
  useEffect(() => {
    if (!isCommitted) return
    removeSent(pendingCommit.message)
    setPendingCommitJson('')
  })
  /** First line of the message of the last commit that was made with this form. */
  const [subject, setSubject] = useState<string | null>(null)
  const lastGenerationId = useRef(0)

  const runTask = async (task: GitCommitFormAction, failureTitle: string, action: () => Promise<void>) => {
    setBusy(task)
    // Stay busy until the lists are up to date. Otherwise, an empty message next to uncommitted files would look like
    // lost text.
    await action().then(refreshFrozenValues, failure => {
      tell(failureTitle, failure)
      void refreshFrozenValues()
    })
    setBusy(null)
  }

  return {
    /** The git status with the branch to which the actions apply. Null until it has loaded. */
    status: seenStatus,
    message,
    write,
    busy,
    subject,

    /** Lets the computer write a message. Calling this again cancels a running request. */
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
        // Don't overwrite text that was entered in another window in the meantime.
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
        const stagedPaths = staged.map(({ relative }) => relative)
        setPendingCommitJson(JSON.stringify({ message, files: stagedPaths, ahead: seenStatus.ahead }))
        const viewedChanges = seenFiles.map(file => changeAsViewed(file, viewedFiles.get(file.relative)))
        const result = await run({ action: 'commit', message, seen: seenStatus, files: viewedChanges }).catch(
          failure => {
            if (deliveryStatus(failure) !== 'unsure') setPendingCommitJson('')
            throw failure
          },
        )
        setSubject(result.message || message.trim().split('\n')[0] || null)
        removeSent(message)
        setPendingCommitJson('')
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
 * Returns the name of the field that contains the commit message. If an agent checks out another branch, the message
 * moves to that branch's field. The returned name changes only after the text has moved, so that the input never loses
 * its cursor.
 */
function useMessageFieldName(
  draftScope: string,
  status: GitStatusSummary | null,
  isOpen: boolean,
  isBusy: boolean,
): string {
  const branchField = `commit:${draftScope}:${status?.branch ?? ''}`
  // Stored, so that an unfinished message also moves if the app closes and an agent then checks out another branch.
  // The name isn't `commit:${draftScope}`: on phones, that is the key of the message while no branch is checked out.
  const [storedField, fieldStore] = useDraftWhileOpen(`commit field:${draftScope}`, text, isOpen)
  const currentField = isOpen && status ? (storedField ?? branchField) : branchField
  const [pendingCommitJson] = useSentDraftPurpose(currentField)
  useLayoutEffect(() => {
    // While a commit is running, its message belongs to the branch that it was started on.
    if (!isOpen || !status || isBusy || storedField === branchField) return
    const [oldDraft, newDraft] = [fieldDraft(currentField), fieldDraft(branchField)]
    const message = oldDraft.read()
    if (message && !newDraft.read()) {
      // Also move the pending commit, which shows whether the message has been committed already.
      newDraft.write(message, pendingCommitJson)
      oldDraft.write('')
    }
    fieldStore.write(branchField)
  })
  return currentField
}

/**
 * Returns the version of a file that the user agreed to commit. This is the staged version, unless the user has seen
 * another one in the diff.
 */
function changeAsViewed(file: WorkingTreeFile, viewed: WorkingTreeFile | undefined): ChangedFile {
  const staged = file.stagedVersion ?? file
  const viewedChanges = viewed ? [viewed.stagedVersion, viewed].filter(each => each !== null) : []
  return viewedChanges.some(each => isSameChange(each, staged)) ? staged : (viewedChanges[0] ?? staged)
}
