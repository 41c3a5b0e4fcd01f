// Shows on which computer and in which folder a Tarnbot works, and lets the user pause it.
import { useConnection } from '@/features/connection/useConnection'
import { useOffline } from '@/features/connection/useConnectionLine'
import { useT } from '@/i18n'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { useTarnbotActions } from '../useTarnbot'
import { TarnbotProfilePlaceholder } from './ProfilePlaceholders'
import { stateLabel, useTarnbotProfile } from './useTarnbotProfile'

/**
 * Reads the profile of the Tarnbot named in the route and shows a placeholder until there is one,
 * then its computer, state, folder and pause switch. The same refresh serves the retry button, the
 * pull gesture and the pause action, so the page changes through newly read profile data and keeps
 * no copy of its own.
 */
export function TarnbotComputerScreen() {
  const t = useT()
  const { tarnbotId = '' } = useRouteParams<{ tarnbotId?: string }>()
  const { connected, computer } = useConnection()
  const offline = useOffline()
  const { data: profile, error, refresh } = useTarnbotProfile(tarnbotId)
  const pull = usePullToRefresh(refresh)
  const runAction = useTarnbotActions(tarnbotId)
  // Data decides before the error does: once a profile is there the page stays up, even if error
  // is set as well. The return has to come after all the hooks above, because React needs them
  // called in the same order on every render.
  if (!profile) {
    return (
      <SettingsPage>
        <TarnbotProfilePlaceholder error={error} onRetry={refresh} />
      </SettingsPage>
    )
  }
  const { host, workers, environment, folder } = profile.computer
  // The switch shows profile.paused and not a local value, so the refresh passed along here is
  // what brings its new position. Turning it on sends tarnbot.pause, turning it off
  // tarnbot.resume.
  const setPaused = (paused: boolean) =>
    runAction(paused ? 'tarnbot.pause' : 'tarnbot.resume', () => void refresh())
  // The name of the paired computer wins over the host from the profile, which also steps in when
  // that name is empty. An empty folder hides its heading along with the text.
  return (
    <SettingsPage {...pull}>
      <SettingsCard>
        <SettingsRow
          icon={connected ? 'computer' : 'computerOff'}
          label={computer?.name || host}
          value={connected ? t('Connected') : t('Offline')}
        />
        <SettingsRow icon="sparkle" label={t('Tarnbot')} value={t(stateLabel(profile.state))} />
        <SettingsRow icon="terminal" label={t('Sessions it is running')} value={String(workers)} />
        <SettingsRow
          icon="branch"
          label={t('Where its work runs')}
          value={environment === 'worktree' ? t('A worktree of its own') : t('The project folder')}
        />
      </SettingsCard>
      {folder !== '' && (
        <>
          <SettingsHeading>{t('Its folder')}</SettingsHeading>
          <SettingsNote>{folder}</SettingsNote>
        </>
      )}
      <SettingsHeading>{t('Control')}</SettingsHeading>
      <SettingsCard>
        <SettingsRow
          icon="moon"
          label={t('Pause Tarnbot')}
          accessory={
            <TarnSwitch
              accessibilityLabel={t('Pause Tarnbot')}
              value={profile.paused}
              disabled={offline}
              onValueChange={paused => void setPaused(paused)}
            />
          }
        />
      </SettingsCard>
      <SettingsNote>{t('Paused tasks wait until you resume on this computer.')}</SettingsNote>
    </SettingsPage>
  )
}
