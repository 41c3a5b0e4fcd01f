/*
 * Draws the app's artwork in one gallery page: the mark, agent logos, listing icons, file icons,
 * and project icons with their colours. Most rows are generated from the tables that the artwork
 * modules export, so a new entry there appears here without an edit. Listing icons are fed by
 * small made-up items, chosen to reach different ways of drawing an icon. Everything is static
 * except the last example, which keeps a chosen icon and colour in local state and passes it to
 * both the glyph and the picker.
 */
import { useState } from 'react'
import { View } from 'react-native'
import {
  type ProjectAppearance,
  ProjectIconColorPickerModal,
} from '@/features/hubs/appearance/ProjectIconColorPickerModal'
import { AppIcon, type AppListingForIcon } from '@/ui/artwork/AppIcon'
import { KNOWN_BRAND_ARTWORK } from '@/ui/artwork/brandLogos'
import { PROVIDER_SVGS, ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { FILE_ICON_GLYPHS, FileTypeIcon } from '@/ui/files/FileTypeIcon'
import { PillButton } from '@/ui/forms/PillButton'
import { GlyphIcon, Icon } from '@/ui/icons/Icon'
import { ProjectGlyph } from '@/ui/projects/ProjectGlyph'
import {
  normalizeProjectColor,
  PROJECT_COLOR_SWATCHES,
  PROJECT_ICON_OPTIONS,
} from '@/ui/projects/projectAppearance'
import { AppText } from '@/ui/text/AppText'
import { radii, useColors } from '@/ui/theme/theme'
import { ComponentExample, ComponentExampleRow } from './ComponentExample'

/**
 * The id joins kind and name, so ('Vercel', 'connector') gives 'connector:Vercel'. Overrides come
 * last and replace whole fields: 'Guide' keeps the kind 'plugin' while its ref becomes { kind:
 * 'official' }. The id is not recomputed if an override changes the name or kind.
 */
const createIconItem = (
  name: string,
  kind: AppListingForIcon['kind'],
  overrides?: Partial<AppListingForIcon>,
): AppListingForIcon => ({
  id: `${kind}:${name}`,
  name,
  kind,
  ref: { kind },
  ...overrides,
})

/**
 * Embedded as a data URL, so the example with a picture needs no network and no bundled file.
 */
const RED_DOT =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAUAAAAFCAYAAACNbyblAAAAHElEQVQI12P4//8/w38GIAXDIBKE0DHxgljNBAAO9TXL0Y4OHwAAAABJRU5ErkJggg=='

/**
 * Sizes in the example titles are typed by hand, and some icons leave their size to the
 * component's default, so a changed default also means a changed title. 'tarn' is placed before
 * the PROVIDER_SVGS keys and, like them, serves as a React key, so it must not occur in that table
 * too. Among the listings, ' étude' tries a leading space and an accent, and '高德地图' a name without
 * Latin letters.
 */
export function ArtworkExamples() {
  const colors = useColors()
  return (
    <>
      <ComponentExample name="The mark at 14, 28 and 72 · dimmed · one colour">
        <ComponentExampleRow>
          <TarnMark size={14} />
          <TarnMark />
          <TarnMark size={72} />
          <TarnMark dimmed />
          <TarnMark color={colors.accent} />
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name="Agents at 16 and 28">
        <ComponentExampleRow>
          {['tarn', ...Object.keys(PROVIDER_SVGS)].map(harness => (
            <View key={harness} style={{ width: 44, alignItems: 'center', gap: 6 }}>
              <ProviderLogo harness={harness} size={28} />
              <ProviderLogo harness={harness} />
              <AppText variant="caption" tone="muted" numberOfLines={1} style={{ fontSize: 8 }}>
                {harness}
              </AppText>
            </View>
          ))}
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name="Listings: official, marks, pictures, placeholders">
        <ComponentExampleRow>
          <AppIcon item={createIconItem('Guide', 'plugin', { ref: { kind: 'official' } })} />
          <AppIcon item={createIconItem('Airtable', 'app')} />
          <AppIcon item={createIconItem('Vercel', 'connector')} />
          <AppIcon item={createIconItem('Red', 'app', { icon: { url: RED_DOT } })} />
          <AppIcon item={createIconItem('A plug', 'connector')} />
          <AppIcon item={createIconItem('A skill', 'skill')} />
          <AppIcon item={createIconItem('Plugs', 'plugin')} />
          <AppIcon item={createIconItem(' étude', 'app')} />
          <AppIcon item={createIconItem('高德地图', 'service')} size={64} />
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name={`The ${KNOWN_BRAND_ARTWORK.size} known marks`}>
        <ComponentExampleRow>
          {[...KNOWN_BRAND_ARTWORK.keys()].map(key => (
            <AppIcon key={key} item={createIconItem(key, 'app')} />
          ))}
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name="Files at 24, 18 and 12">
        <ComponentExampleRow>
          {Object.entries(FILE_ICON_GLYPHS).map(([name, descriptor]) => (
            <View key={name} style={{ width: 52, alignItems: 'center', gap: 4 }}>
              <GlyphIcon descriptor={descriptor} size={24} />
              <AppText variant="caption" tone="muted" numberOfLines={1} style={{ fontSize: 8 }}>
                {name}
              </AppText>
            </View>
          ))}
          <FileTypeIcon name="src" isDir />
          <FileTypeIcon name="src" isDir isOpen />
          <FileTypeIcon name="report.pdf" isDir={false} />
          <FileTypeIcon name="main.ts" isDir={false} size={12} />
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name="Project icons and colours">
        <ComponentExampleRow>
          {PROJECT_ICON_OPTIONS.map(({ id, icon }, index) => {
            // There may be more icons than swatches, so the remainder starts the colours again:
            // with 8 swatches, icon 9 would take swatch 1. The `!` relies on a table with at least
            // one swatch; with none, the index would be NaN and the destructuring would throw.
            const { hex } = PROJECT_COLOR_SWATCHES[index % PROJECT_COLOR_SWATCHES.length]!
            // The swatch's hex goes through normalizeProjectColor before use; when that yields
            // null or undefined, the icon is drawn in the ordinary ink colour.
            return (
              <View
                key={id}
                style={{ padding: 8, borderRadius: radii.row, backgroundColor: colors.fillSecondary }}
              >
                <Icon name={icon} color={normalizeProjectColor(hex) ?? colors.ink} />
              </View>
            )
          })}
        </ComponentExampleRow>
        <ProjectAppearanceExample />
      </ComponentExample>
    </>
  )
}

/**
 * Closes the loop between picker and glyph: onSelect stores the new appearance, and the next
 * render gives it to both. Selecting does not close the modal from here; only onClose sets open to
 * false.
 */
function ProjectAppearanceExample() {
  const [open, setOpen] = useState(false)
  // Spread into ProjectGlyph and the modal alike, so its field names have to match the props of
  // both.
  const [appearance, setAppearance] = useState<ProjectAppearance>({ icon: 'rocket', color: 'teal' })
  return (
    <ComponentExampleRow>
      <ProjectGlyph {...appearance} size={48} />
      <PillButton label="Choose icon and colour" onPress={() => setOpen(true)} />
      <ProjectIconColorPickerModal
        {...appearance}
        open={open}
        onSelect={setAppearance}
        onClose={() => setOpen(false)}
      />
    </ComponentExampleRow>
  )
}
