// Chips above the composer: the modes of the chat, and the mentions of the message.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { t } from '@/i18n'
import { Gradient } from '@/platform/gradient'
import { HorizontalScroll } from '@/platform/horizontalScroll'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles, useColors, withAlpha } from '@/ui/theme/theme'
import type { MessageComposition } from '../messageComposition'
import { useMessageCompositionState } from '../messageCompositionHooks'

/** A chip that the surrounding screen adds to the composer. */
export interface ComposerContextChip {
  id: string
  label: string
  icon?: IconName
  /**
   * Makes the icon and label a button. Without it they are only displayed.
   */
  onPress?: () => void
  /**
   * Adds the close button. Without it the chip can't be removed from here.
   */
  onRemove?: () => void
}

/**
 * Lays out the context chips and then the mentions in a single row that scrolls sideways. Layout,
 * content size and scroll position are collected in `scroll`, and every change of them renders the
 * row again to decide which edges fade out.
 */
export function ContextAndMentionChips({
  composition,
  contextChips,
}: {
  composition: MessageComposition
  contextChips: readonly ComposerContextChip[]
}) {
  const styles = useStyles()
  const { paper } = useColors()
  const { chips } = useMessageCompositionState(composition)
  // Kept in one object but filled by three handlers. Each uses the updater form, because spreading
  // an older `scroll` could undo what another handler has just set.
  const [scroll, setScroll] = useState({ offset: 0, content: 0, view: 0 })
  // Both lists have to be empty for the row to go away. The check follows the hooks, which must
  // run on every render.
  if (contextChips.length + chips.length === 0) return null
  // For content 420 wide in a view of 300, offset 20 gives 20 on the left and 100 on the right, so
  // both edges fade. At offset 118 only 2 remain on the right, which is below the minimum, and
  // that fade goes. Before the first layout `view` is 0, so the right fade is held back until the
  // width is known.
  const hiddenWidth = { left: scroll.offset, right: scroll.content - scroll.view - scroll.offset }
  // Both ends use the paper color and differ only in opacity, so the chips seem to vanish into the
  // background.
  const fade = [withAlpha(paper, 0), paper] as const
  return (
    <View style={styles.row}>
      <HorizontalScroll
        showsHorizontalScrollIndicator={false}
        scrollEventThrottle={32}
        onLayout={({ nativeEvent }) => setScroll(now => ({ ...now, view: nativeEvent.layout.width }))}
        onContentSizeChange={content => setScroll(now => ({ ...now, content }))}
        onScroll={({ nativeEvent }) => setScroll(now => ({ ...now, offset: nativeEvent.contentOffset.x }))}
        contentContainerStyle={styles.chips}
      >
        <LazyRows>
          {contextChips.map(chip => (
            <Chip key={chip.id} {...chip} />
          ))}
        </LazyRows>
        <LazyRows>
          {chips.map(chip => (
            <Chip
              key={chip.id}
              isMention
              label={`@${chip.label}`}
              icon={chip.icon ?? 'mention'}
              onRemove={() => {
                // The feedback belongs to mentions only. A context chip calls the `onRemove` it
                // was given directly.
                haptics.selection()
                composition.removeChip(chip)
              }}
            />
          ))}
        </LazyRows>
      </HorizontalScroll>
      {hiddenWidth.left > MIN_HIDDEN_WIDTH && (
        <Gradient towards="left" colors={fade} style={[styles.fade, { left: 0 }]} />
      )}
      {scroll.view > 0 && hiddenWidth.right > MIN_HIDDEN_WIDTH && (
        <Gradient towards="right" colors={fade} style={[styles.fade, { right: 0 }]} />
      )}
    </View>
  )
}

/**
 * Draws a context chip or, with `isMention`, a mention in the accent color. What can be done with
 * it depends on which callbacks are present: none, one or both.
 */
function Chip({
  label,
  icon,
  onPress,
  onRemove,
  isMention = false,
}: Omit<ComposerContextChip, 'id'> & { isMention?: boolean }) {
  const styles = useStyles()
  const { accent, ink, inkSecondary } = useColors()
  // The icon takes a color value while the text takes a tone name, so `isMention` is checked for
  // each. Change both together to keep them matching.
  const color = isMention ? accent : ink
  // Shared by the two branches below, so that a chip looks the same whether or not it can be
  // pressed.
  const content = (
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
  // The two buttons are siblings. If the close button were nested in the first, a tap on it could
  // be taken for a press on the chip.
  return (
    <View style={styles.chip}>
      {onPress ? (
        <Pressable
          role="button"
          aria-label={label}
          onPress={onPress}
          style={({ pressed }) => [styles.face, pressed && PRESSED_STYLE]}
        >
          {content}
        </Pressable>
      ) : (
        <View style={styles.face}>{content}</View>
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

/**
 * An edge of the row fades out to show that the row scrolls, but only if at least this width is hidden there. In
 * points.
 */
const MIN_HIDDEN_WIDTH = 4

/**
 * The absolute `fade` is placed relative to `row`, spans its full height and lets touches through
 * to the chips. The width limit on `label` works with the single line of text, so a long label is
 * cut off at 160 points.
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
