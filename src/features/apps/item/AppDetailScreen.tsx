// The page of one app, connector, service, plugin or skill: what it is, how it stands, and what can be done with it.
import { Stack } from 'expo-router'
import { useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useConnection } from '@/features/connection/useConnection'
import { useNothingSaved } from '@/features/connection/useConnectionLine'
import { useWhileSeen } from '@/features/connection/useReading'
import { useWayBack } from '@/features/shell/useWayBack'
import { useT } from '@/i18n'
import { chatApp } from '@/tarn/appChatReference'
import type { AppItem } from '@/tarn/apps/records'
import { AppIcon } from '@/ui/artwork/AppIcon'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { ask, tell, titleAfter } from '@/ui/dialogs/dialogQueue'
import { mayDiscard, useWritten } from '@/ui/forms/mayDiscard'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { fromHere } from '@/ui/navigation/fromHere'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { SettingsSwitchRow } from '@/ui/settings/SettingsSwitchRow'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_CUT_TEXT, CENTERED_TEXT } from '@/ui/text/centered'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'
import { canBeTurnedOff, isAdded, skillBody } from '../appListings'
import { actionLabel, failureText, itemDescription, kindLabel, removeLabel } from '../appWording'
import { CopyCard } from '../CopyCard'
import { isSignedIn, qrTarget } from '../qr/qrTarget'
import { ServicePluginQrSheet } from '../qr/ServicePluginQrSheet'
import { useApps, useAppsStore } from '../useApps'
import { ConnectBlock, type TypedValues } from './ConnectBlock'
import { Disclosures } from './Disclosures'
import { PendingApps } from './PendingApps'
import { Remark } from './Remark'
import { UseAppInChat } from './UseAppInChat'
import { useAppDetail } from './useAppDetail'
import { useServiceAuth } from './useServiceAuth'

export function AppDetailScreen() {
  const t = useT()
  const { id } = useAddressParams<{ id: string }>()
  const { loading, byId, unread } = useApps()
  const { refresh } = useAppsStore()
  const { muted } = useColors()
  const item = byId.get(id)
  const nothingSaved = useNothingSaved()
  return (
    <SettingsPage>
      {item ? (
        <ItemPage key={id} item={item} />
      ) : (
        <View style={{ alignItems: 'center', paddingVertical: space.xxxl }}>
          {nothingSaved ? (
            <AppText tone="inkSecondary" style={CENTERED_TEXT}>
              {nothingSaved}
            </AppText>
          ) : loading ? (
            <ActivityIndicator color={muted} />
          ) : unread.length > 0 ? (
            <Missing reason={t({ en: "Couldn't load", zh: '加载失败' })} onRetry={refresh} />
          ) : (
            <AppText tone="inkSecondary">{t('This item is no longer available.')}</AppText>
          )}
        </View>
      )}
    </SettingsPage>
  )
}

function ItemPage({ item }: { item: AppItem }) {
  const t = useT()
  const store = useAppsStore()
  const { busy: busyItems } = useApps()
  const { command } = useConnection()
  const { muted } = useColors()
  const { detail, stale, refresh } = useAppDetail(item)
  useWhileSeen(() => store.look(item))
  const [failure, setFailure] = useState<string | null>(null)
  const [scanning, setScanning] = useState(false)

  const { kind, state, ref, signIn, address, manualOnly } = item
  const busy = busyItems.has(item.id)
  const added = isAdded(item)
  const links = [...item.links, ...(detail.links ?? [])]
  const service = qrTarget(item, links)
  const auth = useServiceAuth(service?.pluginId ?? null, state === 'connected')
  const needsScan = service !== null && auth.status !== null && !isSignedIn(auth.status)
  const offersConnect =
    kind !== 'skill' &&
    state !== 'unavailable' &&
    signIn !== 'setup' &&
    (!added || state === 'attention' || needsScan)
  const [values, setValues] = useState<TypedValues>({})
  const isTyped = offersConnect && Object.values(values).some(value => value !== '')
  const leave = useStableCallback(async () => {
    if (await mayDiscard(isTyped)) leaveScreen()
  })
  useWritten(isTyped)
  useWayBack(isTyped, leave)
  const about = address ? '' : (item.about ?? detail.about ?? itemDescription(item))
  const app = chatApp(item)

  /** A failure stands on the page, and is told at once. */
  const attempt = async (title: string, work: () => Promise<unknown>) => {
    setFailure(null)
    try {
      await work()
    } catch (reason) {
      const words = failureText(reason)
      setFailure(words)
      tell(titleAfter(reason, title), words)
    }
  }
  const turn = (on: boolean) =>
    void attempt(t('Could not change'), () => {
      const isRead = detail.skills !== undefined || detail.markdown !== undefined
      return store.setEnabled(item, on, isRead ? detail : undefined).catch(reason => {
        void refresh()
        throw reason
      })
    })
  const remove = async () => {
    const action = removeLabel(item)
    const isSure = await ask({
      title: t('{action} {name}?', { action, name: item.name }),
      message: t('Agents on your computer will stop using it.'),
      confirm: action,
      destructive: true,
    })
    if (!isSure) return
    const goOn = fromHere()
    await attempt(t('Could not disconnect'), async () => {
      await store.disconnect(item)
      // Nothing of it is left to show.
      if (address) goOn(leaveScreen)
    })
  }
  const signsOut = useOneAtATime()
  const logOut = (pluginId: string) =>
    signsOut.run('', () =>
      attempt(t({ en: 'Could not log out', zh: '退出登录失败' }), async () => {
        await command('apps.serviceAuthLogout', { pluginId })
        auth.readAgain()
        void store.refresh()
        haptics.selection()
      }),
    )
  const scanAgain = () => {
    haptics.selection()
    setScanning(true)
  }
  const scanned = () => {
    setScanning(false)
    auth.readAgain()
    void store.refresh()
  }

  const spinner = <ActivityIndicator size="small" color={muted} />
  const waitsForDetail = stale && (kind === 'skill' || kind === 'plugin' || (kind === 'connector' && added))
  return (
    <View style={{ gap: space.xl }}>
      <Stack.Screen options={androidBackHeader('', null, true, leave)} />
      <Head item={item} about={about} />
      {added && state !== 'attention' && <StateLine item={item} />}
      {app && <UseAppInChat app={app} busy={busy} />}
      {state === 'attention' && (
        <Remark caution>{t('The sign-in stopped working. Connect again to keep using it.')}</Remark>
      )}
      {added && needsScan && (
        <Remark caution>
          {t({
            en: 'Authorization is missing or expired. Scan QR code again to continue.',
            zh: '扫码授权未完成或已过期，请重新扫码连接。',
          })}
        </Remark>
      )}
      {state === 'unavailable' && <Remark>{t('This item cannot be added from here.')}</Remark>}
      {signIn === 'setup' && !added && (
        <Remark>{t('This one needs setting up in Tarn on your computer first.')}</Remark>
      )}
      {offersConnect && (
        <ConnectBlock
          item={item}
          values={values}
          onValues={setValues}
          detail={detail}
          stale={stale}
          onStale={refresh}
          onScan={service ? scanAgain : null}
          onAttempt={attempt}
        />
      )}
      {failure && (
        <AppText variant="secondary" tone="deletions" aria-live="polite">
          {failure}
        </AppText>
      )}
      {added && <PendingApps pluginId={item.id} />}
      {manualOnly && (
        <ChoiceCard>
          <SettingsRow
            label={t({ en: 'Trigger', zh: '调用方式' })}
            value={t({ en: 'Manual only', zh: '点名时调用' })}
          />
        </ChoiceCard>
      )}
      {added && canBeTurnedOff(item) && (
        <ChoiceCard>
          {busy ? (
            <SettingsRow label={t('Enabled')} accessory={spinner} />
          ) : (
            <SettingsSwitchRow label={t('Enabled')} value={state !== 'disabled'} onChange={turn} />
          )}
        </ChoiceCard>
      )}
      {address && <CopyCard title={t('Server address')} spoken={t('Copy server address')} text={address} />}
      {waitsForDetail && <ActivityIndicator color={muted} />}
      {detail.toolsNeedUpdate && !detail.tools?.length && (
        <Remark>
          {t(
            "This computer's Tarn can't list a server's tools yet. Update Tarn on the computer to see them.",
          )}
        </Remark>
      )}
      <Disclosures
        item={item}
        detail={detail}
        agentText={skillBody(detail.markdown ?? '')}
        links={links}
        requirementsShown={offersConnect}
      />
      {service && isSignedIn(auth.status) && (
        <ChoiceCard>
          <SettingsRow label={t({ en: 'Refresh QR sign-in', zh: '重新扫码授权' })} onPress={scanAgain} />
          <SettingsRow
            destructive
            showChevron={false}
            label={t({ en: 'Log out', zh: '退出登录' })}
            accessory={signsOut.busy && spinner}
            onPress={signsOut.busy ? undefined : () => void logOut(service.pluginId)}
          />
        </ChoiceCard>
      )}
      {added && kind !== 'skill' && (
        <ChoiceCard>
          <SettingsRow
            destructive
            icon="trash"
            showChevron={false}
            label={removeLabel(item)}
            accessory={busy && spinner}
            onPress={busy ? undefined : () => void remove()}
          />
        </ChoiceCard>
      )}
      {ref.kind === 'service' && (
        <ServicePluginQrSheet
          target={scanning ? service : null}
          authStatus={auth.status}
          onClose={() => setScanning(false)}
          onConnected={scanned}
          onLoggedOut={scanned}
        />
      )}
    </View>
  )
}

function Head({ item, about }: { item: AppItem; about: string }) {
  return (
    <View style={{ alignItems: 'center', gap: space.md }}>
      <AppIcon item={item} size={64} />
      <View style={{ alignItems: 'center', gap: space.xxs }}>
        <AppText variant="title" tone="ink" role="heading" style={CENTERED_TEXT}>
          {item.name}
        </AppText>
        <AppText variant="secondary" tone="inkSecondary" style={CENTERED_TEXT}>
          {kindLabel(item)}
        </AppText>
      </View>
      {about !== '' && (
        <AppText tone="inkSecondary" numberOfLines={2} style={CENTERED_CUT_TEXT}>
          {about}
        </AppText>
      )}
    </View>
  )
}

function StateLine({ item }: { item: AppItem }) {
  const { additions, muted } = useColors()
  const isOff = item.state === 'disabled'
  return (
    <View style={{ flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: space.sm }}>
      <Icon name={isOff ? 'minus' : 'check'} size={sizes.iconSm} color={isOff ? muted : additions} />
      <AppText variant="secondary" tone="inkSecondary">
        {actionLabel(item)}
      </AppText>
    </View>
  )
}
