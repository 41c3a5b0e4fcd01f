// The shapes that a picture can have.
import { Pressable } from 'react-native'
import { SideScroll } from '@/platform/sideScroll'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles } from '@/ui/theme/theme'
import { toggleState } from '@/ui/toggleState'
import { IMAGE_RATIOS, type ImageMode, ratioLabel } from './imageMode'

/**
 * `ComposerStack` mounts this only while `image.choosing` is true, and passes `setImage` as
 * `onChange`. A press therefore also makes the strip disappear.
 */
export function ImageRatioStrip({
  mode,
  onChange,
}: {
  mode: ImageMode
  onChange: (mode: ImageMode) => void
}) {
  const styles = useStyles()
  return (
    <SideScroll showsHorizontalScrollIndicator={false} contentContainerStyle={styles.strip}>
      {IMAGE_RATIOS.map(ratio => {
        // Derived from the mode on each render, so the strip can't disagree with the ratio named
        // on the composer's chip, which is made from the same object.
        const selected = ratio === mode.ratio
        return (
          <Pressable
            key={ratio}
            role="button"
            aria-label={ratioLabel(ratio)}
            {...toggleState(selected)}
            onPress={() => {
              haptics.selection()
              // Replaces the whole mode. With `{ ratio: 'auto', choosing: true }`, pressing "auto"
              // gives `{ ratio: 'auto', choosing: false }`: the ratio stays, and the strip still
              // closes.
              onChange({ ratio, choosing: false })
            }}
            style={[styles.chip, selected && styles.selected]}
          >
            <AppText variant="secondary" tone={selected ? 'inverse' : 'ink'}>
              {ratioLabel(ratio)}
            </AppText>
          </Pressable>
        )
      })}
    </SideScroll>
  )
}

/**
 * The entries of `selected` override those of `chip` only because it stands later in the style
 * array.
 */
const useStyles = themedStyles(colors => ({
  strip: { gap: space.md, paddingHorizontal: space.xl, paddingBottom: space.md },
  chip: {
    minHeight: 36,
    justifyContent: 'center',
    paddingHorizontal: space.lg,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.pill,
    backgroundColor: colors.popoverSolid,
  },
  selected: { backgroundColor: colors.inverseSurface, borderColor: colors.inverseSurface },
}))
