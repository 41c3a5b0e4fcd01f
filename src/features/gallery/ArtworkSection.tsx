/*
 * Lays out the artwork as specimens, from the mark and the agents' logos to listings, file types
 * and project icons. The logo, brand, file and project rows walk over imported tables, which keeps
 * them in step with what the app can draw; the listings are written out to cover particular cases.
 * Theme colours are read once and used for the accented mark, the icon tiles and the fallback ink.
 * Only the look at the end can be changed, through a picker whose choice is held in component
 * state.
 */
import { useState } from 'react'
import { View } from 'react-native'
import {
  ProjectIconColorPickerModal,
  type ProjectLook,
} from '@/features/hubs/appearance/ProjectIconColorPickerModal'
import { AppIcon, type AppIconItem } from '@/ui/artwork/AppIcon'
import { KNOWN_BRAND_ARTWORK } from '@/ui/artwork/brandArtwork'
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
import { Specimen, SpecimenRow } from './Specimen'

/**
 * Builds the least an AppIcon needs. The ref repeats the kind unless `more` replaces it, as it
 * does for 'Guide', and `more` can add an icon, as it does for 'Red'. ('A skill', 'skill') gets
 * the id 'skill:A skill'.
 */
const listing = (name: string, kind: AppIconItem['kind'], more?: Partial<AppIconItem>): AppIconItem => ({
  id: `${kind}:${name}`,
  name,
  kind,
  ref: { kind },
  ...more,
})

/**
 * The image travels inside the source, so this specimen looks the same offline.
 */
const RED_DOT =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAUAAAAFCAYAAACNbyblAAAAHElEQVQI12P4//8/w38GIAXDIBKE0DHxgljNBAAO9TXL0Y4OHwAAAABJRU5ErkJggg=='

/**
 * Keys of the imported tables double as captions and React keys, which works because object and
 * Map keys are unique. The exception is 'tarn', added by hand in front of the provider names. The
 * count in the title of the known marks is read from the Map and so follows it, whereas the sizes
 * in other titles are plain text to be kept right by hand.
 */
export function ArtworkSection() {
  const colors = useColors()
  return (
    <>
      <Specimen name="The mark at 14, 28 and 72 · dimmed · one colour">
        <SpecimenRow>
          <TarnMark size={14} />
          <TarnMark />
          <TarnMark size={72} />
          <TarnMark dimmed />
          <TarnMark color={colors.accent} />
        </SpecimenRow>
      </Specimen>
      <Specimen name="Agents at 16 and 28">
        <SpecimenRow>
          {['tarn', ...Object.keys(PROVIDER_SVGS)].map(harness => (
            <View key={harness} style={{ width: 44, alignItems: 'center', gap: 6 }}>
              <ProviderLogo harness={harness} size={28} />
              <ProviderLogo harness={harness} />
              <AppText variant="caption" tone="muted" numberOfLines={1} style={{ fontSize: 8 }}>
                {harness}
              </AppText>
            </View>
          ))}
        </SpecimenRow>
      </Specimen>
      <Specimen name="Listings: official, marks, pictures, placeholders">
        <SpecimenRow>
          <AppIcon item={listing('Guide', 'plugin', { ref: { kind: 'official' } })} />
          <AppIcon item={listing('Airtable', 'app')} />
          <AppIcon item={listing('Vercel', 'connector')} />
          <AppIcon item={listing('Red', 'app', { icon: { url: RED_DOT } })} />
          <AppIcon item={listing('A plug', 'connector')} />
          <AppIcon item={listing('A skill', 'skill')} />
          <AppIcon item={listing('Plugs', 'plugin')} />
          <AppIcon item={listing(' étude', 'app')} />
          <AppIcon item={listing('高德地图', 'service')} size={64} />
        </SpecimenRow>
      </Specimen>
      <Specimen name={`The ${KNOWN_BRAND_ARTWORK.size} known marks`}>
        <SpecimenRow>
          {[...KNOWN_BRAND_ARTWORK.keys()].map(key => (
            <AppIcon key={key} item={listing(key, 'app')} />
          ))}
        </SpecimenRow>
      </Specimen>
      <Specimen name="Files at 24, 18 and 12">
        <SpecimenRow>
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
        </SpecimenRow>
      </Specimen>
      <Specimen name="Project icons and colours">
        <SpecimenRow>
          {PROJECT_ICON_OPTIONS.map(({ id, icon }, index) => {
            // Pairs icons with colours by position and wraps round at the end of the swatches: if
            // there were 6, icons 0, 6 and 12 would share the first. This needs a swatch list that
            // is not empty, which the `!` asserts to the compiler without checking it.
            const { hex } = PROJECT_COLOR_SWATCHES[index % PROJECT_COLOR_SWATCHES.length]!
            // The tile has the neutral fill, so the icon alone carries the swatch colour. `??`
            // falls back to ink only for null or undefined, not for an empty string.
            return (
              <View
                key={id}
                style={{ padding: 8, borderRadius: radii.row, backgroundColor: colors.fillSecondary }}
              >
                <Icon name={icon} color={normalizeProjectColor(hex) ?? colors.ink} />
              </View>
            )
          })}
        </SpecimenRow>
        <ChosenLook />
      </Specimen>
    </>
  )
}

/**
 * Shows a look being edited. The picker receives the current look as props and reports a new one
 * through onSelect, which replaces the whole object, so icon and colour change together. The modal
 * stays mounted while closed, and `open` alone tells it whether to show.
 */
function ChosenLook() {
  const [open, setOpen] = useState(false)
  // The first look is a fixed pair of names. It lives only in this component, so a choice is lost
  // on unmount and no project is altered.
  const [look, setLook] = useState<ProjectLook>({ icon: 'rocket', color: 'teal' })
  return (
    <SpecimenRow>
      <ProjectGlyph {...look} size={48} />
      <PillButton label="Choose icon and colour" onPress={() => setOpen(true)} />
      <ProjectIconColorPickerModal {...look} open={open} onSelect={setLook} onClose={() => setOpen(false)} />
    </SpecimenRow>
  )
}
