// Every control in every state. The address chooses what is shown, so that a script can take the pictures:
// /gallery?section=icons&scheme=dark&theme=grove&accent=red&language=zh&scale=1.3
import { useEffect, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { type Language, setLanguageSetting, useLanguage } from '@/i18n'
import { ScrollView } from '@/ui/lists/ScrollView'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { AppText } from '@/ui/text/AppText'
import { setAppearancePreference } from '@/ui/theme/appearance'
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
import { toggleState } from '@/ui/toggleState'
import { GALLERY_SECTIONS, type GallerySection } from './sections'
import { canScaleText, setTextScale } from './textScale'

/**
 * Serves twice: as the buttons of the accent row and as the list of accents that the address may
 * ask for.
 */
const ACCENT_CHOICES: readonly AccentChoice[] = ['theme', ...ACCENTS.map(({ id }) => id)]
/**
 * Numbers, although the address holds text; known compares them in written form, so "1.3" is found
 * and "1,3" isn't.
 */
const SCALES = [1, 1.3]
const LANGUAGES: readonly Language[] = ['en', 'zh']

type Choice = 'section' | 'scheme' | 'theme' | 'accent' | 'language' | 'scale'

/**
 * Turns text from the address into a value of the list, with the list's type: "dark" comes back as
 * 'dark', "blue" for a scheme as undefined. Callers can therefore pass the result to a setter
 * after a simple check.
 */
function known<T>(values: readonly T[], text: string | undefined): T | undefined {
  return values.find(value => String(value) === text)
}

export function GalleryScreen() {
  const styles = useStyles()
  const insets = useSafeAreaInsets()
  const address = useAddressParams<Record<Choice, string>>()
  const scheme = useScheme()
  const theme = useTheme()
  const accent = useAccent()
  const language = useLanguage()
  // Falls back to 1 if the address has no scale or one that isn't listed. It is an initial value,
  // so a later change of the address doesn't alter the scale.
  const [scale, setScale] = useState(known(SCALES, address.scale) ?? 1)
  const [sectionId, setSectionId] = useState<string | undefined>(address.section)

  // Runs after the first render and when one of the four parameters changes, not when a setting
  // does. That lets the buttons below override the address. If one parameter changes, the other
  // three are applied again as well. What the address doesn't name, or names wrongly, stays as it
  // was.
  useEffect(() => {
    const wanted = known(['light', 'dark'] as const, address.scheme)
    if (wanted) setAppearancePreference(wanted)
    const id = THEMES.find(one => one.id === address.theme)?.id
    if (id) setTheme(id)
    const choice = known(ACCENT_CHOICES, address.accent)
    if (choice) setAccent(choice)
    const spoken = known(LANGUAGES, address.language)
    if (spoken) setLanguageSetting(spoken)
  }, [address.scheme, address.theme, address.accent, address.language])
  useEffect(() => setTextScale(scale), [scale])

  // Also empty for an unknown section in the address, and then everything is drawn. Tapping the
  // chosen section sets the id to undefined, with the same result. Keys contain the language, so
  // changing it rebuilds each section and resets its state.
  const shown = GALLERY_SECTIONS.filter(({ id }) => id === sectionId)
  return (
    <ScrollView
      role="main"
      style={styles.page}
      contentContainerStyle={[styles.content, { paddingTop: insets.top + space.lg }]}
    >
      <Choices
        items={['light', 'dark'] as const}
        chosen={scheme}
        onChoose={next => setAppearancePreference(next)}
      />
      <Choices items={THEMES.map(({ id }) => id)} chosen={theme} onChoose={setTheme} />
      <Choices items={ACCENT_CHOICES} chosen={accent} onChoose={setAccent} />
      <Choices items={LANGUAGES} chosen={language} onChoose={setLanguageSetting} />
      {canScaleText && <Choices items={SCALES} chosen={scale} onChoose={setScale} />}
      <Choices
        items={GALLERY_SECTIONS.map(({ id }) => id)}
        chosen={sectionId}
        onChoose={id => setSectionId(id === sectionId ? undefined : id)}
      />
      {(shown.length ? shown : GALLERY_SECTIONS).map(section => (
        <SectionView key={section.id + language} section={section} />
      ))}
    </ScrollView>
  )
}

/**
 * Takes the component out of the section's data under a capital letter, which JSX needs to treat
 * it as a component and not as a native tag.
 */
function SectionView({ section: { title, Section } }: { section: GallerySection }) {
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
 * chosen may be undefined, as in the section row when everything is shown; no button is marked
 * then.
 */
interface ChoicesProps<Item extends string | number> {
  items: readonly Item[]
  chosen: Item | undefined
  onChoose: (item: Item) => void
}

/**
 * The parent owns the choice, and this reports each tap, even on the item already chosen. Items
 * are also the React keys, so a row can't contain one twice.
 */
function Choices<Item extends string | number>({ items, chosen, onChoose }: ChoicesProps<Item>) {
  const styles = useStyles()
  return (
    <View style={styles.choices}>
      {items.map(item => (
        <Pressable
          key={item}
          role="button"
          {...toggleState(item === chosen)}
          onPress={() => onChoose(item)}
          style={[styles.choice, item === chosen && styles.chosen]}
        >
          <AppText variant="caption">{item}</AppText>
        </Pressable>
      ))}
    </View>
  )
}

/**
 * The top padding in content is overridden by the screen, which adds the safe area. chosen comes
 * after choice in the style list, so its background wins, and its outline leaves the size of the
 * button unchanged.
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
