// The composer's model chip: which agent and model the chat uses, and how hard it thinks. The chat screen says what
// stands on it and what a press does.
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
  /** The model's name as the chat shows it. */
  label: string
  /** The model has efforts to choose from. */
  hasEffort?: boolean
  effortLabel?: string
  /** The chosen effort uses limits faster. */
  effortHot?: boolean
  tarnManaged?: boolean
  onPress: () => void
}

/** Without a value composers show no chip. */
export const ModelChipContext = createContext<ModelChip | null>(null)

export const useModelChip = () => use(ModelChipContext)

/** Narrower windows have room for the logo alone. */
const NARROW_WIDTH = 360

/** `hidden`: it stays in place behind a folded toolbar, out of reach. */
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
      <View style={styles.words}>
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
  words: { flexShrink: 1, minWidth: 0, flexDirection: 'row', columnGap: 4 },
  name: { flexShrink: 1, minWidth: 0 },
  // Where both have no room, the name gives way.
  effort: { flexShrink: 0 },
}))
