// Who a Tarnbot is, what it has, and what can be done with it.
import { router } from 'expo-router'
import type { ReactElement } from 'react'
import { View } from 'react-native'
import { useTarnbotPrefs } from '@/features/roster/preferences'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useT } from '@/i18n'
import { formatLocale } from '@/i18n/language'
import type { Tarnbot } from '@/tarn/adapter/records'
import type { TarnbotProfile } from '@/tarn/methods/tarnbotFiles'
import { withLead, withMuted } from '@/tarn/tarnbots/preferences'
import { ifRead, isUnread } from '@/tarn/unread'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { PillButton } from '@/ui/forms/PillButton'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { fromHere } from '@/ui/navigation/fromHere'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { usePull } from '@/ui/usePull'
import { confirmDeleteTarnbot, confirmRestart } from '../texts'
import { type TarnbotAct, useTarnbot, useTarnbotActs } from '../useTarnbot'
import { MissingTarnbot, NotRead } from './ProfilePieces'
import { useTarnbotModel } from './useTarnbotModel'
import { stateLabel, useTarnbotProfile } from './useTarnbotProfile'

export function TarnbotProfileScreen() {
  const { tarnbotId = '' } = useAddressParams<{ tarnbotId?: string }>()
  const tarnbot = useTarnbot(tarnbotId)
  const { data: profile, error, refresh } = useTarnbotProfile(tarnbotId)
  const pull = usePull(refresh)
  const run = useTarnbotActs(tarnbotId)
  const act = async (name: TarnbotAct) => {
    if (await run(name)) refresh()
  }
  const remove = () => {
    const goOn = fromHere()
    void run('tarnbot.delete', () => goOn(leaveScreen))
  }
  if (!tarnbot) return <MissingTarnbot />
  return (
    <SettingsPage {...pull}>
      <Identity tarnbot={tarnbot} />
      {profile ? (
        <>
          <Possessions tarnbot={tarnbot} profile={profile} />
          <OnThisPhone tarnbotId={tarnbotId} />
          <Actions name={tarnbot.name} paused={profile.paused} onAct={act} onDelete={remove} />
        </>
      ) : (
        <NotRead error={error} onRetry={refresh} />
      )}
    </SettingsPage>
  )
}

function Identity({ tarnbot }: { tarnbot: Tarnbot }) {
  const t = useT()
  const { sheet } = useColors()
  const { id: tarnbotId, name, mascot, color, status } = tarnbot
  const { model, harness, effort } = useTarnbotModel(tarnbot)
  return (
    <View style={{ alignItems: 'center', gap: space.md, paddingTop: space.md, paddingBottom: space.xxl }}>
      <TarnbotAvatar icon={mascot} color={color} status={status} size={88} cutout={sheet} />
      <AppText variant="title" tone="ink" role="heading" numberOfLines={1}>
        {name}
      </AppText>
      {model !== '' && (
        <View style={{ flexDirection: 'row', alignItems: 'center', gap: space.sm }}>
          {harness && <ProviderLogo harness={harness} size={15} />}
          <AppText variant="secondary" tone="inkSecondary" numberOfLines={1}>
            {model}
            {effort && (
              <AppText variant="secondary" tone="inkHint">
                {` ${effort}`}
              </AppText>
            )}
          </AppText>
        </View>
      )}
      <PillButton
        label={t('Edit')}
        onPress={() => router.push({ pathname: '/tarnbot-profile/[tarnbotId]/edit', params: { tarnbotId } })}
      />
    </View>
  )
}

function Possessions({ tarnbot, profile }: { tarnbot: Tarnbot; profile: TarnbotProfile }) {
  const t = useT()
  const { id: tarnbotId, projectIds } = tarnbot
  const { tasks, library, state, paused } = profile
  const next = ifRead(tasks, null)?.next
  const params = { tarnbotId }
  return (
    <>
      <SettingsCard>
        <SettingsRow
          icon="automation"
          label={t('Scheduled tasks')}
          value={
            isUnread(tasks) ? t('Unknown') : tasks.total > 0 ? t('{n} on', { n: tasks.enabled }) : t('None')
          }
          onPress={() => router.push({ pathname: '/automations', params })}
        />
        <SettingsRow
          icon="brain"
          label={t('Memory & notes')}
          onPress={() => router.push({ pathname: '/tarnbot-profile/[tarnbotId]/memory', params })}
        />
        <SettingsRow
          icon="folder"
          label={t('Library')}
          value={!isUnread(library) && library.files > 0 ? String(library.files) : undefined}
          onPress={() => router.push({ pathname: '/tarnbot-profile/[tarnbotId]/library', params })}
        />
        <SettingsRow
          icon="computer"
          label={t('Computer')}
          value={t(stateLabel(state))}
          onPress={() => router.push({ pathname: '/tarnbot-profile/[tarnbotId]/computer', params })}
        />
        <SettingsRow
          icon="layers"
          label={t('Projects')}
          value={projectIds.length > 0 ? String(projectIds.length) : t('None')}
          onPress={() => router.push({ pathname: '/tarnbot-profile/[tarnbotId]/projects', params })}
        />
      </SettingsCard>
      {next !== undefined && (
        <SettingsNote>
          {paused
            ? t('Paused tasks wait until you resume on this computer.')
            : t('Next scheduled task {when}.', { when: whenText(next) })}
        </SettingsNote>
      )}
    </>
  )
}

const whenText = (at: number) =>
  new Date(at).toLocaleString(formatLocale(), {
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  })

/** The computer knows nothing of these. */
function OnThisPhone({ tarnbotId }: { tarnbotId: string }) {
  const t = useT()
  const [{ mutedIds, leadId }, change] = useTarnbotPrefs()
  const switched = (label: string, value: boolean, onValueChange: (on: boolean) => void): ReactElement => (
    <TarnSwitch accessibilityLabel={label} value={value} onValueChange={onValueChange} />
  )
  return (
    <>
      <SettingsHeading>{t('On this phone')}</SettingsHeading>
      <SettingsCard>
        <SettingsRow
          icon="notifications"
          label={t('Notifications')}
          accessory={switched(t('Notifications'), !mutedIds.includes(tarnbotId), on =>
            change(prefs => withMuted(prefs, tarnbotId, !on)),
          )}
        />
        <SettingsRow
          icon="sparkle"
          label={t('Lead Tarnbot')}
          accessory={switched(t('Lead Tarnbot'), leadId === tarnbotId, on =>
            change(prefs => withLead(prefs, on ? tarnbotId : null)),
          )}
        />
      </SettingsCard>
      <SettingsNote>{t('Lead Tarnbot stays pinned at the top.')}</SettingsNote>
    </>
  )
}

interface ActionsProps {
  name: string
  paused: boolean
  onAct: (act: TarnbotAct) => Promise<void>
  onDelete: () => void
}

function Actions({ name, paused, onAct, onDelete }: ActionsProps) {
  const t = useT()
  return (
    <View style={{ marginTop: space.xxl, minHeight: sizes.row }}>
      <SettingsCard>
        <SettingsRow
          icon={paused ? 'sparkle' : 'pause'}
          label={paused ? t('Resume assistant') : t('Pause assistant')}
          showChevron={false}
          onPress={() => void onAct(paused ? 'tarnbot.resume' : 'tarnbot.pause')}
        />
        <SettingsRow
          icon="refresh"
          label={t('Restart')}
          showChevron={false}
          onPress={() => void confirmRestart(name, () => void onAct('tarnbot.reset'))}
        />
        <SettingsRow
          icon="trash"
          label={t('Delete Tarnbot')}
          destructive
          showChevron={false}
          onPress={() => void confirmDeleteTarnbot(name, onDelete)}
        />
      </SettingsCard>
    </View>
  )
}
