// Scheduled tasks, their runs, and to-dos.
export const zh_automations: Readonly<Record<string, string>> = {
  'Scheduled tasks': '定时任务',
  Tasks: '任务',
  '{n} runs finished': '完成了 {n} 次运行',
  '{days} in {months}': '{months}的{days}',
}
