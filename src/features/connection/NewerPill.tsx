// Tells over a page that there is a newer one, and shows it.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { space } from '@/ui/theme/theme'
import type { HeldReading } from './useHeldAnswer'

const PLACE = {
  position: 'absolute',
  left: 0,
  right: 0,
  alignItems: 'center',
  pointerEvents: 'box-none',
} as const

interface NewerPillProps {
  of: Pick<HeldReading<unknown>, 'isOld' | 'showNewest'>
  /** Where the page's header ends. Default 0. */
  top?: number
}

export function NewerPill({ of: { isOld, showNewest }, top = 0 }: NewerPillProps) {
  const t = useT()
  if (!isOld) return null
  return (
    // Over the page, which stays where it is.
    <View aria-live="polite" style={[PLACE, { top: top + space.md }]}>
      <PillButton
        look="strong"
        icon="refresh"
        label={t('Show newer version')}
        onPress={() => void showNewest()}
      />
    </View>
  )
}
