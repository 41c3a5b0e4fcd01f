// Adds a custom connector by its URL, or a plugin marketplace.
import { useIsFocused } from 'expo-router'
import { useEffect, useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { Segments } from '@/ui/choices/Segments'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'
import { failureText } from '../appWording'
import { useApps, useAppsStore } from '../useApps'
import { useAppsNavigationActions } from '../useAppsNavigationActions'
import { AddConnectorForm } from './AddConnectorForm'
import { AddMarketplaceForm } from './AddMarketplaceForm'
import { addedConnectorItem } from './customConnectorValidation'
import { useCustomConnectorForm } from './useCustomConnectorForm'
import { useMarketplaceForm } from './useMarketplaceForm'

/** Sends the form of either tab, one request at a time. A failure stays visible until the user changes something. */
export interface FormSubmitHandle {
  busy: boolean
  /**
   * `onFailure` gets the raw failure, so a form can react to its error code. The message for the
   * user is set separately.
   */
  run: (work: () => Promise<unknown>, onFailure?: (failure: unknown) => void) => Promise<void>
  clearFailure: () => void
}

export function AddConnectorScreen() {
  const t = useT()
  const { mode } = useRouteParams<{ mode?: string }>()
  // The route's `mode` only decides the first tab; later the state does. Any value other than
  // `marketplace` opens the connector tab.
  const [tab, setTab] = useState<'connector' | 'marketplace'>(
    mode === 'marketplace' ? 'marketplace' : 'connector',
  )
  // Both forms keep their values here, because switching tabs unmounts the form that is left.
  const connectorForm = useCustomConnectorForm()
  const marketplaceForm = useMarketplaceForm()
  useOpenAddedConnector(connectorForm.clearForm)
  const [failure, setFailure] = useState<string | null>(null)
  const { busy, run } = useOneAtATime()

  const clearFailure = () => setFailure(null)
  const submission: FormSubmitHandle = {
    busy,
    clearFailure,
    // The form passes the work first and the failure handler second, while the inner `run` takes
    // them the other way round. The old failure is cleared inside the work, so it stays until the
    // new attempt really starts.
    run: (work, onFailure) =>
      run(
        reason => {
          onFailure?.(reason)
          setFailure(failureText(reason))
        },
        () => {
          clearFailure()
          return work()
        },
      ),
  }
  const failureMessage = failure && (
    <AppText variant="secondary" tone="danger" aria-live="polite">
      {failure}
    </AppText>
  )
  return (
    <SettingsPage>
      <View style={{ gap: space.xl }}>
        <Segments
          tabs
          options={[
            { value: 'connector', label: t({ en: 'Connector', zh: '连接器' }) },
            { value: 'marketplace', label: t({ en: 'Marketplace', zh: '插件市场' }) },
          ]}
          value={tab}
          onChange={next => {
            // Both tabs display the same failure, so without this a connector's error would appear
            // under the marketplace form.
            clearFailure()
            setTab(next)
          }}
        />
        {tab === 'connector' ? (
          <AddConnectorForm {...connectorForm} submission={submission} failureMessage={failureMessage} />
        ) : (
          <AddMarketplaceForm {...marketplaceForm} submission={submission} failureMessage={failureMessage} />
        )}
      </View>
    </SettingsPage>
  )
}

/** When the user has signed in to the new connector, replaces this page with the connector's page. */
function useOpenAddedConnector(onAdded: () => void): void {
  const store = useAppsStore()
  const { items, adding } = useApps()
  const { replaceWithItem } = useAppsNavigationActions()
  // The effect below lists this callback as a dependency. One with a new identity on each render
  // would make the effect run again each time.
  const clearForm = useStableCallback(onAdded)
  const isFocused = useIsFocused()
  // Falsy as long as no sign-in is pending or the list has no item for its address. It becomes an
  // id when such an item appears.
  const addedItemId = adding && addedConnectorItem(items, adding.address)?.id
  useEffect(() => {
    // If the item appears while another screen has the focus, nothing happens yet. `isFocused` is
    // a dependency, so the effect runs again on the return.
    if (!addedItemId || !isFocused) return
    store.cancelAdding()
    clearForm()
    replaceWithItem(addedItemId)
  }, [addedItemId, isFocused, store, replaceWithItem, clearForm])
  // When this page closes, stop waiting for the sign-in.
  useEffect(() => store.cancelAdding, [store])
}
