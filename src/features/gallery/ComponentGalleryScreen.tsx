// Component gallery: shows every control in all of its states. Route parameters select the section, theme, language and
// text size, so that a script can take screenshots:
// /gallery?section=icons&scheme=dark&theme=grove&accent=red&language=zh&scale=1.3
import { useEffect, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { type Language, setLanguageSetting, useLanguage } from '@/i18n'
import { ScrollView } from '@/ui/lists/ScrollView'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { AppText } from '@/ui/text/AppText'
import { setAppearancePreference } from '@/ui/theme/colorScheme'
import {
  ACCENTS,
  type AccentChoice,
  radii,
  setAccent,
  setTheme,
  space,
  THEMES,
  themedStyles,
  useAccent,
  useScheme,
  useTheme,
} from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'
import { COMPONENT_GALLERY_SECTIONS, type ComponentGallerySection } from './componentGallerySections'
import { canSetTextScale, setTextScale } from './textScale'

/**
 * Puts 'theme' in front of the ids from ACCENTS. The list fills the row of buttons and also
 * decides which accent parameters are accepted.
 */
const ACCENT_CHOICES: readonly AccentChoice[] = ['theme', ...ACCENTS.map(({ id }) => id)]
/**
 * Compared with the route parameter as text: '1.3' matches, '1.30' doesn't, and the screen then
 * starts at 1.
 */
const TEXT_SCALES = [1, 1.3]
const LANGUAGES: readonly Language[] = ['en', 'zh']

type GalleryParam = 'section' | 'scheme' | 'theme' | 'accent' | 'language' | 'scale'

/**
 * Returns the list's own value instead of the parameter's text, so '1.3' becomes the number 1.3
 * and the result keeps the narrow type of the list. A missing or unknown parameter gives
 * undefined, which callers treat as "no request".
 */
function valueFromParam<T>(values: readonly T[], param: string | undefined): T | undefined {
  return values.find(value => String(value) === param)
}

export function ComponentGalleryScreen() {
  const styles = useStyles()
  const insets = useSafeAreaInsets()
  const params = useRouteParams<Record<GalleryParam, string>>()
  const scheme = useScheme()
  const theme = useTheme()
  const accent = useAccent()
  const language = useLanguage()
  // The parameter counts for the first render only. After that the row of scales owns the value,
  // until the screen mounts again.
  const [scale, setScale] = useState(valueFromParam(TEXT_SCALES, params.scale) ?? 1)
  const [sectionId, setSectionId] = useState<string | undefined>(params.section)

  // Applies the parameters after the first render, and all four again when one of them changes.
  // The current settings aren't dependencies, so a choice tapped later isn't overwritten by the
  // parameter. Absent or unknown values leave their setting alone.
  useEffect(() => {
    const requestedScheme = valueFromParam(['light', 'dark'] as const, params.scheme)
    if (requestedScheme) setAppearancePreference(requestedScheme)
    const id = THEMES.find(theme => theme.id === params.theme)?.id
    if (id) setTheme(id)
    const requestedAccent = valueFromParam(ACCENT_CHOICES, params.accent)
    if (requestedAccent) setAccent(requestedAccent)
    const requestedLanguage = valueFromParam(LANGUAGES, params.language)
    if (requestedLanguage) setLanguageSetting(requestedLanguage)
  }, [params.scheme, params.theme, params.accent, params.language])
  useEffect(() => setTextScale(scale), [scale])

  // The id comes from the route unchecked. If it matches nothing, the list is empty and all
  // sections are drawn. The language is part of each section's key, so a switch from en to zh
  // mounts the sections anew and drops their local state.
  const selectedSections = COMPONENT_GALLERY_SECTIONS.filter(({ id }) => id === sectionId)
  return (
    <ScrollView
      role="main"
      style={styles.page}
      contentContainerStyle={[styles.content, { paddingTop: insets.top + space.lg }]}
    >
      <ChoiceRow
        items={['light', 'dark'] as const}
        selected={scheme}
        onSelect={next => setAppearancePreference(next)}
      />
      <ChoiceRow items={THEMES.map(({ id }) => id)} selected={theme} onSelect={setTheme} />
      <ChoiceRow items={ACCENT_CHOICES} selected={accent} onSelect={setAccent} />
      <ChoiceRow items={LANGUAGES} selected={language} onSelect={setLanguageSetting} />
      {canSetTextScale && <ChoiceRow items={TEXT_SCALES} selected={scale} onSelect={setScale} />}
      <ChoiceRow
        items={COMPONENT_GALLERY_SECTIONS.map(({ id }) => id)}
        selected={sectionId}
        onSelect={id => setSectionId(id === sectionId ? undefined : id)}
      />
      {(selectedSections.length ? selectedSections : COMPONENT_GALLERY_SECTIONS).map(section => (
        <SectionView key={section.id + language} section={section} />
      ))}
    </ScrollView>
  )
}

/**
 * Section is a component held in the data. Rendering it as an element, not calling it, gives it
 * hooks and state of its own.
 */
function SectionView({ section: { title, Section } }: { section: ComponentGallerySection }) {
  const styles = useStyles()
  return (
    <View style={styles.section}>
      <AppText variant="title" role="heading">
        {title}
      </AppText>
      <Section />
    </View>
  )
}

/**
 * An item is React key, label and compared value at once, so items must be unique within a row.
 */
interface ChoiceRowProps<Item extends string | number> {
  items: readonly Item[]
  selected: Item | undefined
  onSelect: (item: Item) => void
}

/**
 * Keeps no state of its own. Tapping the selected item calls onSelect too, which the section row
 * needs to clear its selection.
 */
function ChoiceRow<Item extends string | number>({ items, selected, onSelect }: ChoiceRowProps<Item>) {
  const styles = useStyles()
  return (
    <View style={styles.choices}>
      {items.map(item => (
        <Pressable
          key={item}
          role="button"
          {...toggleProps(item === selected)}
          onPress={() => onSelect(item)}
          style={[styles.choice, item === selected && styles.chosen]}
        >
          <AppText variant="caption">{item}</AppText>
        </Pressable>
      ))}
    </View>
  )
}

/**
 * The screen replaces the top padding of content with the safe area inset plus a gap. The chosen
 * item is marked by an outline because that takes no layout space, so its neighbours don't move.
 */
const useStyles = themedStyles(colors => ({
  page: { flex: 1, backgroundColor: colors.paper },
  content: { padding: space.screenPadding, paddingBottom: 120, gap: space.md },
  section: { gap: space.xl, paddingTop: space.xxl },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: space.xs },
  choice: {
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
    borderRadius: radii.pill,
    backgroundColor: colors.fill,
  },
  chosen: { backgroundColor: colors.surfaceRaised, outlineWidth: 1, outlineColor: colors.accent },
}))
