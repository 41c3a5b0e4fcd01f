// Scheduled tasks, their runs, and to-dos.
export const zh_automations: Readonly<Record<string, string>> = {
  'Scheduled tasks': '定时任务',
  Tasks: '任务',
  '{n} runs finished': '完成了 {n} 次运行',
  '{days} in {months}': '{months}的{days}',

  // When a task runs
  'Manual only': '仅手动运行',
  'On project events': '项目有动静时',
  'Once, {when}': '一次，{when}',
  'Daily at {time}': '每天 {time}',
  'Weekdays at {time}': '工作日 {time}',
  'Every {day} at {time}': '每{day} {time}',
  'Custom ({expression})': '自定义（{expression}）',
  'Every {n} days': '每 {n} 天',
  'Every {n} sec': '每 {n} 秒',
  'any moment': '马上',
  'in {n} min': '{n} 分钟后',
  'in {n} h': '{n} 小时后',
  'in {n} d': '{n} 天后',

  // How a task stands
  Suggested: '建议',
  Paused: '已暂停',
  'Paused after repeated failures': '多次失败后已暂停',
  'Reached its run limit': '已达运行次数上限',
  'Finished: its stop condition was met': '已结束：满足停止条件',
  'Its schedule has no more runs': '按其时间安排，不会再运行',

  // Runs
  'Needs approval': '等待批准',
  Succeeded: '成功',
  Cancelled: '已取消',
  Interrupted: '已中断',
  Skipped: '已跳过',
  'Open the conversation to answer it.': '打开对话即可答复。',
}
