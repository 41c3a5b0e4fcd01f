// Adds a server by its address, or a place that plugins come from.
import { useEffect, useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { Segments } from '@/ui/choices/Segments'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { failureText } from '../appWording'
import { useAppRoutes } from '../useAppRoutes'
import { useApps, useAppsStore } from '../useApps'
import { ConnectorForm } from './ConnectorForm'
import { addedConnectorItem, EMPTY_CUSTOM_CONNECTOR } from './customConnector'
import { MarketplaceForm } from './MarketplaceForm'

/** One adding at a time, whichever page it was begun on; a failure stands there until something else is tried. */
export interface Adding {
  busy: boolean
  run: (work: () => Promise<unknown>, onFailure?: (failure: unknown) => void) => Promise<void>
  forgetFailure: () => void
}

export function AddConnectorScreen() {
  const t = useT()
  useShowAdded()
  const { mode } = useAddressParams<{ mode?: string }>()
  const [tab, setTab] = useState<'connector' | 'marketplace'>(
    mode === 'marketplace' ? 'marketplace' : 'connector',
  )
  // What was typed stays while the other page is looked at.
  const [connector, setConnector] = useState(EMPTY_CUSTOM_CONNECTOR)
  const [marketplace, setMarketplace] = useState({ source: '', refName: '' })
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
          <ConnectorForm form={connector} onChange={setConnector} adding={adding} failed={failed} />
        ) : (
          <MarketplaceForm form={marketplace} onChange={setMarketplace} adding={adding} failed={failed} />
        )}
      </View>
    </SettingsPage>
  )
}

/** Once the user has signed in, the new connector's page takes this one's place. */
function useShowAdded(): void {
  const store = useAppsStore()
  const { items, adding } = useApps()
  const { showItemInstead } = useAppRoutes()
  const added = adding && addedConnectorItem(items, adding.address)?.id
  useEffect(() => {
    if (!added) return
    store.cancelAdding()
    showItemInstead(added)
  }, [added, store, showItemInstead])
  // Nobody waits for it any more.
  useEffect(() => store.cancelAdding, [store])
}
