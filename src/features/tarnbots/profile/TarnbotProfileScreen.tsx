// Profile of a Tarnbot: who it is, its tasks, memory and files, and actions such as "Restart".
import { router } from 'expo-router'
import type { ReactElement } from 'react'
import { View } from 'react-native'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useTarnbotPrefs } from '@/features/roster/tarnbotPrefs'
import { useT } from '@/i18n'
import { formatLocale } from '@/i18n/language'
import type { Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import type { TarnbotProfile } from '@/tarn/methods/tarnbotFileMethods'
import { withLeadTarnbot, withTarnbotMuted } from '@/tarn/tarnbots/tarnbotListPreferences'
import { isUnavailable, valueOr } from '@/tarn/unavailableResponseParts'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { PillButton } from '@/ui/forms/PillButton'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { confirmDeleteTarnbot, confirmRestart } from '../tarnbotTexts'
import { type TarnbotAction, useTarnbot, useTarnbotActions } from '../useTarnbot'
import { MissingTarnbotPage, TarnbotProfilePlaceholder } from './ProfilePlaceholders'
import { useTarnbotModel } from './useTarnbotModel'
import { stateLabel, useTarnbotProfile } from './useTarnbotProfile'

/**
 * Combines two sources: the Tarnbot from useTarnbot, which is enough for the identity at the top,
 * and its profile, which the links and actions wait for. The top is therefore visible while the
 * profile is loading or has failed. Pause, resume and restart go through runAndRefresh, so the
 * page shows the new state afterwards, while deleting leaves the page instead. The phone settings
 * take a separate path and change only the local preferences.
 */
export function TarnbotProfileScreen() {
  const { tarnbotId = '' } = useRouteParams<{ tarnbotId?: string }>()
  const tarnbot = useTarnbot(tarnbotId)
  const { data: profile, error, refresh } = useTarnbotProfile(tarnbotId)
  const pull = usePullToRefresh(refresh)
  const runAction = useTarnbotActions(tarnbotId)
  // Refreshes only if the action reports success. The pause row takes its label from
  // profile.paused, so it would keep offering the old action without the refresh.
  const runAndRefresh = async (name: TarnbotAction) => {
    if (await runAction(name)) refresh()
  }
  // The guard is taken before the action starts. The callback then closes the profile only if the
  // user is still on it.
  const remove = () => {
    const ifStillHere = guardNavigation()
    void runAction('tarnbot.delete', () => ifStillHere(leaveScreen))
  }
  // Has to come after the hooks, because React needs the same hooks in the same order on every
  // render.
  if (!tarnbot) return <MissingTarnbotPage />
  return (
    <SettingsPage {...pull}>
      <Identity tarnbot={tarnbot} />
      {profile ? (
        <>
          <ProfileLinks tarnbot={tarnbot} profile={profile} />
          <PhoneSettings tarnbotId={tarnbotId} />
          <ActionsCard
            name={tarnbot.name}
            paused={profile.paused}
            onAction={runAndRefresh}
            onDelete={remove}
          />
        </>
      ) : (
        <TarnbotProfilePlaceholder error={error} onRetry={refresh} />
      )}
    </SettingsPage>
  )
}

function Identity({ tarnbot }: { tarnbot: Tarnbot }) {
  const t = useT()
  const { sheet } = useColors()
  const { id: tarnbotId, name, mascot, color, status } = tarnbot
  // An empty model hides the whole line, including the logo. The logo and the effort are each left
  // out if they have no value.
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

/**
 * Builds the rows that lead to the subpages, with a short value where one is known. Parts of the
 * profile can be unavailable on their own. Tasks then show "Unknown", which differs from "None"
 * for a total of 0; with 3 tasks of which 0 are enabled, the row shows "0 on". The library count
 * is left blank both when it is unavailable and when it is 0.
 */
function ProfileLinks({ tarnbot, profile }: { tarnbot: Tarnbot; profile: TarnbotProfile }) {
  const t = useT()
  const { id: tarnbotId, projectIds } = tarnbot
  const { tasks, library, state, paused } = profile
  // Unavailable tasks become null and then undefined through the optional chaining, so the note
  // below the card is hidden just as it is when no next task exists.
  const nextTaskAt = valueOr(tasks, null)?.next
  const params = { tarnbotId }
  return (
    <>
      <SettingsCard>
        <SettingsRow
          icon="automation"
          label={t('Scheduled tasks')}
          value={
            isUnavailable(tasks)
              ? t('Unknown')
              : tasks.total > 0
                ? t('{n} on', { n: tasks.enabled })
                : t('None')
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
          value={!isUnavailable(library) && library.files > 0 ? String(library.files) : undefined}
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
      {nextTaskAt !== undefined && (
        <SettingsNote>
          {paused
            ? t('Paused tasks wait until you resume on this computer.')
            : t('Next scheduled task {when}.', { when: formatTaskTime(nextTaskAt) })}
        </SettingsNote>
      )}
    </>
  )
}

/**
 * Takes milliseconds, as Date does. The language comes from the app's locale, and the time zone is
 * the phone's because none is passed. The year is left out.
 */
const formatTaskTime = (at: number) =>
  new Date(at).toLocaleString(formatLocale(), {
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  })

/** Settings that are stored only on this phone. */
function PhoneSettings({ tarnbotId }: { tarnbotId: string }) {
  const t = useT()
  // Both switches pass updatePrefs a function, so a change builds on the preferences handed to it
  // and not on those of the last render. Notifications are stored inverted: a Tarnbot missing from
  // mutedIds has them on, and switching on passes false for muted. There is a single leadId, so
  // choosing this Tarnbot replaces another lead, and switching it off stores null.
  const [{ mutedIds, leadId }, updatePrefs] = useTarnbotPrefs()
  // The visible label belongs to the row, so the switch gets the same text as its accessibility
  // label.
  const renderSwitch = (
    label: string,
    value: boolean,
    onValueChange: (on: boolean) => void,
  ): ReactElement => <TarnSwitch accessibilityLabel={label} value={value} onValueChange={onValueChange} />
  return (
    <>
      <SettingsHeading>{t('On this phone')}</SettingsHeading>
      <SettingsCard>
        <SettingsRow
          icon="notifications"
          label={t('Notifications')}
          accessory={renderSwitch(t('Notifications'), !mutedIds.includes(tarnbotId), on =>
            updatePrefs(prefs => withTarnbotMuted(prefs, tarnbotId, !on)),
          )}
        />
        <SettingsRow
          icon="sparkle"
          label={t('Lead Tarnbot')}
          accessory={renderSwitch(t('Lead Tarnbot'), leadId === tarnbotId, on =>
            updatePrefs(prefs => withLeadTarnbot(prefs, on ? tarnbotId : null)),
          )}
        />
      </SettingsCard>
      <SettingsNote>{t('Lead Tarnbot stays pinned at the top.')}</SettingsNote>
    </>
  )
}

/**
 * Deleting has its own callback because it ends with leaving the page, whereas the actions sent
 * through onAction end with a refresh.
 */
interface ActionsCardProps {
  name: string
  paused: boolean
  onAction: (action: TarnbotAction) => Promise<void>
  onDelete: () => void
}

/**
 * The paused flag selects icon, label and command together, so they can't disagree: true shows
 * "Resume assistant" and sends 'tarnbot.resume'. Pausing and resuming run at once. Restart, which
 * sends 'tarnbot.reset', and Delete hand their callback to a confirmation first.
 */
function ActionsCard({ name, paused, onAction, onDelete }: ActionsCardProps) {
  const t = useT()
  return (
    <View style={{ marginTop: space.xxl, minHeight: sizes.row }}>
      <SettingsCard>
        <SettingsRow
          icon={paused ? 'sparkle' : 'pause'}
          label={paused ? t('Resume assistant') : t('Pause assistant')}
          showChevron={false}
          onPress={() => void onAction(paused ? 'tarnbot.resume' : 'tarnbot.pause')}
        />
        <SettingsRow
          icon="refresh"
          label={t('Restart')}
          showChevron={false}
          onPress={() => void confirmRestart(name, () => void onAction('tarnbot.reset'))}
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
