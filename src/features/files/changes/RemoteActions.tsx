// What a branch can do with its remote right now.
import { ActivityIndicator, Pressable, View } from 'react-native'
import { t } from '@/i18n'
import { links } from '@/platform/links'
import type { GitStatusSummary } from '@/tarn/methods/git'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import type { CommitWork } from './useCommit'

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
  const creates = busy === 'pr' || (busy === null && canCreatePullRequest(status, changed))
  if (!sync && !pr && !creates) return null
  return (
    <View style={{ flexDirection: 'row', gap: space.md }}>
      {sync && (
        <Action icon="send" label={sync} busy={busy === 'sync'} disabled={busy !== null} onPress={onSync} />
      )}
      {pr ? (
        <Action
          icon="branch"
          label={t('View PR #{number}', { number: pr.number })}
          onPress={() => {
            if (pr.url) links.open(pr.url).catch(() => {})
          }}
        />
      ) : (
        creates && (
          <Action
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

/** Null while branch and remote are the same, or there is no remote. */
export function syncLabel({ remote, upstream, ahead, behind }: GitStatusSummary): string | null {
  if (!remote) return null
  if (!upstream) return t('Publish Branch')
  if (ahead > 0 && behind > 0) return `${t('Sync')} ↓${behind} ↑${ahead}`
  if (ahead > 0) return t('Push {n} commits', { n: ahead })
  return behind > 0 ? t('Pull {n} commits', { n: behind }) : null
}

/** Everything is committed, and the branch has something that the default one has not. */
export function canCreatePullRequest(status: GitStatusSummary, changed: number): boolean {
  const { remote, branch, defaultBranch, pr, behind, aheadOfDefault } = status
  const isOther = defaultBranch !== '' && branch !== defaultBranch
  return remote && isOther && !pr && changed === 0 && aheadOfDefault > 0 && behind === 0
}

interface ActionProps {
  icon: IconName
  label: string
  busy?: boolean
  disabled?: boolean
  onPress: () => void
}

function Action({ icon, label, busy = false, disabled = false, onPress }: ActionProps) {
  const styles = useStyles()
  const { ink } = useColors()
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-busy={busy}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.action, (pressed || (disabled && !busy)) && { opacity: 0.5 }]}
    >
      {busy ? (
        <ActivityIndicator size="small" color={ink} />
      ) : (
        <Icon name={icon} size={sizes.iconSm} color={ink} />
      )}
      <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={{ flexShrink: 1 }}>
        {label}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  action: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.md,
    minHeight: sizes.touch,
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
}))
