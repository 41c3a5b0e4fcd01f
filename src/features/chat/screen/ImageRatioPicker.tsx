// Lets the user choose the aspect ratio of an image.
import { Pressable } from 'react-native'
import { IMAGE_RATIOS } from '@/features/sessions/draftMessageOptions'
import { HorizontalScroll } from '@/platform/horizontalScroll'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles } from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'
import { type ImageGenerationMode, imageRatioLabel } from './imageGenerationMode'

/**
 * Keeps no state of its own: the marked chip follows from `mode.ratio`, so a press shows only once
 * the parent passes the new mode back in.
 */
export function ImageRatioPicker({
  mode,
  onChange,
}: {
  mode: ImageGenerationMode
  onChange: (mode: ImageGenerationMode) => void
}) {
  const styles = useStyles()
  return (
    <HorizontalScroll showsHorizontalScrollIndicator={false} contentContainerStyle={styles.strip}>
      {IMAGE_RATIOS.map(ratio => {
        // At most one chip is marked as long as the entries of `IMAGE_RATIOS` differ. They also
        // serve as React keys, so a duplicate would break both.
        const isSelected = ratio === mode.ratio
        return (
          <Pressable
            key={ratio}
            role="button"
            aria-label={imageRatioLabel(ratio)}
            {...toggleProps(isSelected)}
            onPress={() => {
              haptics.selection()
              // Sends a complete new mode instead of changing `mode`. This also happens for the
              // ratio that is already selected, so pressing it ends the choosing without changing
              // the shape.
              onChange({ ratio, choosing: false })
            }}
            style={[styles.chip, isSelected && styles.selected]}
          >
            <AppText variant="secondary" tone={isSelected ? 'inverse' : 'ink'}>
              {imageRatioLabel(ratio)}
            </AppText>
          </Pressable>
        )
      })}
    </HorizontalScroll>
  )
}

/**
 * `selected` comes after `chip` in the style array, so its two colors win. The border stays 1 wide
 * in both states, which keeps a chip's size the same when it is selected.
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
