// Row of a chat, a Tarnbot or a room in the drawer. Search results also show an excerpt of the matching message.

import { memo } from 'react'
import { View } from 'react-native'
import { markdownExcerptToPlainText } from '@/features/markdown/text/plainText'
import { logoHarnessForModel } from '@/features/models/catalog/cachedModelCatalog'
import { chatRowLabel, type RecentConversation, recentLine } from '@/features/sessions/recentConversations'
import { useT } from '@/i18n'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { longPressProps } from '@/ui/menus/longPressProps'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import type { ThreadSearchHit } from './conversationSearch'
import { ChatStatusIndicator, useDrawerRowStyles } from './drawerRowParts'

interface RecentRowProps {
  row: RecentConversation
  /** True if this conversation is open. */
  active: boolean
  unread: boolean
  /** The row is indented below its project. */
  nested?: boolean
  /** The computer's model catalog. Determines which provider's logo the row shows. */
  catalog: ModelCatalog | null
  /**
   * Present for search results. The excerpt and the badge are independent: an empty excerpt keeps
   * the compact layout, and a `matchCount` of 0 hides the badge.
   */
  searchHit?: ThreadSearchHit
  onPress: (row: RecentConversation) => void
  onLongPress: (row: RecentConversation) => void
}

/**
 * The row object is passed back to both handlers, so the parent can share one pair of functions
 * among its rows and `memo` can skip those whose props are unchanged.
 */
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
  const rowStyles = useDrawerRowStyles()
  const styles = useStyles()
  const name = useConversationName(row)
  const line = recentLine(row, useComputerTime())
  // Used three times below: as the text under the name, as the switch to the taller layout, and,
  // for a chat, in the spoken label in place of the usual detail.
  const excerpt = markdownExcerptToPlainText(searchHit?.excerpt)
  // Unread and waiting look the same: both give the name a heavier weight.
  const isEmphasized = unread || line.status === 'waiting'
  // Working is checked first, so an unread chat that is still working shows "working" under a
  // heavier name. It changes to "waiting" when the work ends, and to "idle" once it has been read
  // and needs nothing.
  const indicatorStatus = line.status === 'working' ? 'working' : isEmphasized ? 'waiting' : 'idle'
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
      highlight={active ? 'fillActive' : 'fillHover'}
      onPress={() => onPress(row)}
      {...longPressProps(() => onLongPress(row))}
      style={[
        rowStyles.row,
        nested && rowStyles.nested,
        excerpt ? styles.found : null,
        active && rowStyles.active,
      ]}
    >
      <View testID={`drawer-row-icon-${row.key}`} style={rowStyles.mark}>
        <RowIcon row={row} catalog={catalog} />
      </View>
      <View style={rowStyles.name}>
        <AppText variant={isEmphasized ? 'uiMedium' : 'ui'} tone="ink" numberOfLines={1}>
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
      <ChatStatusIndicator status={indicatorStatus} id={row.key} />
    </RowButton>
  )
})

/**
 * An empty chat title becomes the translated "New chat", so neither the row nor its spoken label
 * is blank. `useT` is called before the first return because hooks must run in the same order on
 * each render, even if the kind of row changes.
 */
function useConversationName(row: RecentConversation): string {
  const t = useT()
  if (row.kind === 'chat') return row.chat.title || t('New chat')
  return row.kind === 'room' ? row.room.name : row.tarnbot.name
}

const ICON_SIZE = 15

/**
 * Falls through from specific to general: a Tarnbot gets the bot icon in its own color, a chat
 * with a known provider gets that provider's logo, and everything else, rooms included, gets the
 * chat icon.
 */
function RowIcon({ row, catalog }: Pick<RecentRowProps, 'row' | 'catalog'>) {
  const { inkSecondary } = useColors()
  if (row.kind === 'tarnbot')
    return <Icon name="bot" size={ICON_SIZE} color={row.tarnbot.color || inkSecondary} />
  // A room has none of these fields, so the empty object leaves `harness` as an empty string and
  // both model fields undefined.
  const { harness = '', model, modelName } = row.kind === 'chat' ? row.chat : {}
  // An empty `harness` skips the lookup and makes `logo` empty as well, which leads to the chat
  // icon. The catalog may still be null here and is passed on as it is.
  const logo = harness && logoHarnessForModel({ harness, modelId: model, label: modelName, catalog })
  if (!logo) return <Icon name="chat" size={ICON_SIZE} color={inkSecondary} />
  return <ProviderLogo harness={logo} size={ICON_SIZE} color={inkSecondary} />
}

/**
 * `found` aligns the row's content to the top, because an excerpt adds up to two lines and a
 * centered icon would no longer sit beside the name. The badge has a minimum width, so one digit
 * and two digits look alike, and it grows with longer counts.
 */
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
