// Sheet to choose the color and icon of a coordinated project. Each choice is reported at once, and the sheet stays
// open.
import { type ReactNode, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { ProjectGlyph, projectTintColors } from '@/ui/projects/ProjectGlyph'
import {
  filterProjectIcons,
  normalizeProjectColor,
  PROJECT_COLOR_SWATCHES,
  resolveProjectIconName,
} from '@/ui/projects/projectAppearance'
import { SearchField } from '@/ui/search/SearchField'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { sheetContentStyles } from '@/ui/sheets/sheetContentStyles'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import {
  centeredCircleStyle,
  centeredSquareStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'

export interface ProjectAppearance {
  /** Stored id of the icon; null for the default icon. */
  icon: string | null
  /** "#" and six hex digits; null for the default color. */
  color: string | null
}

/**
 * The current icon and color belong to the caller. The marks in the sheet move only when the
 * caller passes the reported choice back in.
 */
interface ProjectIconColorPickerModalProps extends ProjectAppearance {
  open: boolean
  /**
   * Gets the complete appearance each time, with the half that wasn't touched filled in from the
   * current one.
   */
  onSelect: (appearance: ProjectAppearance) => void
  onClose: () => void
}

/**
 * Keeps nothing but the search text itself. Choosing a color reports it with the current icon, and
 * choosing an icon reports it with the current color, so neither choice resets the other. Neither
 * calls onClose.
 */
export function ProjectIconColorPickerModal(props: ProjectIconColorPickerModalProps) {
  const { open, icon, onSelect, onClose } = props
  const t = useT()
  const styles = useStyles()
  // Lives here and not in IconOptions, because the search field and the icons both need it. It
  // lasts as long as this component stays mounted.
  const [query, setQuery] = useState('')
  // Normalized once, so that the glyph in the header, the swatches and the icons all work from the
  // same value. An icon choice reports this normalized color, not the raw prop.
  const color = normalizeProjectColor(props.color)
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      maxHeight="82%"
      title={t('Project appearance')}
      headerLeft={<BackOrCloseButton onPress={onClose} />}
      headerRight={<ProjectGlyph icon={icon} color={color} size={28} />}
    >
      <ScrollView
        style={[sheetContentStyles.scroll, styles.body]}
        contentContainerStyle={sheetContentStyles.page}
      >
        <Section title={t('Color')}>
          <ColorOptions selectedColor={color} onChoose={chosen => onSelect({ icon, color: chosen })} />
        </Section>
        <Section title={t('Icon')}>
          <SearchField value={query} onChangeText={setQuery} placeholder={t('Search icons…')} />
          <IconOptions
            query={query}
            icon={icon}
            color={color}
            onChoose={id => onSelect({ icon: id, color })}
          />
        </Section>
      </ScrollView>
    </BottomSheet>
  )
}

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <View style={{ gap: space.lg }}>
      <AppText variant="captionMedium" tone="inkSecondary" accessibilityRole="header">
        {title}
      </AppText>
      {children}
    </View>
  )
}

/**
 * Returns the press handler instead of running anything, so it can be called while rendering. The
 * haptics come before the action. Pressing the option that is already chosen reports it again.
 */
const withHaptics = (action: () => void) => () => {
  haptics.selection()
  action()
}

interface ColorOptionsProps {
  selectedColor: string | null
  onChoose: (color: string | null) => void
}

/**
 * Null checks the Default pill. A color that equals none of the swatches checks nothing at all:
 * neither the pill nor a swatch.
 */
function ColorOptions({ selectedColor, onChoose }: ColorOptionsProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <View role="radiogroup" aria-label={t('Color')} style={styles.colors}>
      <Pressable
        role="radio"
        aria-label={t('Default color')}
        aria-checked={selectedColor === null}
        onPress={withHaptics(() => onChoose(null))}
        style={({ pressed }) => [
          styles.pill,
          selectedColor === null && styles.chosenPill,
          pressed && PRESSED_STYLE,
        ]}
      >
        <AppText variant="secondary" tone="ink">
          {t('Default')}
        </AppText>
      </Pressable>
      {PROJECT_COLOR_SWATCHES.map(swatch => {
        // Only the selected color is lowered, so the swatches must be written in lower case:
        // '#AABBCC' matches a swatch '#aabbcc', but not the other way round. For null the left
        // side is undefined, which equals no swatch.
        const isChosen = selectedColor?.toLowerCase() === swatch.hex
        // The ring is transparent until chosen and then takes the swatch's color. Its width never
        // changes, so nothing moves. The hit slop makes the touch area larger than the 32-point
        // circle.
        return (
          <Pressable
            key={swatch.id}
            role="radio"
            aria-label={t(swatch.label)}
            aria-checked={isChosen}
            hitSlop={space.sm}
            onPress={withHaptics(() => onChoose(swatch.hex))}
            style={({ pressed }) => [
              styles.ring,
              isChosen && { borderColor: swatch.hex },
              pressed && PRESSED_STYLE,
            ]}
          >
            <View style={[styles.dot, { backgroundColor: swatch.hex }]}>
              {isChosen && <Icon name="check" size={12} color="#ffffff" />}
            </View>
          </Pressable>
        )
      })}
    </View>
  )
}

/**
 * The color serves only to tint the chosen icon; the others keep the secondary ink.
 */
interface IconOptionsProps extends ProjectAppearance {
  query: string
  onChoose: (id: string) => void
}

function IconOptions({ query, icon, color, onChoose }: IconOptionsProps) {
  const t = useT()
  const styles = useStyles()
  const { ink, inkSecondary, surface } = useColors()
  // The stored id is turned into the name of a drawing, and the options are compared by that name.
  const selectedIcon = resolveProjectIconName(icon)
  const options = filterProjectIcons(query)
  // This return has to stay below the hooks: a search without results would otherwise change how
  // many hooks run, which React doesn't allow.
  if (options.length === 0)
    return (
      <AppText tone="inkSecondary" style={[CENTERED_TEXT, { paddingVertical: space.xxl }]}>
        {t('No matching icons')}
      </AppText>
    )
  // With a color, the chosen cell has a tinted fill and a border in that color; with null it has
  // the surface color and an ink border. The icon takes the border's color too, so '#336699'
  // colors both.
  const selectedStyle = {
    backgroundColor: color ? projectTintColors.fill(color) : surface,
    borderColor: color ?? ink,
  }
  return (
    <View role="radiogroup" aria-label={t('Icon')} style={styles.icons}>
      {options.map(option => {
        // The comparison uses the drawing's name, but a press reports the option's id. Two options
        // with the same drawing would both appear checked.
        const isChosen = option.icon === selectedIcon
        // The outer view takes a sixth of the row, while the pressable inside keeps its fixed size
        // and is centred.
        return (
          <View key={option.id} style={styles.place}>
            <Pressable
              role="radio"
              aria-label={t(option.label)}
              aria-checked={isChosen}
              onPress={withHaptics(() => onChoose(option.id))}
              style={({ pressed }) => [styles.cell, isChosen && selectedStyle, pressed && PRESSED_STYLE]}
            >
              <Icon
                name={option.icon}
                size={20}
                color={isChosen ? selectedStyle.borderColor : inkSecondary}
              />
            </Pressable>
          </View>
        )
      })}
    </View>
  )
}

/**
 * Borders that mark a choice are present from the start, only transparent, so choosing changes a
 * color and not the layout. Six places of 100 / 6 % fill a row of icons exactly. That is why the
 * icons have only a row gap: a column gap would push the sixth onto the next line. The negative
 * margin widens the grid by space.sm on both sides.
 */
const useStyles = themedStyles(colors => ({
  // Fixed height, so that the sheet doesn't shrink when a search leaves only a few icons.
  body: { height: 520 },
  colors: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.lg },
  pill: {
    height: 32,
    justifyContent: 'center',
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    borderWidth: 2,
    borderColor: 'transparent',
    backgroundColor: colors.fillSecondary,
  },
  chosenPill: { borderColor: colors.ink },
  ring: { ...centeredCircleStyle(32), borderWidth: 2, borderColor: 'transparent' },
  dot: centeredCircleStyle(24),
  icons: { flexDirection: 'row', flexWrap: 'wrap', rowGap: space.md, marginHorizontal: -space.sm },
  place: { width: `${100 / 6}%`, alignItems: 'center' },
  cell: {
    ...centeredSquareStyle(sizes.row),
    borderRadius: radii.card,
    borderWidth: 1.5,
    borderColor: 'transparent',
    ...RADIUS_CURVE,
  },
}))
