// Floating button that appears when a newer version of a page's content exists, and shows that version.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { space } from '@/ui/theme/theme'
import type { QueryResultWithPendingUpdate } from './useStableQuery'

const FLOATING_STYLE = {
  position: 'absolute',
  left: 0,
  right: 0,
  // Above HTML pages, which lie above the header.
  zIndex: 2,
  alignItems: 'center',
  pointerEvents: 'box-none',
} as const

interface ShowNewerVersionButtonProps {
  query: Pick<QueryResultWithPendingUpdate<unknown>, 'isOutdated' | 'showNewest'>
  /** Bottom edge of the page's header. Default 0. */
  top?: number
}

export function ShowNewerVersionButton({
  query: { isOutdated, showNewest },
  top = 0,
}: ShowNewerVersionButtonProps) {
  const t = useT()
  if (!isOutdated) return null
  return (
    // Positioned absolutely, so that the page's content doesn't move.
    <View aria-live="polite" style={[FLOATING_STYLE, { top: top + space.md }]}>
      <PillButton
        variant="strong"
        icon="refresh"
        label={t('Show newer version')}
        onPress={() => void showNewest()}
      />
    </View>
  )
}
