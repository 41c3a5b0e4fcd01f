// Navigation: recent conversations, the drawer and its menus, and the page of a project.
export const zh_drawer: Readonly<Record<string, string>> = {
  'There may be more results. Keep typing to narrow them down.': '可能还有更多结果。多输入几个字即可找到。',
  '{title}, in {project}, {state}': '{title}，位于 {project}，{state}',
  'Earlier this week': '本周早些时候',
  Earlier: '更早',

  '{name}, {state}': '{name}，{state}',
  'Search conversations': '搜索对话',
  Results: '搜索结果',
  'Touch and hold for more': '长按查看更多',
  '{n} matches': '{n} 处匹配',
  'No matches on this phone. Your computer couldn’t be searched.':
    '这部手机上保存的内容中没有匹配项，且无法搜索电脑。',

  Chats: '对话',
  'New chat in this project': '在此文件夹中新建对话',
  'No chats in this project yet.': '此文件夹还没有对话。',
  'Show earlier chats': '显示更早的对话',
  'Files and changes': '文件与更改',
  None: '无',
  Branch: '分支',
  'Work on a separate copy': '在独立副本中工作',
  'New chat on a new copy': '在新副本中新建对话',
}
