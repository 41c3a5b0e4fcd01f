// What a branch can do with its remote right now.
import { View } from 'react-native'
import { t } from '@/i18n'
import { links } from '@/platform/links'
import type { GitStatusSummary } from '@/tarn/methods/git'
import { ifRead, isUnread } from '@/tarn/unread'
import { PillButton } from '@/ui/forms/PillButton'
import { space } from '@/ui/theme/theme'
import type { CommitWork } from './useCommit'

/**
 * Shows up to two buttons side by side: one that brings branch and remote together, and one that
 * opens the existing pull request or creates a new one. What they offer is worked out from the git
 * status by two exported functions that change nothing. Syncing and creating go back to the
 * caller, which reports the running work through `busy`, while an existing pull request is opened
 * here.
 */
interface RemoteActionsProps {
  status: GitStatusSummary
  changed: number
  busy: CommitWork | null
  onSync: () => void
  onCreatePullRequest: () => void
}

export function RemoteActions(props: RemoteActionsProps) {
  const { status, changed, busy, onSync, onCreatePullRequest } = props
  const { pr } = status
  const sync = syncLabel(status)
  // The button must stay while its own work runs, even if the status then no longer allows a new
  // pull request. During any other work it is hidden, since only null lets the check run.
  const creates = busy === 'pr' || (busy === null && canCreatePullRequest(status, changed))
  if (!sync && !pr && !creates) return null
  return (
    <View style={{ flexDirection: 'row', gap: space.md }}>
      {sync && (
        <PillButton
          tall
          style={HALF}
          icon="send"
          label={sync}
          busy={busy === 'sync'}
          disabled={busy !== null}
          onPress={onSync}
        />
      )}
      {pr ? (
        <PillButton
          tall
          style={HALF}
          icon="branch"
          label={t('View PR #{number}', { number: pr.number })}
          onPress={() => {
            if (pr.url) links.open(pr.url).catch(() => {})
          }}
        />
      ) : (
        creates && (
          <PillButton
            tall
            style={HALF}
            icon="branch"
            label={t('Create PR')}
            busy={busy === 'pr'}
            disabled={busy !== null}
            onPress={onCreatePullRequest}
          />
        )
      )}
    </View>
  )
}

/** Null while branch and remote are the same, or no remote is known. */
export function syncLabel({ branch, branches, upstream, ahead, behind }: GitStatusSummary): string | null {
  // Without an upstream the two counts are not looked at. Branches that have not been read count
  // as having no remote.
  if (!upstream) return branch && ifRead(branches, null)?.remote ? t('Publish Branch') : null
  // This has to come first: ahead 1 and behind 2 give "Sync ↓2 ↑1", where the next check would
  // mention only the push.
  if (ahead > 0 && behind > 0) return `${t('Sync')} ↓${behind} ↑${ahead}`
  if (ahead > 0) return t('Push {n} commits', { n: ahead })
  return behind > 0 ? t('Pull {n} commits', { n: behind }) : null
}

/** Everything is committed, and the branch has something that the default one has not. */
export function canCreatePullRequest(status: GitStatusSummary, changed: number): boolean {
  const { branch, branches, pr, behind } = status
  if (isUnread(branches)) return false
  const { remote, defaultBranch, aheadOfDefault } = branches
  const isOther = branch !== '' && defaultBranch !== '' && branch !== defaultBranch
  return remote && isOther && !pr && changed === 0 && aheadOfDefault > 0 && behind === 0
}

const HALF = { flex: 1 } as const
