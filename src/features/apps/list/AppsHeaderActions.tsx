// Buttons next to the title of the apps list: manage installed items, and add new ones.
import { View } from 'react-native'
import { openNewChat } from '@/features/shell/chatNavigation'
import { t } from '@/i18n'
import { CircleButton } from '@/ui/glass/CircleButton'
import { LiquidView } from '@/ui/glass/LiquidView'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { ChoiceMenu } from '@/ui/menus/ChoiceMenu'
import { AppText } from '@/ui/text/AppText'
import { centeredSquareStyle, sizes, space, tabularNums } from '@/ui/theme/theme'
import { connectedCount } from '../appListings'
import { useApps } from '../useApps'
import { useAppsNavigationActions } from '../useAppsNavigationActions'

/**
 * Draws the two header controls of the apps list. The first calls `onManage` and shows how many
 * items are connected, or just an icon if there are none. The second is a menu that leads to
 * adding a connector, adding a marketplace or starting a chat. The count is read through `useApps`
 * here, so the parent doesn't have to pass it in.
 */
export function AppsHeaderActions({ onManage }: { onManage: () => void }) {
  const routes = useAppsNavigationActions()
  // Zero selects the round icon button below. With 3 connected items, the wider button shows the
  // number and is announced as "Manage (3)" in English.
  const count = connectedCount(useApps().items)
  // Shared by both forms of the button, so that a tap feels the same with and without a count.
  const manage = () => {
    haptics.selection()
    onManage()
  }
  const label = t({ en: 'Manage', zh: '管理' })
  return (
    <View style={{ flexDirection: 'row', alignItems: 'center', gap: space.md }}>
      {count === 0 ? (
        <CircleButton icon="sliders" label={label} onPress={manage} />
      ) : (
        <LiquidView
          accessibilityLabel={`${label} (${count})`}
          onPress={manage}
          innerStyle={{ height: sizes.iconButtonVisual, paddingHorizontal: space.lg, gap: space.sm }}
        >
          <Icon name="sliders" size={sizes.icon} />
          <AppText variant="uiMedium" tone="ink" style={tabularNums}>
            {count}
          </AppText>
        </LiquidView>
      )}
      <ChoiceMenu
        label={t({ en: 'Add', zh: '添加' })}
        actions={[
          {
            label: t({ en: 'Add connector by URL', zh: '按地址添加连接器' }),
            icon: 'plug',
            onPress: routes.openAddConnector,
          },
          {
            label: t({ en: 'Add plugin marketplace', zh: '添加插件市场' }),
            icon: 'puzzle',
            onPress: routes.openAddMarketplace,
          },
          {
            label: t({ en: 'New skill chat', zh: '新建技能对话' }),
            icon: 'sparkle',
            // Wrapped in a function, so that nothing the menu may pass to `onPress` reaches
            // `openNewChat` as an argument.
            onPress: () => openNewChat(),
          },
        ]}
      >
        <View style={centeredSquareStyle(sizes.touch)}>
          <Icon name="add" />
        </View>
      </ChoiceMenu>
    </View>
  )
}
