// A chat, a Tarnbot or a room in the drawer; in search results also what was said there.

import { memo } from 'react'
import { View } from 'react-native'
import { plainExcerpt } from '@/features/markdown/text/plainText'
import { logoHarnessForModel } from '@/features/models/catalog/cachedModelCatalog'
import { chatRowLabel, type RecentConversation, recentLine } from '@/features/sessions/recentConversations'
import { useT } from '@/i18n'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { holdForMenu } from '@/ui/menus/holdForMenu'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useMinute } from '@/ui/time/useMinute'
import type { ThreadSearchHit } from './conversationSearch'
import { StatusMark, useRowStyles } from './rowParts'

interface RecentRowProps {
  row: RecentConversation
  /** It is the conversation on screen. */
  active: boolean
  unread: boolean
  /** It stands under its project. */
  nested?: boolean
  /** The models of the computer, by which the right logo is found. */
  catalog: ModelCatalog | null
  searchHit?: ThreadSearchHit
  onPress: (row: RecentConversation) => void
  onLongPress: (row: RecentConversation) => void
}

export const RecentRow = memo(function RecentRow({
  row,
  active,
  unread,
  nested = false,
  catalog,
  searchHit,
  onPress,
  onLongPress,
}: RecentRowProps) {
  const t = useT()
  const rows = useRowStyles()
  const styles = useStyles()
  const name = useNameOf(row)
  const line = recentLine(row, useMinute())
  const excerpt = plainExcerpt(searchHit?.excerpt)
  const emphasised = unread || line.status === 'waiting'
  const mark = line.status === 'working' ? 'working' : emphasised ? 'waiting' : 'idle'
  const isChat = row.kind === 'chat'
  return (
    <RowButton
      testID={`drawer-recent-row-${row.key}`}
      accessibilityRole="button"
      accessibilityLabel={
        isChat
          ? chatRowLabel(name, row.project, excerpt || line.text)
          : t('{name}, {detail}', { name, detail: line.text })
      }
      accessibilityHint={isChat ? t('Touch and hold for more') : undefined}
      accessibilityState={{ selected: active }}
      light={active ? 'fillActive' : 'fillHover'}
      onPress={() => onPress(row)}
      {...holdForMenu(() => onLongPress(row))}
      style={[rows.row, nested && rows.nested, excerpt ? styles.found : null, active && rows.active]}
    >
      <View testID={`drawer-row-icon-${row.key}`} style={rows.mark}>
        <RowIcon row={row} catalog={catalog} />
      </View>
      <View style={rows.name}>
        <AppText variant={emphasised ? 'uiMedium' : 'ui'} tone="ink" numberOfLines={1}>
          {name}
        </AppText>
        {excerpt ? (
          <AppText
            testID={`drawer-search-excerpt-${row.key}`}
            variant="caption"
            tone="inkSecondary"
            numberOfLines={2}
          >
            {excerpt}
          </AppText>
        ) : null}
      </View>
      {searchHit && searchHit.matchCount > 0 && (
        <View
          testID={`drawer-search-badge-${row.key}`}
          role="img"
          aria-label={t('{n} matches', { n: searchHit.matchCount })}
          style={styles.badge}
        >
          <AppText variant="captionMedium" tone="inkSecondary">
            {searchHit.matchCount}
          </AppText>
        </View>
      )}
      <StatusMark status={mark} id={row.key} />
    </RowButton>
  )
})

function useNameOf(row: RecentConversation): string {
  const t = useT()
  if (row.kind === 'chat') return row.chat.title || t('New chat')
  return row.kind === 'room' ? row.room.name : row.tarnbot.name
}

const ICON = 15

function RowIcon({ row, catalog }: Pick<RecentRowProps, 'row' | 'catalog'>) {
  const { inkSecondary } = useColors()
  if (row.kind === 'tarnbot') return <Icon name="bot" size={ICON} color={row.tarnbot.color || inkSecondary} />
  const { harness = '', model, modelName } = row.kind === 'chat' ? row.chat : {}
  const logo = harness && logoHarnessForModel({ harness, modelId: model, label: modelName, catalog })
  if (!logo) return <Icon name="chat" size={ICON} color={inkSecondary} />
  return <ProviderLogo harness={logo} size={ICON} color={inkSecondary} />
}

const useStyles = themedStyles(colors => ({
  found: { alignItems: 'flex-start', paddingVertical: space.md },
  badge: {
    minWidth: 20,
    marginVertical: 1,
    alignItems: 'center',
    paddingHorizontal: space.sm,
    paddingVertical: 1,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
}))
