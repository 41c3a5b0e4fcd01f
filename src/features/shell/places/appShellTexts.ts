// Texts of the tab bar, the quick-jump panel, the drawer and the project page, in both languages.
import { createMessageFormatter, getLanguage, type PlaceholderValues, useLanguage } from '@/i18n'

/**
 * A key names a part of the interface and then the text, and both wordings sit side by side so
 * that they are changed together. `quickJump.openPlace` and `drawer.newChatIn` hold a placeholder,
 * whose name in braces must be the same in both languages and match what callers pass as `values`.
 * Equal English doesn't make two keys interchangeable: `project.seeAllChats` and
 * `project.allChats` both read "All chats" but differ in Chinese.
 */
const appShellText = createMessageFormatter({
  'tab.home': { en: 'Chat', zh: '对话' },
  'tab.computer': { en: 'Computer', zh: '电脑' },
  'tab.more': { en: 'More', zh: '更多' },
  'tab.bar': { en: 'Tab bar', zh: '底部导航栏' },
  'quickJump.recentChats': { en: 'Recent chats', zh: '最近对话' },
  'quickJump.recentBots': { en: 'Recent assistants', zh: '最近助手' },
  'quickJump.recentComputer': { en: 'Recent computer sessions', zh: '最近电脑任务' },
  'quickJump.recentSpace': { en: 'Recent Space items', zh: '最近空间内容' },
  'quickJump.recentHubs': { en: 'Recent projects', zh: '最近项目' },
  'quickJump.recentProjects': { en: 'Recent local projects', zh: '最近本地项目' },
  'quickJump.recentTasks': { en: 'Recent tasks', zh: '最近定时任务' },
  'quickJump.newChat': { en: 'New chat', zh: '新建对话' },
  'quickJump.newBot': { en: 'New assistant', zh: '新建助手' },
  'quickJump.newComputer': { en: 'New computer task', zh: '新建电脑任务' },
  'quickJump.newSpace': { en: 'New Space doc', zh: '新建空间文档' },
  'quickJump.newHub': { en: 'New project', zh: '新建项目' },
  'quickJump.newProject': { en: 'All local projects', zh: '查看本地项目' },
  'quickJump.newTask': { en: 'New task', zh: '新建定时任务' },
  'quickJump.openPlace': { en: 'Open {label}', zh: '打开{label}' },
  'quickJump.emptyChats': { en: 'No recent chats', zh: '暂无最近对话' },
  'quickJump.emptyBots': { en: 'No assistants yet', zh: '还没有创建助手' },
  'quickJump.emptyComputer': { en: 'No recent computer sessions', zh: '暂无最近电脑任务' },
  'quickJump.emptySpace': { en: 'No Space items yet', zh: '空间里还没有内容' },
  'quickJump.emptyHubs': { en: 'No projects yet', zh: '还没有项目' },
  'quickJump.emptyGeneric': { en: 'No recent items', zh: '暂无最近记录' },
  'quickJump.hint': { en: 'Press and hold to quick jump', zh: '长按快速跳转最近项' },
  'drawer.pinned': { en: 'Pinned', zh: '置顶' },
  'drawer.chats': { en: 'Chats', zh: '对话' },
  'drawer.seeAll': { en: 'See all', zh: '查看全部' },
  'drawer.showMore': { en: 'Show more', zh: '查看更多' },
  'drawer.showLess': { en: 'Show less', zh: '收起' },
  'drawer.searchPlaceholder': { en: 'Search chats and history', zh: '搜索对话与内容' },
  'drawer.searchButton': { en: 'Search', zh: '搜索' },
  'drawer.newChat': { en: 'New chat', zh: '新建对话' },
  'drawer.newShort': { en: 'New', zh: '新建' },
  'drawer.newChatIn': { en: 'New chat in {name}', zh: '在 {name} 中新建对话' },
  'drawer.openProject': { en: 'Open project', zh: '打开项目' },
  'drawer.notifyAll': { en: 'Notifications: All activity', zh: '通知：全部消息' },
  'drawer.notifyNeedsYou': { en: 'Notifications: Needs you only', zh: '通知：仅需我处理' },
  'drawer.notifyNothing': { en: 'Notifications: Muted', zh: '通知：静音' },
  'drawer.settings': { en: 'Settings', zh: '设置' },
  'drawer.online': { en: 'Online', zh: '在线' },
  'drawer.offline': { en: 'Offline', zh: '离线' },
  'drawer.collapsePinned': { en: 'Collapse pinned', zh: '收起置顶' },
  'drawer.expandPinned': { en: 'Expand pinned', zh: '展开置顶' },
  'project.seeAllChats': { en: 'All chats', zh: '查看全部对话' },
  'project.allChats': { en: 'All chats', zh: '全部对话' },
})

/**
 * Taken from the formatter's second parameter, which stands between the language and the values.
 * If those parameters change places, the index 1 has to change with them.
 */
export type AppShellTextKey = Parameters<typeof appShellText>[1]

/**
 * The language is read at each call, so a text stored in a constant or a cache stays in the
 * language that was set when it was made.
 */
export function shellT(key: AppShellTextKey, values?: PlaceholderValues): string {
  return appShellText(getLanguage(), key, values)
}

/**
 * Hands out `shellT` itself, the same function on every render and in every language. A memo that
 * lists only this function as a dependency therefore isn't computed again when the language
 * changes.
 */
export function useShellT(): typeof shellT {
  // The result is dropped because `shellT` looks up the language itself; the call ties the
  // component to the language.
  useLanguage()
  return shellT
}
