// Tarnbots, the user's own assistants, and their group chats.
export const zh_tarnbot: Readonly<Record<string, string>> = {
  Assistant: '助手',
  Assistants: '助手',
  'Messages from Tarnbots': 'Tarnbot 的消息',
  'Message {name}…': '给 {name} 发消息…',
  Replied: '已回复',
  'Needs you': '需要你处理',
  '{n} Tarnbot|{n} Tarnbots': '{n} 个 Tarnbot',
}
