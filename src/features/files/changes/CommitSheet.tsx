// The sheet in which the user writes a commit message, commits, syncs the branch with its remote and creates a pull
// request.
import { ActivityIndicator, View } from 'react-native'
import { t } from '@/i18n'
import type { GitStatusSummary, WorkingTreeFile } from '@/tarn/methods/gitMethods'
import { valueOr } from '@/tarn/unavailableResponseParts'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { VerbatimText } from '@/ui/text/Text'
import { space, tabularNums, useColors } from '@/ui/theme/theme'
import { ChangedLineCounts, formatCount } from './ChangedLineCounts'
import { CommitMessageInput } from './CommitMessageInput'
import { GitRemoteActions } from './GitRemoteActions'
import { aheadBehindText } from './gitBranchTexts'
import { type GitCommitFormOptions, useGitCommitForm } from './useGitCommitForm'
import type { ProjectGitState } from './useProjectGit'

/**
 * Lays out the commit flow from top to bottom: a summary of what is staged, the message, the
 * commit button and the remote actions. The form hook receives all the props of the sheet and owns
 * the message, the running action and the git status shown here. Its single `busy` value goes to
 * every control, so one running action holds back the others. Until a status exists, a placeholder
 * takes the place of the controls, while the summary stays visible.
 */
interface CommitSheetProps extends GitCommitFormOptions {
  git: ProjectGitState
  onClose: () => void
}

export function CommitSheet(props: CommitSheetProps) {
  const { open, onClose, git, staged, changed } = props
  const form = useGitCommitForm(props)
  const { status } = form
  // Doesn't look at the message, so a commit can be started with an empty one. It needs at least
  // one staged file and no other running action.
  const canCommit = staged.length > 0 && form.busy === null
  return (
    <ScrollableSheet
      open={open}
      onClose={onClose}
      title={status?.branch ? `${status.branch}  ${aheadBehindText(status)}`.trimEnd() : t('Changes')}
      maxHeight="82%"
      testID="commit-sheet"
    >
      <StagedSummary
        staged={staged}
        changedCount={changed.length}
        lastCommitSubject={form.subject}
        status={status}
      />
      {status ? (
        <>
          <CommitMessageInput {...form} onMessageChange={form.write} stagedCount={staged.length} />
          <PrimaryButton
            icon="check"
            label={t('Commit')}
            busy={form.busy === 'commit'}
            disabled={!canCommit}
            onPress={form.commit}
          />
          <GitRemoteActions
            status={status}
            changedCount={changed.length}
            busy={form.busy}
            onSync={() => void form.sync()}
            onCreatePullRequest={form.createPullRequest}
          />
        </>
      ) : (
        <StatusPlaceholder error={git.error} />
      )}
    </ScrollableSheet>
  )
}

interface StagedSummaryProps {
  staged: readonly WorkingTreeFile[]
  changedCount: number
  lastCommitSubject: string | null
  status: GitStatusSummary | null
}

/**
 * Staged files take precedence over any message. With none, the subject of the last commit is
 * shown if there is one, and otherwise the text depends on whether changed files remain.
 */
function StagedSummary({ staged, changedCount, lastCommitSubject, status }: StagedSummaryProps) {
  // Null here means that nothing is known about the branches, and the hint about a missing remote
  // then stays hidden. It appears only when the branch data itself reports no remote.
  const branches = valueOr(status?.branches, null)
  // Adds up the staged version of each file, not its working copy, because that version is what
  // gets committed. Two files with 3 staged additions and no `stagedVersion` give 3 + 0 = 3.
  const sum = (count: 'additions' | 'deletions') =>
    staged.reduce((total, { stagedVersion }) => total + (stagedVersion?.[count] ?? 0), 0)
  const n = staged.length
  const message = lastCommitSubject
    ? t('Committed “{subject}”', { subject: lastCommitSubject })
    : changedCount > 0
      ? t('Nothing staged')
      : t('No uncommitted changes')
  return (
    <AppText variant="secondary" tone="inkSecondary" numberOfLines={1} aria-live="polite" style={tabularNums}>
      {n > 0 ? (
        <VerbatimText>{`${t('{n} staged files', { n, count: formatCount(n) })}\u00a0 `}</VerbatimText>
      ) : (
        message
      )}
      {n > 0 && <ChangedLineCounts counts={{ additions: sum('additions'), deletions: sum('deletions') }} />}
      {branches && !branches.remote && !lastCommitSubject && (
        <VerbatimText>{`\u00a0 ·\u00a0 ${t('No remote to push to')}`}</VerbatimText>
      )}
    </AppText>
  )
}

/**
 * A null error means that the status is still loading, so the spinner shows only then. An error
 * replaces both the spinner and the loading text.
 */
function StatusPlaceholder({ error }: { error: string | null }) {
  const { inkSecondary } = useColors()
  return (
    <View style={{ alignItems: 'center', gap: space.md, paddingVertical: space.xl }}>
      {!error && <ActivityIndicator color={inkSecondary} />}
      <AppText tone="inkSecondary" style={{ textAlign: 'center' }}>
        {error ?? t('Loading…')}
      </AppText>
    </View>
  )
}
