// The short texts of the tab bar, the quick-jump panel, the drawer and a project's page, side by side in both languages.
import { getLanguage, useLanguage } from '@/i18n'

/**
 * The position decides the language: English is at index 0, Chinese at index 1, and `shellT`
 * relies on this order. `as const` keeps the exact keys for `ShellTextKey`, while `satisfies`
 * rejects an entry that lacks one of its two texts, without widening those keys to `string`.
 */
const TEXTS = {
  'tab.home': ['Chat', '对话'],
  'tab.computer': ['Computer', '电脑'],
  'tab.more': ['More', '更多'],
  'tab.bar': ['Tab bar', '底部导航栏'],
  'quickJump.recentChats': ['Recent chats', '最近对话'],
  'quickJump.recentBots': ['Recent assistants', '最近助手'],
  'quickJump.recentComputer': ['Recent computer sessions', '最近电脑任务'],
  'quickJump.recentSpace': ['Recent Space items', '最近空间内容'],
  'quickJump.recentHubs': ['Recent projects', '最近项目'],
  'quickJump.recentProjects': ['Recent local projects', '最近本地项目'],
  'quickJump.recentTasks': ['Recent tasks', '最近定时任务'],
  'quickJump.newChat': ['New chat', '新建对话'],
  'quickJump.newBot': ['New assistant', '新建助手'],
  'quickJump.newComputer': ['New computer task', '新建电脑任务'],
  'quickJump.newSpace': ['New Space doc', '新建空间文档'],
  'quickJump.newHub': ['New project', '新建项目'],
  'quickJump.newProject': ['All local projects', '查看本地项目'],
  'quickJump.newTask': ['New task', '新建定时任务'],
  'quickJump.openPlace': ['Open {label}', '打开{label}'],
  'quickJump.emptyChats': ['No recent chats', '暂无最近对话'],
  'quickJump.emptyBots': ['No assistants yet', '还没有创建助手'],
  'quickJump.emptyComputer': ['No recent computer sessions', '暂无最近电脑任务'],
  'quickJump.emptySpace': ['No Space items yet', '空间里还没有内容'],
  'quickJump.emptyHubs': ['No projects yet', '还没有项目'],
  'quickJump.emptyGeneric': ['No recent items', '暂无最近记录'],
  'quickJump.hint': ['Press and hold to quick jump', '长按快速跳转最近项'],
  'drawer.pinned': ['Pinned', '置顶'],
  'drawer.chats': ['Chats', '对话'],
  'drawer.seeAll': ['See all', '查看全部'],
  'drawer.showMore': ['Show more', '查看更多'],
  'drawer.showLess': ['Show less', '收起'],
  'drawer.searchPlaceholder': ['Search chats and history', '搜索对话与内容'],
  'drawer.searchButton': ['Search', '搜索'],
  'drawer.newChat': ['New chat', '新建对话'],
  'drawer.newShort': ['New', '新建'],
  'drawer.newChatIn': ['New chat in {name}', '在 {name} 中新建对话'],
  'drawer.openProject': ['Open project', '打开项目'],
  'drawer.notifyAll': ['Notifications: All activity', '通知：全部消息'],
  'drawer.notifyNeedsYou': ['Notifications: Needs you only', '通知：仅需我处理'],
  'drawer.notifyNothing': ['Notifications: Muted', '通知：静音'],
  'drawer.settings': ['Settings', '设置'],
  'drawer.online': ['Online', '在线'],
  'drawer.offline': ['Offline', '离线'],
  'drawer.collapsePinned': ['Collapse pinned', '收起置顶'],
  'drawer.expandPinned': ['Expand pinned', '展开置顶'],
  'project.seeAllChats': ['All chats', '查看全部对话'],
  'project.allChats': ['All chats', '全部对话'],
} as const satisfies Record<string, readonly [english: string, chinese: string]>

export type ShellTextKey = keyof typeof TEXTS

/**
 * Chinese is used only for `zh`; any other language gets English. Without `values` the text is
 * returned as written, so a key such as `drawer.newChatIn` would then show its braces to the user.
 */
export function shellT(key: ShellTextKey, values?: Readonly<Record<string, string | number>>): string {
  const text = TEXTS[key][getLanguage() === 'zh' ? 1 : 0]
  if (!values) return text
  // With `{ label: 'Space' }`, "Open {label}" matches once, `name` is "label", and the result is
  // "Open Space". A name that isn't the object's own property keeps its braces, so inherited
  // members such as `toString` never end up in a text. Because the replacement comes from a
  // function, a `$&` inside a chat's name is inserted literally, and braces inside a value aren't
  // filled in again. Numbers become strings, including 0.
  return text.replace(/\{(\w+)\}/g, (whole, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : whole,
  )
}

/**
 * For texts shown by a component. The returned function isn't bound to a language: it looks the
 * language up when called, so it has to be called during render for the text to follow a change.
 */
export function useShellT(): typeof shellT {
  // As a hook, this has to run unconditionally on every render, even though its result isn't
  // needed here.
  useLanguage()
  return shellT
}
