// Moving about: recent conversations, the drawer and its menus, and a project's own page.
export const zh_drawer: Readonly<Record<string, string>> = {
  '{title}, in {project}, {state}': '{title}，位于 {project}，{state}',
  'Earlier this week': '本周早些时候',
  Earlier: '更早',

  Tarn: 'Tarn',
  '{name}, {state}': '{name}，{state}',
  'Search conversations': '搜索对话',
  Results: '搜索结果',
  'Touch and hold for more': '长按查看更多',
  '{n} matches': '{n} 处匹配',
}
