// Row of one plugin marketplace. Marketplaces that came with an agent can't be upgraded or removed.
import { View } from 'react-native'
import { t } from '@/i18n'
import type { MarketplaceSource } from '@/tarn/apps/appsListingTypes'
import { PillButton } from '@/ui/forms/PillButton'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import type { MarketplaceActions } from './useMarketplaceActions'

/**
 * Draws a marketplace's name, its path or provider label, and its plugin count, with upgrade and
 * remove buttons unless it is built in. The row keeps no state: `actions` is shared by the rows of
 * a list, and its `running` entry tells them which button shows progress.
 */
interface MarketplaceRowProps {
  marketplace: MarketplaceSource
  actions: MarketplaceActions
}

export function MarketplaceRow({ marketplace, actions }: MarketplaceRowProps) {
  const { displayName, path, providerLabel, pluginCount, isBuiltIn } = marketplace
  const { running, upgrade, remove } = actions
  // Compare names: if the list was reloaded in the meantime, its objects are new.
  const isRunning = (action: 'upgrade' | 'remove') =>
    running?.action === action &&
    running.marketplace.name === marketplace.name &&
    running.marketplace.provider === marketplace.provider
  // Blocks both buttons whichever marketplace is being worked on. While A is upgraded, A's upgrade
  // button shows progress, and the buttons of A and B are disabled.
  const busy = running !== null
  // The provider label stands in only for a null or undefined path. The caption is shortened in
  // the middle, so that the end of a long path and the count stay readable.
  return (
    <View style={ROW_STYLE}>
      <View>
        <AppText tone="ink" numberOfLines={1}>
          {displayName}
        </AppText>
        <AppText variant="caption" tone="inkSecondary" numberOfLines={1} ellipsizeMode="middle">
          {`${path ?? providerLabel} · ${pluginCount}`}
        </AppText>
      </View>
      {!isBuiltIn && (
        <View style={{ flexDirection: 'row', gap: space.md }}>
          <PillButton
            label={t({ en: 'Upgrade', zh: '升级' })}
            accessibilityLabel={t({ en: 'Upgrade {displayName}', zh: '升级 {displayName}' }, { displayName })}
            busy={isRunning('upgrade')}
            disabled={busy}
            onPress={() => void upgrade(marketplace)}
          />
          <PillButton
            variant="danger"
            label={t({ en: 'Remove', zh: '移除' })}
            accessibilityLabel={t({ en: 'Remove {displayName}', zh: '移除 {displayName}' }, { displayName })}
            busy={isRunning('remove')}
            disabled={busy}
            onPress={() => void remove(marketplace)}
          />
        </View>
      )}
    </View>
  )
}

/**
 * Depends on neither props nor colours, so one constant serves the rows and needs no styles hook.
 */
const ROW_STYLE = {
  gap: space.md,
  paddingHorizontal: space.xl,
  paddingVertical: space.lg,
} as const
