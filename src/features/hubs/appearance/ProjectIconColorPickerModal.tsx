// The sheet in which a coordinated project gets its colour and its icon. Each choice is told at once; the sheet stays.
import { type ReactNode, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { PRESSED } from '@/ui/pressed'
import { ProjectGlyph, tinted } from '@/ui/projects/ProjectGlyph'
import {
  filterProjectIcons,
  normalizeProjectColor,
  PROJECT_COLOR_SWATCHES,
  resolveProjectIconName,
} from '@/ui/projects/projectAppearance'
import { SearchField } from '@/ui/search/SearchField'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { sheetContent } from '@/ui/sheets/sheetContent'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { disc, RADIUS_CURVE, radii, sizes, space, square, themedStyles, useColors } from '@/ui/theme/theme'

export interface ProjectLook {
  /** As it is stored; null for the usual one. */
  icon: string | null
  /** "#" and six digits; null for none of its own. */
  color: string | null
}

interface ProjectIconColorPickerModalProps extends ProjectLook {
  open: boolean
  onSelect: (look: ProjectLook) => void
  onClose: () => void
}

export function ProjectIconColorPickerModal(props: ProjectIconColorPickerModalProps) {
  const { open, icon, onSelect, onClose } = props
  const t = useT()
  const styles = useStyles()
  const [query, setQuery] = useState('')
  const color = normalizeProjectColor(props.color)
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      maxHeight="82%"
      title={t('Project appearance')}
      headerLeft={<LeaveButton onPress={onClose} />}
      headerRight={<ProjectGlyph icon={icon} color={color} size={28} />}
    >
      <ScrollView style={[sheetContent.scroll, styles.body]} contentContainerStyle={sheetContent.page}>
        <Section title={t('Color')}>
          <Colors chosen={color} onChoose={chosen => onSelect({ icon, color: chosen })} />
        </Section>
        <Section title={t('Icon')}>
          <SearchField value={query} onChangeText={setQuery} placeholder={t('Search icons…')} />
          <Icons query={query} icon={icon} color={color} onChoose={id => onSelect({ icon: id, color })} />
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

const choose = (act: () => void) => () => {
  haptics.selection()
  act()
}

interface ColorsProps {
  chosen: string | null
  onChoose: (color: string | null) => void
}

function Colors({ chosen, onChoose }: ColorsProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <View role="radiogroup" aria-label={t('Color')} style={styles.colors}>
      <Pressable
        role="radio"
        aria-label={t('Default color')}
        aria-checked={chosen === null}
        onPress={choose(() => onChoose(null))}
        style={({ pressed }) => [styles.pill, chosen === null && styles.chosenPill, pressed && PRESSED]}
      >
        <AppText variant="secondary" tone="ink">
          {t('Default')}
        </AppText>
      </Pressable>
      {PROJECT_COLOR_SWATCHES.map(swatch => {
        const isChosen = chosen?.toLowerCase() === swatch.hex
        return (
          <Pressable
            key={swatch.id}
            role="radio"
            aria-label={t(swatch.label)}
            aria-checked={isChosen}
            hitSlop={space.sm}
            onPress={choose(() => onChoose(swatch.hex))}
            style={({ pressed }) => [
              styles.ring,
              isChosen && { borderColor: swatch.hex },
              pressed && PRESSED,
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

interface IconsProps extends ProjectLook {
  query: string
  onChoose: (id: string) => void
}

function Icons({ query, icon, color, onChoose }: IconsProps) {
  const t = useT()
  const styles = useStyles()
  const { ink, inkSecondary, surface } = useColors()
  const current = resolveProjectIconName(icon)
  const options = filterProjectIcons(query)
  if (options.length === 0)
    return (
      <AppText tone="inkSecondary" style={[CENTERED_TEXT, { paddingVertical: space.xxl }]}>
        {t('No matching icons')}
      </AppText>
    )
  const chosenLook = {
    backgroundColor: color ? tinted.fill(color) : surface,
    borderColor: color ?? ink,
  }
  return (
    <View role="radiogroup" aria-label={t('Icon')} style={styles.icons}>
      {options.map(option => {
        const isChosen = option.icon === current
        return (
          <View key={option.id} style={styles.place}>
            <Pressable
              role="radio"
              aria-label={t(option.label)}
              aria-checked={isChosen}
              onPress={choose(() => onChoose(option.id))}
              style={({ pressed }) => [styles.cell, isChosen && chosenLook, pressed && PRESSED]}
            >
              <Icon name={option.icon} size={20} color={isChosen ? chosenLook.borderColor : inkSecondary} />
            </Pressable>
          </View>
        )
      })}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  // Always as high, so that the sheet doesn't shrink under the letters of a search.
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
  ring: { ...disc(32), borderWidth: 2, borderColor: 'transparent' },
  dot: disc(24),
  icons: { flexDirection: 'row', flexWrap: 'wrap', rowGap: space.md, marginHorizontal: -space.sm },
  place: { width: `${100 / 6}%`, alignItems: 'center' },
  cell: {
    ...square(sizes.row),
    borderRadius: radii.card,
    borderWidth: 1.5,
    borderColor: 'transparent',
    ...RADIUS_CURVE,
  },
}))
