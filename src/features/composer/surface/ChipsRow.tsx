// What the message takes along besides its text: the chat's modes, and whom it mentions.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { t } from '@/i18n'
import { Gradient } from '@/platform/gradient'
import { SideScroll } from '@/platform/sideScroll'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { Rows } from '@/ui/lists/Rows'
import { PRESSED } from '@/ui/pressed'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles, useColors, withAlpha } from '@/ui/theme/theme'
import type { Composition } from '../composition'
import { useCompositionState } from '../useComposition'

/** A chip that the screen around the composer puts there. */
export interface ContextChip {
  id: string
  label: string
  /**
   * Without it, the face of the chip is a plain view and not a button.
   */
  icon?: IconName
  onPress?: () => void
  onRemove?: () => void
}

/**
 * Puts the chips of the screen first and the mentions after them in one scrolling row. The scroll
 * events feed `scroll`, from which each render works out whether to fade the left or the right
 * edge.
 */
export function ChipsRow({
  composition,
  contextChips,
}: {
  composition: Composition
  contextChips: readonly ContextChip[]
}) {
  const styles = useStyles()
  const { paper } = useColors()
  const { chips } = useCompositionState(composition)
  // The three numbers arrive through separate events, so each handler merges its own into the
  // latest state and keeps the other two.
  const [scroll, setScroll] = useState({ offset: 0, content: 0, view: 0 })
  // With neither kind of chip, the row and its bottom margin disappear. The return has to follow
  // the hooks.
  if (contextChips.length + chips.length === 0) return null
  // With content 500 wide in a view of 300, offset 0 hides 0 on the left and 200 on the right, and
  // offset 200 the reverse. Until the layout is known, `view` is 0 and the right side would come
  // out too large, so the right fade also waits for `scroll.view > 0`.
  const hidden = { left: scroll.offset, right: scroll.content - scroll.view - scroll.offset }
  // Starts from the paper color at zero opacity, so that the fade passes through no other color.
  const fade = [withAlpha(paper, 0), paper] as const
  return (
    <View style={styles.row}>
      <SideScroll
        showsHorizontalScrollIndicator={false}
        scrollEventThrottle={32}
        onLayout={({ nativeEvent }) => setScroll(now => ({ ...now, view: nativeEvent.layout.width }))}
        onContentSizeChange={content => setScroll(now => ({ ...now, content }))}
        onScroll={({ nativeEvent }) => setScroll(now => ({ ...now, offset: nativeEvent.contentOffset.x }))}
        contentContainerStyle={styles.chips}
      >
        <Rows>
          {contextChips.map(chip => (
            <Chip key={chip.id} {...chip} />
          ))}
        </Rows>
        <Rows>
          {chips.map(chip => (
            <Chip
              key={chip.id}
              isMention
              label={`@${chip.label}`}
              icon={chip.icon ?? 'mention'}
              onRemove={() => {
                haptics.selection()
                // Only mentions are removed through the composition. A context chip brings its own
                // `onRemove`, or has no close button.
                composition.removeChip(chip)
              }}
            />
          ))}
        </Rows>
      </SideScroll>
      {hidden.left > EDGE && <Gradient towards="left" colors={fade} style={[styles.fade, { left: 0 }]} />}
      {scroll.view > 0 && hidden.right > EDGE && (
        <Gradient towards="right" colors={fade} style={[styles.fade, { right: 0 }]} />
      )}
    </View>
  )
}

/**
 * Serves both kinds of chip. `id` is left out of the props because the row needs it only as the
 * key.
 */
function Chip({
  label,
  icon,
  onPress,
  onRemove,
  isMention = false,
}: Omit<ContextChip, 'id'> & { isMention?: boolean }) {
  const styles = useStyles()
  const { accent, ink, inkSecondary } = useColors()
  const color = isMention ? accent : ink
  // Built once, because the same icon and label go into either a button or a plain view.
  const face = (
    <>
      {icon && <Icon name={icon} size={14} color={color} />}
      <AppText
        variant="secondary"
        tone={isMention ? 'accent' : 'content'}
        numberOfLines={1}
        style={styles.label}
      >
        {label}
      </AppText>
    </>
  )
  // The close button stands beside the face and not inside it, so that removing a chip doesn't
  // also trigger its `onPress`.
  return (
    <View style={styles.chip}>
      {onPress ? (
        <Pressable
          role="button"
          aria-label={label}
          onPress={onPress}
          style={({ pressed }) => [styles.face, pressed && PRESSED]}
        >
          {face}
        </Pressable>
      ) : (
        <View style={styles.face}>{face}</View>
      )}
      {onRemove && (
        <Pressable
          role="button"
          aria-label={t('Remove {name}', { name: label })}
          hitSlop={6}
          onPress={onRemove}
        >
          <Icon name="close" size={12} color={inkSecondary} />
        </Pressable>
      )}
    </View>
  )
}

/** Less than this is not worth a hint that there is more. */
const EDGE = 4

/**
 * `fade` lies over the chips and ignores touches, so that a chip under it can still be pressed.
 * `label` limits the width, which makes a long name end in an ellipsis instead of filling the row.
 */
const useStyles = themedStyles(colors => ({
  row: { marginHorizontal: space.lg, marginBottom: space.md },
  chips: { gap: space.sm, alignItems: 'center' },
  chip: {
    height: 32,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.popoverSolid,
  },
  face: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  label: { maxWidth: 160 },
  fade: { position: 'absolute', top: 0, bottom: 0, width: 18, pointerEvents: 'none' },
}))
