// The composer's model button, which shows the chat's agent, model and effort. The chat screen provides its content and
// its action.
import { createContext, use } from 'react'
import { Pressable, useWindowDimensions, View } from 'react-native'
import { useT } from '@/i18n'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { logoHarnessForModel } from '../catalog/cachedModelCatalog'

export interface ModelChip {
  harness?: string
  /** Display name of the model. */
  label: string
  /** The user can choose an effort for this model. */
  hasEffort?: boolean
  effortLabel?: string
  /** True if the chosen effort uses up the account's limits faster. */
  effortHot?: boolean
  tarnManaged?: boolean
  onPress: () => void
}

/** Content of the composer's model button. Without a value, composers don't show the button. */
export const ModelChipContext = createContext<ModelChip | null>(null)

export const useModelChip = () => use(ModelChipContext)

/** Minimum window width, in points, for a button with text. Narrower windows have room for the logo only. */
const NARROW_WIDTH = 360

/** A `hidden` button keeps its place in a collapsed toolbar, but can't be pressed and is ignored by screen readers. */
export function ModelChipButton({ hidden = false }: { hidden?: boolean }) {
  const t = useT()
  const styles = useStyles()
  const chip = useModelChip()
  const narrow = useWindowDimensions().width < NARROW_WIDTH
  if (!chip) return null
  const model = [chip.label, chip.effortLabel].filter(Boolean).join(' · ')
  const accessibilityProps = {
    role: 'button',
    'aria-label': t('Model: {model}', { model }),
    accessibilityHint: t('Choose the agent and model'),
    'aria-expanded': false,
  } as const
  return (
    <Pressable
      {...(hidden ? { 'aria-hidden': true } : accessibilityProps)}
      disabled={hidden}
      hitSlop={space.xs}
      onPress={() => {
        haptics.selection()
        chip.onPress()
      }}
      style={({ pressed }) => [styles.chip, narrow && styles.narrow, pressed && styles.pressed]}
    >
      <View style={styles.logo}>
        <Logo {...chip} />
      </View>
      {!narrow && <ChipText {...chip} />}
    </Pressable>
  )
}

function Logo({ harness, label, tarnManaged }: ModelChip) {
  const { ink } = useColors()
  const logo = logoHarnessForModel({ harness, label, tarnManaged })
  if (!logo) return <Icon name="sparkle" size={sizes.iconSm} color={ink} />
  return <ProviderLogo harness={logo} size={sizes.iconSm} />
}

function ChipText({ label, effortLabel, hasEffort, effortHot }: ModelChip) {
  const styles = useStyles()
  const { warning, inkHint } = useColors()
  return (
    <>
      <View style={styles.texts}>
        <AppText variant="secondary" tone="ink" numberOfLines={1} ellipsizeMode="middle" style={styles.name}>
          {label}
        </AppText>
        {effortLabel ? (
          <AppText
            variant="secondary"
            tone={effortHot ? 'warning' : 'inkSecondary'}
            numberOfLines={1}
            style={styles.effort}
          >
            {`· ${effortLabel}`}
          </AppText>
        ) : null}
      </View>
      {!effortLabel && hasEffort && (
        <View>
          <Icon name="effortDial" size={14} color={effortHot ? warning : inkHint} />
        </View>
      )}
    </>
  )
}

const HEIGHT = 36

const useStyles = themedStyles(colors => ({
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    flexShrink: 1,
    minWidth: 0,
    height: HEIGHT,
    gap: space.sm,
    paddingHorizontal: 10,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  narrow: { width: HEIGHT, flexShrink: 0, justifyContent: 'center', paddingHorizontal: 0 },
  pressed: { backgroundColor: colors.fillActive },
  logo: { flexShrink: 0 },
  texts: { flexShrink: 1, minWidth: 0, flexDirection: 'row', columnGap: 4 },
  name: { flexShrink: 1, minWidth: 0 },
  // If there isn't enough space, shorten the model's name, not the effort.
  effort: { flexShrink: 0 },
}))
