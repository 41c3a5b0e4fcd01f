// Rows that open a sheet with an item's tools, its contents, the text for agents, and its terms.
import { useFocusEffect } from 'expo-router'
import { useCallback, useState } from 'react'
import { View } from 'react-native'
import { Markdown } from '@/features/markdown/Markdown'
import { t, tMaybe, useT } from '@/i18n'
import type { AppDetail, AppItem, AppKind, AppLink, ConnectorTool } from '@/tarn/apps/appsListingTypes'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { haptics } from '@/ui/haptics'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { space } from '@/ui/theme/theme'
import { linkLabel } from '../appWording'
import { openOutsideApp } from '../openOutsideApp'

/**
 * `item` supplies the kind, the requirements and a few labels, and `detail` supplies the longer
 * lists. Either can lack optional parts, and the rows that depend on them are then left out.
 */
interface AppDetailRowsProps {
  item: AppItem
  detail: AppDetail
  /**
   * An empty string means that there is nothing to read, and hides the row that would open this
   * text.
   */
  agentText: string
  /**
   * Shown at the end of the terms sheet. An empty array leaves out the card, but the terms row
   * stays, because the permissions text exists for each kind of item.
   */
  links: readonly AppLink[]
  /** True if the page already shows what the user needs before connecting. */
  areRequirementsShown: boolean
}

/**
 * Selects what the single sheet shows. With `tools`, a missing `tool` means the list of tools, and
 * a present one means the description of that tool. Going back from a tool therefore just sets `{
 * kind: 'tools' }` again, without a navigation stack.
 */
type ActiveSheet = { kind: 'tools'; tool?: ConnectorTool } | { kind: 'includes' | 'markdown' | 'terms' }

/**
 * Keeps one piece of state, the active sheet, and derives the sheet's title, header button and
 * content from it. Each row sets that state, so two sheets can't be open at once.
 */
export function AppDetailRows(props: AppDetailRowsProps) {
  const { item, detail, agentText, links, areRequirementsShown } = props
  const t = useT()
  const [activeSheet, setActiveSheet] = useState<ActiveSheet | null>(null)
  // Close the sheet when another page opens, because it would cover that page. This happens if the user taps an image
  // in the text for agents.
  useFocusEffect(useCallback(() => () => setActiveSheet(null), []))
  // Missing lists become empty ones, so the length checks below need no further guards. If the
  // list of tools was cut short, its count gets a plus sign: 50 listed tools then read "50+".
  const { tools = [], toolsTruncated = false, capabilities = [] } = detail
  const includedLabels = useIncludedLabels(item, detail)
  // Undefined if there are no labels. The row then shows a number even for a single entry, because
  // that entry is a capability.
  const [firstLabel] = includedLabels
  // Counts entries, not tools: an item with 12 tools, a server name and two capabilities gives 2 +
  // 2 = 4, because the 12 tools share one label.
  const includedCount = includedLabels.length + capabilities.length

  // Returns a press handler instead of opening the sheet directly, so that rows can pass the
  // call's result as `onPress`. Closing and going back set the state themselves and skip this
  // haptic feedback.
  const open = (next: ActiveSheet) => () => {
    haptics.selection()
    setActiveSheet(next)
  }
  // Undefined while the sheet is closed, shows the list of tools, or shows something else. The
  // header uses this to choose between going back and closing.
  const tool = activeSheet?.kind === 'tools' ? activeSheet.tool : undefined
  // The `tools` title changes to the open tool's name, so the row on the page uses a fixed label
  // instead. The other three titles don't change with the state, and the rows share them.
  const titles = {
    tools: tool ? (tool.title ?? tool.name) : t('Tools'),
    includes: t('What it adds'),
    markdown: t('What agents read'),
    terms: t('Permissions and terms'),
  }
  return (
    <>
      <ChoiceCard>
        {tools.length > 0 && (
          <SettingsRow
            label={t('Tools')}
            value={`${tools.length}${toolsTruncated ? '+' : ''}`}
            onPress={open({ kind: 'tools' })}
          />
        )}
        {includedCount > 0 && (
          <SettingsRow
            label={titles.includes}
            value={includedCount === 1 && firstLabel ? firstLabel : String(includedCount)}
            onPress={open({ kind: 'includes' })}
          />
        )}
        {agentText !== '' && <SettingsRow label={titles.markdown} onPress={open({ kind: 'markdown' })} />}
        <SettingsRow label={titles.terms} onPress={open({ kind: 'terms' })} />
      </ChoiceCard>

      <ScrollableSheet
        open={activeSheet !== null}
        onClose={() => setActiveSheet(null)}
        title={activeSheet ? titles[activeSheet.kind] : ''}
        maxHeight="82%"
        testID="app-detail-sheet"
        headerLeft={
          tool ? (
            <BackOrCloseButton back onPress={() => setActiveSheet({ kind: 'tools' })} />
          ) : (
            <BackOrCloseButton onPress={() => setActiveSheet(null)} />
          )
        }
      >
        {activeSheet?.kind === 'tools' &&
          (tool ? (
            <ToolDescription tool={tool} />
          ) : (
            <ChoiceCard>
              {tools.map(each => (
                <SettingsRow
                  key={each.name}
                  label={each.title ?? each.name}
                  onPress={each.title || each.description ? open({ kind: 'tools', tool: each }) : undefined}
                />
              ))}
            </ChoiceCard>
          ))}
        {activeSheet?.kind === 'includes' && (
          <>
            {includedLabels.length > 0 && (
              <ChoiceCard>
                {includedLabels.map(line => (
                  <SettingsRow key={line} label={line} />
                ))}
              </ChoiceCard>
            )}
            {capabilities.length > 0 && (
              <AppText variant="secondary" tone="inkSecondary">
                {capabilities.join(' · ')}
              </AppText>
            )}
          </>
        )}
        {activeSheet?.kind === 'markdown' && (
          <ChoiceCard>
            <View style={{ padding: space.xl }}>
              <Markdown text={agentText} />
            </View>
          </ChoiceCard>
        )}
        {activeSheet?.kind === 'terms' && (
          <>
            <AppText tone="inkSecondary">{permissionsText(item.kind)}</AppText>
            {item.requirements && !areRequirementsShown && (
              <AppText variant="secondary" tone="caution">
                {tMaybe(item.requirements)}
              </AppText>
            )}
            {links.length > 0 && (
              <ChoiceCard>
                {links.map(link => (
                  <SettingsRow
                    key={`${link.label} ${link.url}`}
                    label={linkLabel(link)}
                    onPress={() => void openOutsideApp(link.url)}
                  />
                ))}
              </ChoiceCard>
            )}
          </>
        )}
      </ScrollableSheet>
    </>
  )
}

/**
 * Shows the technical name only if there is a title, because otherwise the sheet's title is
 * already that name. A tool with neither title nor description can't be opened from the list, so
 * this is never blank.
 */
function ToolDescription({ tool: { name, title, description } }: { tool: ConnectorTool }) {
  return (
    <>
      {title && (
        <AppText variant="code" tone="inkSecondary" selectable style={{ fontFamily: MONO_FONT }}>
          {name}
        </AppText>
      )}
      {description && <AppText tone="ink">{description}</AppText>}
    </>
  )
}

/** Labels of the tools, skills, apps and MCP servers that agents get from the item. */
function useIncludedLabels(item: AppItem, detail: AppDetail): string[] {
  const t = useT()
  // `toolsCount` comes from the item and is independent of the tools in `detail`. Zero or a
  // missing count adds no label.
  const { toolsCount, serverName, skillName } = item
  const { skills = [], apps = [], servers = [] } = detail
  // The order matters to the caller: it shows the first label as the row's value if that is the
  // only entry. For example, an item with only `toolsCount: 3` gets "3 tools" there instead of
  // "1".
  return [
    ...(toolsCount ? [t('{n} tool|{n} tools', { n: toolsCount })] : []),
    ...(serverName ? [t('MCP server {name}', { name: serverName })] : []),
    ...[...(skillName ? [skillName] : []), ...skills].map(name => t('Skill {name}', { name })),
    ...apps.map(name => t('App {name}', { name })),
    ...servers.map(name => t('MCP server {name}', { name })),
  ]
}

/**
 * Not a hook, so it uses the imported `t`, unlike the components above. The switch has no default:
 * a new kind needs its own case here to return a text.
 */
function permissionsText(kind: AppKind): string {
  switch (kind) {
    case 'app':
      return t({
        en: "Once connected, agents on your computer can use this app's tools; disconnect here anytime.",
        zh: '连接后，电脑上的智能体可调用此应用工具；可随时在此断开。',
      })
    case 'connector':
      return t({
        en: "Once connected, agents can call this server's tools; your credentials stay on your computer.",
        zh: '连接后，电脑上的智能体可调用此连接器工具；凭证仅保存在你的电脑上，可随时断开。',
      })
    // The text mentions a shared skill because a service brings one along. The store reloads the
    // skills after an action on a service for the same reason.
    case 'service':
      return t({
        en: 'Installing adds a shared skill to your computer so agents can use this service; uninstall anytime.',
        zh: '安装后会在电脑共享技能目录中添加此服务说明，所有智能体均可使用，可随时卸载。',
      })
    case 'plugin':
      return t({
        en: "Installing adds this plugin's skills and tools to agents on your computer; disable or remove anytime.",
        zh: '安装后会将该插件的技能与工具添加到电脑智能体中，可随时停用或卸载。',
      })
    case 'skill':
      return t({
        en: 'When enabled, agents on your computer load this skill when relevant; turning it off keeps the file.',
        zh: '开启后，电脑上的智能体可在相关任务中加载此技能，停用不会删除文件。',
      })
  }
}
