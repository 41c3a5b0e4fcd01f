// The buttons to sync a branch with its remote, and to create or view its pull request.
import { View } from 'react-native'
import { t } from '@/i18n'
import { linkingApi } from '@/platform/linkingApi'
import type { GitStatusSummary } from '@/tarn/methods/gitMethods'
import { isUnavailable, valueOr } from '@/tarn/unavailableResponseParts'
import { PillButton } from '@/ui/forms/PillButton'
import { space } from '@/ui/theme/theme'
import type { GitCommitFormAction } from './useGitCommitForm'

interface GitRemoteActionsProps {
  status: GitStatusSummary
  changedCount: number
  busy: GitCommitFormAction | null
  onSync: () => void
  onCreatePullRequest: () => void
}

export function GitRemoteActions(props: GitRemoteActionsProps) {
  const { status, changedCount, busy, onSync, onCreatePullRequest } = props
  const { pr } = status
  const sync = gitSyncLabel(status)
  const shouldOfferCreate = busy === 'pr' || (busy === null && canCreatePullRequest(status, changedCount))
  if (!sync && !pr && !shouldOfferCreate) return null
  return (
    <View style={{ flexDirection: 'row', gap: space.md }}>
      {sync && (
        <PillButton
          tall
          style={HALF_WIDTH}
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
          style={HALF_WIDTH}
          icon="branch"
          label={t('View PR #{number}', { number: pr.number })}
          onPress={() => {
            if (pr.url) linkingApi.open(pr.url).catch(() => {})
          }}
        />
      ) : (
        shouldOfferCreate && (
          <PillButton
            tall
            style={HALF_WIDTH}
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

/**
 * Label of the button that publishes, pushes, pulls or syncs the branch. Null if there is nothing to push or pull, or
 * if no remote is known.
 */
export function gitSyncLabel({ branch, branches, upstream, ahead, behind }: GitStatusSummary): string | null {
  if (!upstream) return branch && valueOr(branches, null)?.remote ? t('Publish Branch') : null
  if (ahead > 0 && behind > 0) return `${t('Sync')} ↓${behind} ↑${ahead}`
  if (ahead > 0) return t('Push {n} commits', { n: ahead })
  return behind > 0 ? t('Pull {n} commits', { n: behind }) : null
}

/** Requires that everything is committed, and that the branch has commits which the default branch lacks. */
export function canCreatePullRequest(status: GitStatusSummary, changedCount: number): boolean {
  const { branch, branches, pr, behind } = status
  if (isUnavailable(branches)) return false
  const { remote, defaultBranch, aheadOfDefault } = branches
  const isFeatureBranch = branch !== '' && defaultBranch !== '' && branch !== defaultBranch
  return remote && isFeatureBranch && !pr && changedCount === 0 && aheadOfDefault > 0 && behind === 0
}

const HALF_WIDTH = { flex: 1 } as const
