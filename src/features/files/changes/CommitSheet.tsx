// Where a commit gets its message, and goes on to the remote and into a pull request.
import { ActivityIndicator, View } from 'react-native'
import { t } from '@/i18n'
import type { GitStatusSummary, WorkingFile } from '@/tarn/methods/git'
import { ifRead } from '@/tarn/unread'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { AppText } from '@/ui/text/AppText'
import { AsWritten } from '@/ui/text/Text'
import { space, tabularNums, useColors } from '@/ui/theme/theme'
import { aheadAndBehind } from './branchWords'
import { ChangedLineCounts, formatCount } from './counts'
import { MessageBox } from './MessageBox'
import { RemoteActions } from './RemoteActions'
import { type CommitNeeds, useCommit } from './useCommit'
import type { ProjectGit } from './useProjectGit'

interface CommitSheetProps extends CommitNeeds {
  git: ProjectGit
  onClose: () => void
}

export function CommitSheet(props: CommitSheetProps) {
  const { open, onClose, git, staged, changed } = props
  const status = git.data
  const commit = useCommit(props)
  const canCommit = staged.length > 0 && commit.busy === null
  return (
    <PageSheet
      open={open}
      onClose={onClose}
      title={status?.branch ? `${status.branch}  ${aheadAndBehind(status)}`.trimEnd() : t('Changes')}
      maxHeight="82%"
      testID="commit-sheet"
    >
      <Summary staged={staged} changed={changed.length} subject={commit.subject} status={status} />
      {status ? (
        <>
          <MessageBox {...commit} onWrite={commit.write} staged={staged.length} />
          <PrimaryButton
            icon="check"
            label={t('Commit')}
            busy={commit.busy === 'commit'}
            disabled={!canCommit}
            onPress={commit.commit}
          />
          <RemoteActions
            status={status}
            changed={changed.length}
            busy={commit.busy}
            onSync={() => void commit.sync()}
            onCreatePullRequest={commit.createPullRequest}
          />
        </>
      ) : (
        <Waiting error={git.error} />
      )}
    </PageSheet>
  )
}

interface SummaryProps {
  staged: readonly WorkingFile[]
  changed: number
  subject: string | null
  status: GitStatusSummary | null
}

function Summary({ staged, changed, subject, status }: SummaryProps) {
  const branches = ifRead(status?.branches, null)
  const sum = (count: 'additions' | 'deletions') =>
    staged.reduce((total, { inCommit }) => total + (inCommit?.[count] ?? 0), 0)
  const n = staged.length
  const words = subject
    ? t('Committed “{subject}”', { subject })
    : changed > 0
      ? t('Nothing staged')
      : t('No uncommitted changes')
  return (
    <AppText variant="secondary" tone="inkSecondary" numberOfLines={1} aria-live="polite" style={tabularNums}>
      {n > 0 ? (
        <AsWritten>{`${t('{n} staged files', { n, count: formatCount(n) })}\u00a0 `}</AsWritten>
      ) : (
        words
      )}
      {n > 0 && <ChangedLineCounts file={{ additions: sum('additions'), deletions: sum('deletions') }} />}
      {branches && !branches.remote && !subject && (
        <AsWritten>{`\u00a0 ·\u00a0 ${t('No remote to push to')}`}</AsWritten>
      )}
    </AppText>
  )
}

function Waiting({ error }: { error: string | null }) {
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
