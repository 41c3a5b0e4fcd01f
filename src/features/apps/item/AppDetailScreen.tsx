// Page of one app, connector, service, plugin or skill, with its description, status and actions.
import { Stack } from 'expo-router'
import { useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { useNotAvailableOfflineMessage } from '@/features/connection/useConnectionLine'
import { usePolling } from '@/features/connection/usePolledQuery'
import { useInterceptBack } from '@/features/shell/useInterceptBack'
import { useT } from '@/i18n'
import { chatApp } from '@/tarn/appChatReference'
import type { AppItem } from '@/tarn/apps/appsListingTypes'
import { AppIcon } from '@/ui/artwork/AppIcon'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { ask, failureDialogTitle, tell } from '@/ui/dialogs/dialogQueue'
import { confirmDiscard, useUnsavedInput } from '@/ui/forms/confirmDiscard'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { SettingsSwitchRow } from '@/ui/settings/SettingsSwitchRow'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT, CENTERED_TRUNCATED_TEXT } from '@/ui/text/centeredTextStyles'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'
import { canTurnAppOff, isAdded, skillBody } from '../appListings'
import { actionLabel, failureText, itemDescription, kindLabel, removeLabel } from '../appWording'
import { CopyableTextCard } from '../CopyableTextCard'
import { isSignedInToService, qrSignInTarget } from '../qr/qrSignInTarget'
import { ServicePluginQrSheet } from '../qr/ServicePluginQrSheet'
import { useApps, useAppsStore } from '../useApps'
import { AppDetailNote } from './AppDetailNote'
import { AppDetailRows } from './AppDetailRows'
import { AppsAwaitingSignIn } from './AppsAwaitingSignIn'
import { ConnectAppForm, type CredentialValues } from './ConnectAppForm'
import { UseAppInChat } from './UseAppInChat'
import { useAppDetail } from './useAppDetail'
import { useServiceSignInStatus } from './useServiceSignInStatus'

/**
 * Chooses between the item's page and a reason for its absence. The order matters: being offline
 * comes first, then a running refresh, then lists that failed to load. Only when none of these
 * applies is the item said to be gone, because until then its absence proves nothing.
 */
export function AppDetailScreen() {
  const t = useT()
  const { id } = useRouteParams<{ id: string }>()
  const { refreshing, itemById, unavailableNotices } = useApps()
  const { refresh } = useAppsStore()
  const { muted } = useColors()
  // Looked up again on each render, so the page follows the store. An item that is found is shown
  // even during a refresh, without a spinner in its place.
  const item = itemById.get(id)
  const offlineMessage = useNotAvailableOfflineMessage()
  // The `key` on the item page ties its state to the id. With another id the page is mounted anew,
  // so entered credentials and a failure message don't carry over to a different item.
  return (
    <SettingsPage>
      {item ? (
        <ItemPage key={id} item={item} />
      ) : (
        <View style={{ alignItems: 'center', paddingVertical: space.xxxl }}>
          {offlineMessage ? (
            <AppText tone="inkSecondary" style={CENTERED_TEXT}>
              {offlineMessage}
            </AppText>
          ) : refreshing ? (
            <ActivityIndicator color={muted} />
          ) : unavailableNotices.length > 0 ? (
            <MissingContentNotice reason={t({ en: "Couldn't load", zh: '加载失败' })} onRetry={refresh} />
          ) : (
            <AppText tone="inkSecondary">{t('This item is no longer available.')}</AppText>
          )}
        </View>
      )}
    </SettingsPage>
  )
}

/**
 * Holds the state that the form, the QR sheet and the action rows share: the entered values, the
 * last failure and whether the sheet is open. Actions go through `runAction`, and the page then
 * follows the store and the sign-in status.
 */
function ItemPage({ item }: { item: AppItem }) {
  const t = useT()
  const store = useAppsStore()
  const { busy: busyItems } = useApps()
  const { command } = useConnection()
  const { muted } = useColors()
  // The list item is there from the start, while the detail arrives later. Everything read from
  // `detail` below therefore needs a fallback for a value that isn't there yet.
  const { detail, isLoading, refresh } = useAppDetail(item)
  usePolling(() => store.refreshItem(item))
  const [failure, setFailure] = useState<string | null>(null)
  const [isQrSheetOpen, setIsQrSheetOpen] = useState(false)

  const { kind, state, ref, signIn, address, manualOnly } = item
  const busy = busyItems.has(item.id)
  const added = isAdded(item)
  // Joined before the QR target is worked out, because the target is derived from the links too.
  // It can therefore change from null once the detail brings its links.
  const links = [...item.links, ...(detail.links ?? [])]
  const service = qrSignInTarget(item, links)
  // A hook has to run on every render, so an item without a QR target passes null instead of
  // skipping the call.
  const serviceSignIn = useServiceSignInStatus(service?.pluginId ?? null, state === 'connected')
  // A status of null means that it isn't known, which is not the same as signed out. Without that
  // check, the page would ask for a new scan before the first status has arrived.
  const needsScan =
    service !== null && serviceSignIn.status !== null && !isSignedInToService(serviceSignIn.status)
  // An added item normally has no form. It comes back when the sign-in stopped working or a scan
  // is due. For example, a service in state "connected" has the form while `needsScan` is true and
  // loses it once the status reports a sign-in. Skills, unavailable items and those with `signIn`
  // "setup" never get it.
  const offersConnect =
    kind !== 'skill' &&
    state !== 'unavailable' &&
    signIn !== 'setup' &&
    (!added || state === 'attention' || needsScan)
  // Kept here and not in the form, because the form is unmounted whenever `offersConnect` turns
  // false and the guards against leaving need the values too. The reset below runs during
  // rendering and must stay behind its check: `{ secret: 'lamp' }` has one key and is replaced by
  // `{}`, which has none, so the next pass stops. An unconditional call would render forever.
  const [values, setValues] = useState<CredentialValues>({})
  // After a sign-in in the browser, nothing else clears the values. The form would show them again after a disconnect.
  if (state === 'connected' && Object.keys(values).length > 0) setValues({})
  // Emptying a field leaves its key with an empty string, so `{ secret: '' }` doesn't count as
  // input. Values also don't count while the form is hidden, since the user would be asked about
  // something that isn't on the page.
  const hasEnteredValues = offersConnect && Object.values(values).some(value => value !== '')
  // Shared by the header's back button and the intercepted back action, so both ask the same
  // question before input is lost.
  const leave = useStableCallback(async () => {
    if (await confirmDiscard(hasEnteredValues)) leaveScreen()
  })
  useUnsavedInput(hasEnteredValues)
  useInterceptBack(hasEnteredValues, leave)
  // An item with an address shows no description, as the address has its own card further down.
  // Otherwise the first value that isn't null or undefined wins. An empty string counts as a
  // value, and the header then leaves the paragraph out.
  const about = address ? '' : (item.about ?? detail.about ?? itemDescription(item))
  const app = chatApp(item)

  /** Runs an action. A failure is shown in a dialog and stays visible on the page. */
  const runAction = async (title: string, work: () => Promise<unknown>) => {
    // Cleared first, so that the message of an earlier attempt doesn't stand next to an action
    // that is still running.
    setFailure(null)
    try {
      // A rejection of `work` ends here and isn't passed on. Callers can therefore ignore the
      // returned promise, but code after `await runAction(...)` runs after a failure too. Steps
      // that depend on success belong inside `work`.
      await work()
    } catch (reason) {
      const message = failureText(reason)
      setFailure(message)
      tell(failureDialogTitle(reason, title), message)
    }
  }
  const changeEnabled = (on: boolean) =>
    void runAction(t('Could not change'), () => {
      // Before loading, `detail` is an object without these two properties. The store then gets
      // undefined, so that an unloaded detail isn't taken for one that says the item has no skills
      // or text.
      const isDetailLoaded = detail.skills !== undefined || detail.markdown !== undefined
      return store.setEnabled(item, on, isDetailLoaded ? detail : undefined).catch(reason => {
        // A failed change may mean that the detail on the page is out of date, so it is read
        // again. This isn't awaited, and the reason is thrown on at once so that `runAction` can
        // show it.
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
    // Taken before the request starts. The user may go elsewhere while the item is being
    // disconnected, and closing a screen at that point must not hit the wrong one.
    const ifStillHere = guardNavigation()
    await runAction(t('Could not disconnect'), async () => {
      // If this throws, the line that closes the page is skipped, and the failure stays readable
      // on it.
      await store.disconnect(item)
      // A removed custom connector no longer exists, so close its page.
      if (address) ifStillHere(leaveScreen)
    })
  }
  // The page has a single log-out action, so one fixed key is enough. While a request runs, `busy`
  // puts a spinner in the row and takes away its press handler.
  const logOutRequest = useOneAtATime()
  const logOut = (pluginId: string) =>
    logOutRequest.run('', () =>
      runAction(t({ en: 'Could not log out', zh: '退出登录失败' }), async () => {
        // The steps below run only when the log-out succeeded. After a failure the status and the
        // row stay as they are, and the user can try again.
        await command('apps.serviceAuthLogout', { pluginId })
        // The status of the service and the list of items are loaded separately. Both have to be
        // read again, or the page could show a signed-out service next to an item that still looks
        // connected.
        serviceSignIn.refresh()
        void store.refresh()
        haptics.selection()
      }),
    )
  const openQrSheet = () => {
    haptics.selection()
    setIsQrSheetOpen(true)
  }
  // Serves both outcomes of the sheet, a new sign-in and a log-out, since either makes the status
  // and the list outdated.
  const onSignInChanged = () => {
    setIsQrSheetOpen(false)
    serviceSignIn.refresh()
    void store.refresh()
  }

  const spinner = <ActivityIndicator size="small" color={muted} />
  // A connector that isn't added gets no spinner here, even while its detail loads. Its form shows
  // the waiting in the connect button instead, if it signs in by fields and none are known yet.
  const showsDetailSpinner =
    isLoading && (kind === 'skill' || kind === 'plugin' || (kind === 'connector' && added))
  // The QR sheet at the end is mounted for every item whose `ref` is a service and stays mounted
  // while closed. A null target keeps it closed, both when `isQrSheetOpen` is false and when there
  // is no QR target.
  return (
    <View style={{ gap: space.xl }}>
      <Stack.Screen options={androidBackHeader('', null, true, leave)} />
      <ItemHeader item={item} about={about} />
      {added && state !== 'attention' && <ItemStatus item={item} />}
      {app && <UseAppInChat app={app} busy={busy} />}
      {state === 'attention' && (
        <AppDetailNote caution>
          {t('The sign-in stopped working. Connect again to keep using it.')}
        </AppDetailNote>
      )}
      {added && needsScan && (
        <AppDetailNote caution>
          {t({
            en: 'Authorization is missing or expired. Scan QR code again to continue.',
            zh: '扫码授权未完成或已过期，请重新扫码连接。',
          })}
        </AppDetailNote>
      )}
      {state === 'unavailable' && <AppDetailNote>{t('This item cannot be added from here.')}</AppDetailNote>}
      {signIn === 'setup' && !added && (
        <AppDetailNote>{t('This one needs setting up in Tarn on your computer first.')}</AppDetailNote>
      )}
      {offersConnect && (
        <ConnectAppForm
          item={item}
          values={values}
          onValuesChange={setValues}
          detail={detail}
          isLoadingDetail={isLoading}
          refreshDetail={refresh}
          onScan={service ? openQrSheet : null}
          runAction={runAction}
        />
      )}
      {failure && (
        <AppText variant="secondary" tone="deletions" aria-live="polite">
          {failure}
        </AppText>
      )}
      {added && <AppsAwaitingSignIn pluginId={item.id} />}
      {manualOnly && (
        <ChoiceCard>
          <SettingsRow
            label={t({ en: 'Trigger', zh: '调用方式' })}
            value={t({ en: 'Manual only', zh: '点名时调用' })}
          />
        </ChoiceCard>
      )}
      {added && canTurnAppOff(item) && (
        <ChoiceCard>
          {busy ? (
            <SettingsRow label={t('Enabled')} accessory={spinner} />
          ) : (
            <SettingsSwitchRow label={t('Enabled')} value={state !== 'disabled'} onChange={changeEnabled} />
          )}
        </ChoiceCard>
      )}
      {address && (
        <CopyableTextCard
          title={t('Server address')}
          accessibilityLabel={t('Copy server address')}
          text={address}
        />
      )}
      {showsDetailSpinner && <ActivityIndicator color={muted} />}
      {detail.toolsNeedUpdate && !detail.tools?.length && (
        <AppDetailNote>
          {t(
            "This computer's Tarn can't list a server's tools yet. Update Tarn on the computer to see them.",
          )}
        </AppDetailNote>
      )}
      <AppDetailRows
        item={item}
        detail={detail}
        agentText={skillBody(detail.markdown ?? '')}
        links={links}
        areRequirementsShown={offersConnect}
      />
      {service && isSignedInToService(serviceSignIn.status) && (
        <ChoiceCard>
          <SettingsRow label={t({ en: 'Refresh QR sign-in', zh: '重新扫码授权' })} onPress={openQrSheet} />
          <SettingsRow
            destructive
            showChevron={false}
            label={t({ en: 'Log out', zh: '退出登录' })}
            accessory={logOutRequest.busy && spinner}
            onPress={logOutRequest.busy ? undefined : () => void logOut(service.pluginId)}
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
          target={isQrSheetOpen ? service : null}
          authStatus={serviceSignIn.status}
          onClose={() => setIsQrSheetOpen(false)}
          onConnected={onSignInChanged}
          onLoggedOut={onSignInChanged}
        />
      )}
    </View>
  )
}

/**
 * Leaves the paragraph out for an empty `about`, because an empty text element would still take up
 * the gap above it. Longer text is cut after two lines.
 */
function ItemHeader({ item, about }: { item: AppItem; about: string }) {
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
        <AppText tone="inkSecondary" numberOfLines={2} style={CENTERED_TRUNCATED_TEXT}>
          {about}
        </AppText>
      )}
    </View>
  )
}

/**
 * Only rendered for added items whose sign-in works, since the "attention" state has a warning of
 * its own in this place.
 */
function ItemStatus({ item }: { item: AppItem }) {
  const { additions, muted } = useColors()
  // "disabled" is the one state with a muted minus. Any other state that gets here has the check
  // mark.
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
