// The tabs over the apps' list, and the chips of the tab that is open.
import { useRef } from 'react'
import { ScrollView, type ScrollViewInstance, View } from 'react-native'
import { useT } from '@/i18n'
import type { ShelfKey } from '@/tarn/apps/records'
import { Chip } from '@/ui/choices/Chip'
import { Segments } from '@/ui/choices/Segments'
import { sizes, space } from '@/ui/theme/theme'
import { mText } from '../appTexts'
import { shelfLabel } from '../appWording'
import { type Filters, filtersOf } from './filters'

/**
 * Shows the tabs and, below them, the chips of the open tab. The parent owns the filters: a tab
 * press reports a fresh set from `filtersOf`, and a chip press reports the current set with some
 * fields replaced. `chipsOf` returns plain data for each render, so the component itself holds
 * nothing but the reference it needs for scrolling.
 */
export interface FilterBarProps {
  filters: Filters
  onChange: (filters: Filters) => void
  /** The shelves that this tab has anything on. */
  shelves: readonly ShelfKey[]
  hasOfficial: boolean
}

export function FilterBar({ filters, onChange, shelves, hasOfficial }: FilterBarProps) {
  // The texts follow the language.
  useT()
  const strip = useRef<ScrollViewInstance>(null)
  const chips = chipsOf({ filters, onChange, shelves, hasOfficial })
  return (
    <View style={{ gap: space.lg }}>
      <Segments
        tabs
        byWords
        options={[
          { value: 'all', label: mText('全部', 'All') },
          { value: 'plugins', label: mText('插件', 'Plugins') },
          { value: 'skills', label: mText('技能', 'Skills') },
          { value: 'connectors', label: mText('连接器', 'Connectors') },
        ]}
        value={filters.tab}
        onChange={tab => onChange(filtersOf(tab))}
      />
      {chips.length > 0 && (
        <ScrollView
          ref={strip}
          horizontal
          showsHorizontalScrollIndicator={false}
          keyboardShouldPersistTaps="handled"
          style={{ marginHorizontal: -sizes.screenPadding }}
          contentContainerStyle={{ paddingHorizontal: sizes.screenPadding, gap: space.md }}
        >
          {chips.map(({ label, on, press }) => (
            <View
              // Chosen from the list below, it may lie beyond the edge: a filter that nobody sees hides results.
              key={`${label} ${on}`}
              onLayout={({ nativeEvent: { layout } }) => {
                // Runs when a chip is mounted, which the key causes whenever its selection
                // changes. For x = 300 the strip moves to 220; for x = 50 the result would be -30,
                // so 0 is used.
                if (on) strip.current?.scrollTo({ x: Math.max(0, layout.x - BEFORE), animated: true })
              }}
            >
              <Chip label={label} chosen={on} onPress={press} />
            </View>
          ))}
        </ScrollView>
      )}
    </View>
  )
}

/** So much of the chip before it still shows. */
const BEFORE = 80

interface ChipState {
  label: string
  on: boolean
  press: () => void
}

/**
 * The chips of a tab read and write only that tab's fields and carry the others over unchanged.
 * `press` is bound to the filters of this render, so an older list of chips would report outdated
 * filters.
 */
function chipsOf({ filters, onChange, shelves, hasOfficial }: FilterBarProps): ChipState[] {
  const { tab, shelf, officialOnly, pluginOrigin, skillScope, connectorStatus } = filters
  // The later spread wins, so `some` overrides the current values and the rest, including the tab,
  // is kept.
  const change = (some: Partial<Filters>) => () => onChange({ ...filters, ...some })
  switch (tab) {
    case 'all':
      // An empty result hides the strip, as "All" alone would offer no choice.
      if (shelves.length === 0 && !hasOfficial) return []
      // The official filter and a shelf clear each other when pressed, and "All" is on when
      // neither is set.
      return [
        {
          label: mText('全部', 'All'),
          on: !officialOnly && !shelf,
          press: change({ officialOnly: false, shelf: null }),
        },
        ...(hasOfficial
          ? [
              {
                label: mText('Tarn 官方', 'Tarn Official'),
                on: officialOnly,
                press: change({ officialOnly: !officialOnly, shelf: null }),
              },
            ]
          : []),
        ...shelves.map(key => {
          // A second press on the selected shelf sets null, which selects "All".
          const on = !officialOnly && shelf === key
          return {
            label: shelfLabel(key),
            on,
            press: change({ officialOnly: false, shelf: on ? null : key }),
          }
        }),
      ]
    case 'plugins':
      return (
        [
          [null, mText('全部来源', 'All sources')],
          ['official', mText('官方/公共', 'Official')],
          ['workspace', mText('工作区', 'Workspace')],
          ['personal', mText('个人', 'Personal')],
        ] as const
      ).map(([origin, label]) => {
        // With 'personal' selected, pressing it again gives null, so "All sources" becomes the
        // selected chip.
        const on = pluginOrigin === origin
        return { label, on, press: change({ pluginOrigin: on ? null : origin }) }
      })
    case 'skills':
      // Here "All" is the value 'all' and not null. A press sets the chip's own value, so pressing
      // the selected chip changes nothing.
      return (
        [
          ['all', mText('全部', 'All')],
          ['enabled', mText('已启用', 'Enabled')],
          ['personal', mText('个人', 'Personal')],
          ['system', mText('系统', 'System')],
        ] as const
      ).map(([scope, label]) => ({ label, on: skillScope === scope, press: change({ skillScope: scope }) }))
    case 'connectors':
      return (
        [
          ['all', mText('全部', 'All')],
          ['connected', mText('已连接', 'Connected')],
          ['service', mText('内置服务', 'Services')],
        ] as const
      ).map(([status, label]) => ({
        label,
        on: connectorStatus === status,
        press: change({ connectorStatus: status }),
      }))
  }
}
