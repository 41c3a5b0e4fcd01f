// Navigation: pinned chats, days, the main pages, and lost connections.
export const zh_shell: Readonly<Record<string, string>> = {
  Today: '今天',
  Yesterday: '昨天',
  Pin: '置顶',
  Unpin: '取消置顶',
  Projects: '文件夹',
  'Search projects': '搜索文件夹',
  'No projects yet': '还没有文件夹',
  'Projects are the folders that you open in Tarn on your computer.':
    '在电脑上的 Tarn 中打开的文件夹会显示在这里。',
  'All projects are hidden on this phone.': '所有文件夹都已在这部手机上隐藏。',
  'Settings → Advanced → Shown on this phone': '设置 → 高级 → 在这部手机上显示',
  'No projects match.': '没有匹配的文件夹。',
  'This computer': '这台电脑',
  Tarnbots: 'Tarnbot',
  'Waiting for you': '需要你处理',
  'Page not found': '找不到这个页面',
  'About this connection': '关于这个连接',
  'Change computer': '更换电脑',
  'Pair a new computer': '配对新电脑',
}
