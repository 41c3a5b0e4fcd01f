// Tabs above the apps list, and the filter chips of the selected tab.
import { useRef } from 'react'
import { type ScrollViewInstance, View } from 'react-native'
import { t, useT } from '@/i18n'
import type { AppShelfKey } from '@/tarn/apps/appsListingTypes'
import { Chip } from '@/ui/choices/Chip'
import { Segments } from '@/ui/choices/Segments'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { sizes, space } from '@/ui/theme/theme'
import { shelfLabel } from '../appWording'
import { type AppListFilters, defaultAppFilters } from './appFilters'

/**
 * Draws the filter bar without keeping any filter state: each press hands a complete new filter
 * object to `onChange`. Choosing a tab starts again from that tab's default filters, while a chip
 * replaces just a few fields of the current ones. `buildChips` turns the filters into labels,
 * selected flags and press handlers on each render, and these are drawn in a horizontal strip that
 * scrolls to the selected chip.
 */
interface AppFilterBarProps {
  filters: AppListFilters
  onChange: (filters: AppListFilters) => void
  /** The shelves that have items on the selected tab. */
  shelves: readonly AppShelfKey[]
  hasOfficial: boolean
}

export function AppFilterBar({ filters, onChange, shelves, hasOfficial }: AppFilterBarProps) {
  // `useT` rerenders this component when the language changes, which also updates the labels in `buildChips`.
  const t = useT()
  const chipList = useRef<ScrollViewInstance>(null)
  const chips = buildChips({ filters, onChange, shelves, hasOfficial })
  return (
    <View style={{ gap: space.lg }}>
      <Segments
        tabs
        fitToLabels
        options={[
          { value: 'all', label: t({ en: 'All', zh: '全部' }) },
          { value: 'plugins', label: t({ en: 'Plugins', zh: '插件' }) },
          { value: 'skills', label: t({ en: 'Skills', zh: '技能' }) },
          { value: 'connectors', label: t({ en: 'Connectors', zh: '连接器' }) },
        ]}
        value={filters.tab}
        onChange={tab => onChange(defaultAppFilters(tab))}
      />
      {chips.length > 0 && (
        <ScrollView
          ref={chipList}
          horizontal
          showsHorizontalScrollIndicator={false}
          style={{ marginHorizontal: -sizes.screenPadding }}
          contentContainerStyle={{ paddingHorizontal: sizes.screenPadding, gap: space.md }}
        >
          <LazyRows>
            {chips.map(({ label, on, press }) => (
              <View
                // The key changes with `on`, so that `onLayout` runs again and scrolls to the selected chip. "Show all"
                // in the list below can select a chip that is out of view.
                key={`${label} ${on}`}
                onLayout={({ nativeEvent: { layout } }) => {
                  // A chip at x = 200 scrolls the strip to 120, which leaves 80 points before it
                  // in view. A chip at x = 30 would give -50, so the strip goes to 0 instead.
                  if (on)
                    chipList.current?.scrollTo({
                      x: Math.max(0, layout.x - PREVIOUS_CHIP_PEEK),
                      animated: true,
                    })
                }}
              >
                <Chip label={label} selected={on} onPress={press} />
              </View>
            ))}
          </LazyRows>
        </ScrollView>
      )}
    </View>
  )
}

/** How much of the previous chip stays visible. */
const PREVIOUS_CHIP_PEEK = 80

interface ChipState {
  label: string
  on: boolean
  press: () => void
}

/**
 * The handlers close over the filters of this render, so the chips have to be built again whenever
 * the filters change. An empty array makes the bar leave out the strip.
 */
function buildChips({ filters, onChange, shelves, hasOfficial }: AppFilterBarProps): ChipState[] {
  const { tab, shelf, officialOnly, pluginOrigin, skillScope, connectorStatus } = filters
  // Returns a handler instead of calling `onChange` at once. Fields that aren't named keep their
  // value, so the open tab survives a chip press.
  const change = (changes: Partial<AppListFilters>) => () => onChange({ ...filters, ...changes })
  switch (tab) {
    case 'all':
      // With neither shelves nor official plugins, "All" would be the sole chip and there would be
      // nothing to choose.
      if (shelves.length === 0 && !hasOfficial) return []
      return [
        {
          label: t({ en: 'All', zh: '全部' }),
          on: !officialOnly && !shelf,
          press: change({ officialOnly: false, shelf: null }),
        },
        ...(hasOfficial
          ? [
              {
                label: t({ en: 'Tarn Official', zh: 'Tarn 官方' }),
                on: officialOnly,
                // "Show all" in the list can select a shelf of the official plugins. Then return to all of them first.
                press: change({ officialOnly: !officialOnly || shelf !== null, shelf: null }),
              },
            ]
          : []),
        ...shelves.map(key => {
          // With the official filter and the shelf 'productivity' both set, only the official chip
          // is marked, so the strip has a single chip to scroll to. Pressing a marked shelf clears
          // it, and pressing another one replaces it.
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
          [null, t({ en: 'All sources', zh: '全部来源' })],
          ['official', t({ en: 'Official', zh: '官方/公共' })],
          ['workspace', t({ en: 'Workspace', zh: '工作区' })],
          ['personal', t({ en: 'Personal', zh: '个人' })],
        ] as const
      ).map(([origin, label]) => {
        // Null belongs to "All sources". Pressing 'official' while it is selected goes back to
        // null, and pressing "All sources" itself gives null either way.
        const on = pluginOrigin === origin
        return { label, on, press: change({ pluginOrigin: on ? null : origin }) }
      })
    case 'skills':
      // Unlike the plugin sources, these chips don't toggle: pressing the selected one sets the
      // same scope again, so one scope is set at all times.
      return (
        [
          ['all', t({ en: 'All', zh: '全部' })],
          ['enabled', t({ en: 'Enabled', zh: '已启用' })],
          ['personal', t({ en: 'Personal', zh: '个人' })],
          ['system', t({ en: 'System', zh: '系统' })],
        ] as const
      ).map(([scope, label]) => ({ label, on: skillScope === scope, press: change({ skillScope: scope }) }))
    case 'connectors':
      return (
        [
          ['all', t({ en: 'All', zh: '全部' })],
          ['connected', t({ en: 'Connected', zh: '已连接' })],
          ['service', t({ en: 'Services', zh: '内置服务' })],
        ] as const
      ).map(([status, label]) => ({
        label,
        on: connectorStatus === status,
        press: change({ connectorStatus: status }),
      }))
  }
}
