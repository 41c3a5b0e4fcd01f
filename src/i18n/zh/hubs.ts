// Coordinated projects: their lists, threads and pull requests. "Projects" alone are the computer's folders.
export const zh_hubs: Readonly<Record<string, string>> = {
  'Projects (coordinated)': '项目',
  'Search projects (coordinated)': '搜索项目',
  'No projects yet (coordinated)': '还没有项目',
  'No projects match (coordinated)': '没有匹配的项目。',
  'New project (coordinated)': '新建项目',

  'Project appearance': '项目外观',
  Color: '颜色',
  'Default color': '默认颜色',
  Icon: '图标',
  'Search icons…': '搜索图标…',
  'No matching icons': '没有匹配的图标',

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

  'Project settings': '项目设置',
  'Project name': '项目名称',
  'Project name required': '请填写项目名称',
  'Enter a name before saving.': '填写名称后才能保存。',
  'Couldn’t save project settings': '未能保存项目设置',
  General: '通用',
  Identity: '名称与外观',
  'Project goal': '项目目标',
  'Describe what this project is trying to accomplish…': '描述这个项目要达成什么…',
  'Auto-approve worker runs': '自动批准子智能体的操作',
  'Allow project workers to run edits and commands without manual approval.':
    '允许子智能体直接修改文件、运行命令，无需逐项批准。',
  'Continue after usage reset': '额度重置后继续',
  'Automatically resume coordinator runs when usage quota resets.':
    '用量额度重置后，协调智能体会自动继续运行。',
}
