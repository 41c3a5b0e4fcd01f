// Upgrades and removes marketplaces. Only one action runs at a time, because each can change what the other
// marketplaces offer.
import { useRef, useState } from 'react'
import { t } from '@/i18n'
import type { MarketplaceSource } from '@/tarn/apps/appsListingTypes'
import { ask, failureDialogTitle, tell } from '@/ui/dialogs/dialogQueue'
import { failureText } from '../appWording'
import { useAppsStore } from '../useApps'

/**
 * Gives a list of marketplaces its upgrade and remove actions, plus the one now running for the
 * rows to display. Both pass through `run`, which holds a lock, calls the store and turns a
 * failure into a dialog. Removal asks for confirmation before it gets there.
 */
interface RunningAction {
  action: 'upgrade' | 'remove'
  marketplace: MarketplaceSource
}

export interface MarketplaceActions {
  running: RunningAction | null
  upgrade: (marketplace: MarketplaceSource) => Promise<void>
  remove: (marketplace: MarketplaceSource) => Promise<void>
}

export function useMarketplaceActions(): MarketplaceActions {
  const store = useAppsStore()
  const [running, setRunning] = useState<RunningAction | null>(null)
  // A ref, because the state would be updated too late for the second of two quick taps.
  const isBusy = useRef(false)

  // A call made while another is running is dropped, not queued. The ref is the lock; the state
  // exists for display.
  const run = async (next: RunningAction, work: () => Promise<unknown>, failureTitle: string) => {
    if (isBusy.current) return
    isBusy.current = true
    setRunning(next)
    try {
      await work()
    } catch (failure) {
      tell(failureDialogTitle(failure, failureTitle), failureText(failure))
    }
    // Reached after a failure too, because the catch doesn't rethrow. If the lock stayed set,
    // later taps would be ignored.
    isBusy.current = false
    setRunning(null)
  }

  return {
    running,
    upgrade: marketplace =>
      run(
        { action: 'upgrade', marketplace },
        () => store.upgradeMarketplace(marketplaceRef(marketplace)),
        t({ en: 'Could not upgrade marketplace', zh: '更新市场失败' }),
      ),
    // The question comes before the lock is taken, so cancelling leaves nothing to release.
    async remove(marketplace) {
      const { displayName } = marketplace
      const isSure = await ask({
        title: t({ en: 'Remove {displayName}?', zh: '移除「{displayName}」？' }, { displayName }),
        message: t({
          en: 'Plugins from this marketplace will no longer be listed.',
          zh: '移除后该市场源将不再列出，已安装的插件需单独卸载。',
        }),
        confirm: t({ en: 'Remove', zh: '移除' }),
        destructive: true,
      })
      if (!isSure) return
      await run(
        { action: 'remove', marketplace },
        () => store.removeMarketplace(marketplaceRef(marketplace)),
        t({ en: 'Could not remove marketplace', zh: '移除市场失败' }),
      )
    },
  }
}

/**
 * The store's calls take the name as `marketplaceName`, and the other fields aren't passed on.
 */
const marketplaceRef = ({ provider, name }: MarketplaceSource) => ({ provider, marketplaceName: name })
