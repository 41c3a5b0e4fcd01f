// Coordinated projects: their lists, threads and pull requests. "Projects" alone are the computer's folders.
export const zh_hubs: Readonly<Record<string, string>> = {
  'Projects (coordinated)': '项目',
  'Search projects (coordinated)': '搜索项目',
  'No projects yet (coordinated)': '还没有项目',
  'No projects match (coordinated)': '没有匹配的项目。',
  'New project (coordinated)': '新建项目',
  'Link repo': '关联',
  Overview: '概览',
  Open: '打开',
  Queued: '排队中',
  Starting: '正在启动',
  '{n} threads': '{n} 个对话',
  '{n} PR': '{n} 个 PR',
  'PR #{number}': 'PR #{number}',

  'Thread created': '已创建对话',
  '{count} threads created': '已创建 {count} 个对话',
  '{created}/{requested} requested threads created': '需要 {requested} 个对话，已创建 {created} 个',
  'Open thread': '打开对话',
  'All {count} threads finished:': '{count} 个对话全部结束：',
  'All {count} threads are done:': '{count} 个对话全部完成：',
  'Show full prompt': '显示完整提示词',
  'Hide full prompt': '收起完整提示词',

  'This project is no longer on your computer.': '此项目已不在你的电脑上。',
  'This project is no longer configured on your computer.': '此项目已不再在你的电脑上设置。',
  'Enter the project name to confirm deletion.': '请输入项目名称以确认删除。',
}
