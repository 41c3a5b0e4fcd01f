// Adds a server by its address, or a place that plugins come from.
import { useIsFocused } from 'expo-router'
import { useEffect, useState } from 'react'
import { View } from 'react-native'
import { useKeptForm } from '@/features/sessions/keptForms'
import { useT } from '@/i18n'
import { optional, record, text } from '@/tarn/shapes/shapes'
import { Segments } from '@/ui/choices/Segments'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'
import { failureText } from '../appWording'
import { useAppRoutes } from '../useAppRoutes'
import { useApps, useAppsStore } from '../useApps'
import { ConnectorForm } from './ConnectorForm'
import { addedConnectorItem } from './customConnector'
import { MarketplaceForm, type NewMarketplace } from './MarketplaceForm'
import { useConnectorForm } from './useConnectorForm'

const marketplaceShape = record({ source: optional(text), refName: optional(text) })
const NEW_MARKETPLACE: NewMarketplace = { source: '', refName: '' }

/** One adding at a time, whichever page it was begun on; a failure stands there until something else is tried. */
export interface Adding {
  busy: boolean
  run: (work: () => Promise<unknown>, onFailure?: (failure: unknown) => void) => Promise<void>
  forgetFailure: () => void
}

export function AddConnectorScreen() {
  const t = useT()
  const { mode } = useAddressParams<{ mode?: string }>()
  const [tab, setTab] = useState<'connector' | 'marketplace'>(
    mode === 'marketplace' ? 'marketplace' : 'connector',
  )
  const connector = useConnectorForm()
  const marketplace = useKeptForm('new marketplace', marketplaceShape, NEW_MARKETPLACE)
  useShowAdded(connector.empty)
  const [failure, setFailure] = useState<string | null>(null)
  const { busy, run } = useOneAtATime()

  const forgetFailure = () => setFailure(null)
  const adding: Adding = {
    busy,
    forgetFailure,
    run: (work, onFailure) =>
      run(
        reason => {
          onFailure?.(reason)
          setFailure(failureText(reason))
        },
        () => {
          forgetFailure()
          return work()
        },
      ),
  }
  const failed = failure && (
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
            forgetFailure()
            setTab(next)
          }}
        />
        {tab === 'connector' ? (
          <ConnectorForm {...connector} adding={adding} failed={failed} />
        ) : (
          <MarketplaceForm {...marketplace} adding={adding} failed={failed} />
        )}
      </View>
    </SettingsPage>
  )
}

/** Once the user has signed in, the new connector's page takes this one's place. */
function useShowAdded(onAdded: () => void): void {
  const store = useAppsStore()
  const { items, adding } = useApps()
  const { showItemInstead } = useAppRoutes()
  const forget = useStableCallback(onAdded)
  const isFocused = useIsFocused()
  const added = adding && addedConnectorItem(items, adding.address)?.id
  useEffect(() => {
    if (!added || !isFocused) return
    store.cancelAdding()
    forget()
    showItemInstead(added)
  }, [added, isFocused, store, showItemInstead, forget])
  // Nobody waits for it any more.
  useEffect(() => store.cancelAdding, [store])
}
